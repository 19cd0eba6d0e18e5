/**
 * The private details that the service needs of a seller: which questions follow from the answers so far, and how the
 * answers that an agent gave read in one line.
 */
import { asPlainObject, stringOrNull } from './values';

/**
 * Codes as they were answered, not labels. An answer not yet given is an empty string.
 */
export interface SellerInformation {
  country: string;
  region: string;
  seller_type: string;
  /** "registered" or "not_registered" by the key of each tax question. */
  tax_declarations: Record<string, string>;
}

interface Choice {
  value: string;
  label: string;
}

interface TaxQuestion {
  key: string;
  question: string;
  label: string;
}

/**
 * Tax questions stand at two levels: those of the chosen region count where the country requires a
 * region, otherwise those of the country itself.
 */
export interface SellerInformationOptions {
  countries: (Choice & {
    seller_supported: boolean;
    region_required: boolean;
    regions: (Choice & { tax_questions: TaxQuestion[] })[];
    tax_questions: TaxQuestion[];
  })[];
}

/**
 * The value is kept as it was given, so it may match none of the options; `chosenOption` then
 * finds nothing.
 */
export interface SellerQuestion {
  key: string;
  label: string;
  /** The short label for summaries. */
  reviewLabel?: string;
  value: string;
  options: Choice[];
}

export const TAX_REGISTRATION_CHOICES: Choice[] = [
  { value: 'registered', label: 'Yes' },
  { value: 'not_registered', label: 'No' },
];

const SELLER_TYPES: Choice[] = [
  { value: 'individual', label: 'Individual / sole trader' },
  { value: 'company', label: 'Company / other organisation' },
];

const REGION_LABEL = 'State or province';

const chosenOption = ({ options, value }: SellerQuestion) => options.find((option) => option.value === value);

/** Each question is asked once those before it have a valid answer. */
export function buildSellerInformationFields(
  { country: countryCode, region: regionCode, seller_type, tax_declarations }: SellerInformation,
  { countries }: SellerInformationOptions,
): { fields: SellerQuestion[]; complete: boolean; error: string } {
  const fields: SellerQuestion[] = [];
  // Adds the question even when its answer is missing or invalid, so the one that stops the form
  // is the last in the list. The order of the calls is the order of the fields.
  const ask = (question: SellerQuestion): boolean => {
    fields.push(question);
    return chosenOption(question) !== undefined;
  };
  const unfinished = (error = '') => ({ fields, complete: false, error });

  // A country that is known but not supported is dropped here, and from then on counts the same as
  // an unknown code.
  const offered = countries.filter(({ seller_supported }) => seller_supported);
  const country = offered.find(({ value }) => value === countryCode);
  ask({
    key: 'country',
    label: 'Where are you based when providing this service?',
    reviewLabel: 'Country',
    value: countryCode,
    options: offered,
  });
  // An empty code gives an empty error, since nothing was chosen yet; only a code that is not
  // offered gives the message.
  if (!country) {
    return unfinished(
      countryCode && 'Kavu does not currently support sellers in this country. Use only your actual service location.',
    );
  }

  const { region_required, regions } = country;
  // Where no region is required, the `||` stops before `ask`, so no region question is added at
  // all.
  const hasRegion =
    !region_required || ask({ key: 'region', label: REGION_LABEL, value: regionCode, options: regions });
  if (!hasRegion) return unfinished();

  const hasType = ask({
    key: 'seller_type',
    label: 'You provide services as',
    reviewLabel: 'Seller',
    value: seller_type,
    options: SELLER_TYPES,
  });
  if (!hasType) return unfinished();

  // The `!` holds because a required region has passed `ask` by now, which means that its code is
  // among `regions`.
  const place = region_required ? regions.find(({ value }) => value === regionCode)! : country;
  // `map` runs through all the tax questions, so they are shown together: with the first
  // unanswered and the second answered, both are in `fields` and `answered` is [false, true].
  const answered = place.tax_questions.map(({ key, question, label }) =>
    ask({
      key: `tax_declarations.${key}`,
      label: question,
      reviewLabel: label,
      value: tax_declarations[key] ?? '',
      options: TAX_REGISTRATION_CHOICES,
    }),
  );
  const asked = new Set(place.tax_questions.map(({ key }) => key));
  // A declaration that this place does not ask for, such as one left from another country, also
  // keeps the form incomplete. If only `a` is asked, { a: 'registered', b: 'registered' } is not
  // complete. A place without tax questions is complete with an empty record.
  const complete = answered.every(Boolean) && Object.keys(tax_declarations).every((key) => asked.has(key));
  return { fields, complete, error: '' };
}

const KNOWN_KEYS = new Set(['country', 'region', 'seller_type', 'tax_declarations']);
/** Their values speak for themselves. */
const VALUE_ONLY = new Set(['Country', REGION_LABEL, 'Seller']);

const textOrEmpty = (value: unknown): string => stringOrNull(value) ?? '';

/** Reads what an agent put into its application, which may be incomplete, wrong or in an older form. */
export function summarizeSellerInformation(
  raw: Record<string, unknown>,
  options: SellerInformationOptions,
): { fields: { label: string; value: string }[]; summary: string; warning: string } {
  // Null is kept apart from an empty record: both read as no declarations below, but only null
  // rules out a clean result and allows the legacy form.
  const declarations = asPlainObject(raw.tax_declarations);
  const information: SellerInformation = {
    country: textOrEmpty(raw.country),
    region: textOrEmpty(raw.region),
    seller_type: textOrEmpty(raw.seller_type),
    tax_declarations: Object.fromEntries(
      Object.entries(declarations ?? {}).map(([key, value]) => [key, textOrEmpty(value)]),
    ),
  };
  const built = buildSellerInformationFields(information, options);
  // Stricter than a complete form: one unknown key in the raw details is enough for a warning,
  // because the summary would not show it.
  const clean = built.complete && declarations !== null && Object.keys(raw).every((key) => KNOWN_KEYS.has(key));
  const legacy = !declarations && ('tax_registration_status' in raw || 'tax_registrations' in raw);

  // Legacy details have no declarations to match, so their tax questions would all read "Not
  // provided"; they are left out instead.
  const fields = built.fields
    .filter(({ key }) => !legacy || !key.startsWith('tax_declarations.'))
    .map((question) => ({
      label: question.reviewLabel || question.label,
      value: chosenOption(question)?.label ?? (question.value ? 'Needs correction' : 'Not provided'),
    }));
  // A region that the form did not ask about, for example because the country is not supported, is
  // still shown, as the raw code. Index 1 puts it right after the country, which is always the
  // first field.
  if (information.region && !built.fields.some(({ key }) => key === 'region')) {
    fields.splice(1, 0, { label: REGION_LABEL, value: information.region });
  }

  const warningOfForm = legacy
    ? 'This request uses legacy seller details. Review the original parameters below.'
    : 'Some seller details need correction. Review the original parameters; approval does not bypass Kavu checks.';
  // The country error goes before the general warning. In the summary, a tax question labelled
  // "VAT" and answered with `registered` reads "VAT: Yes", while the country stands without its
  // label.
  return {
    fields,
    summary: fields.map(({ label, value }) => (VALUE_ONLY.has(label) ? value : `${label}: ${value}`)).join(' · '),
    warning: built.error || (clean ? '' : warningOfForm),
  };
}
