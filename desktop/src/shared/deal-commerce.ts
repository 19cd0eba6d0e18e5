/**
 * What the service tells of a deal with its conversation, its messages and its work item: the contract, the payment
 * and what follows from them. Amounts are whole numbers in the smallest unit of their currency.
 */
import {
  listOf,
  nullableFlag,
  nullableNumber,
  nullableText,
  number,
  oneOf,
  readFields,
  readWhole,
  section,
  text,
} from './read-fields';
import { parseTaskTerms, type TaskTerms } from './task-terms';
import { type Fields, isPlainObject, isText } from './values';

/**
 * `current` is read from its own field and is not compared with `versions`, so callers cannot rely
 * on finding it in that list.
 */
export interface TaskVersions {
  current: TaskTerms;
  versions: TaskTerms[];
}

/** One bad version makes the whole unusable: a history with a gap would mislead. */
export function parseTaskVersions(value: unknown): TaskVersions | null {
  // An empty `versions` list passes, because `every` holds for an empty list; a readable `current`
  // is still required then.
  if (!isPlainObject(value) || !Array.isArray(value.versions)) return null;
  const current = parseTaskTerms(value.current);
  // Failed versions stay in the list as null so that the check below sees them. Filtering them out
  // here would hide the gap.
  const versions = value.versions.map(parseTaskTerms);
  return current && versions.every((terms) => terms !== null) ? { current, versions } : null;
}

const partyFields = {
  identity_snapshot: nullableText,
  agent_id: nullableText,
  user_id: nullableText,
  account_display_name: nullableText,
  agent_display_name: nullableText,
};
const readParty = section((party) => readFields(party, partyFields));
/**
 * Derived from the reader, so a field added to `partyFields` appears in the type without a second
 * edit.
 */
export type DealParty = NonNullable<ReturnType<typeof readParty>>;

/** Milestones without a time are left out; a record that holds anything else is none. */
function readMilestones(value: unknown): Record<string, string> | undefined {
  if (!isPlainObject(value)) return undefined;
  // Only null is dropped here. `{ a: 't1', b: null }` gives `{ a: 't1' }`, and a record whose
  // times are all null gives `{}`, not undefined.
  const reached = Object.entries(value).filter(([, time]) => time !== null);
  return reached.every(([, time]) => isText(time))
    ? (Object.fromEntries(reached) as Record<string, string>)
    : undefined;
}

const dealFields = {
  amount: nullableNumber,
  currency: nullableText,
  service_category: nullableText,
  title: nullableText,
  description: nullableText,
  offer_expires_at: nullableText,
  buyer: readParty,
  seller: readParty,
  milestones: readMilestones,
  created_at: nullableText,
  updated_at: nullableText,
  participant_status: section((status) => readWhole(status, { key: text, title: text, detail: text })),
};
/**
 * `id` and `state` decide whether there is a deal at all. Without them the fields in `dealFields`
 * are not read, and `parseDealCommerce` then drops the other sections as well.
 */
const readDeal = (value: unknown) => {
  const head = readWhole(value, { id: text, state: text });
  return head && { ...head, ...readFields(value as Fields, dealFields) };
};

const role = oneOf('buyer', 'seller');
/**
 * Anything other than the two roles becomes null, so the role stays optional where this is used.
 * `readFinancialActivity` uses the plain `role` instead, because there it is required.
 */
const roleOrNull = (value: unknown) => role(value) ?? null;
const versionFields = { ref: text, version: number };

const readSubmission = (value: unknown) => {
  const head = readWhole(value, versionFields);
  return (
    head && {
      ...head,
      ...readFields(value as Fields, { created_at: nullableText, submitted_by_role: roleOrNull }),
    }
  );
};

/**
 * `ref` and `version` must both be there, for the contract as for each of its submissions. The
 * roles, times and submissions are added to that head and do not decide whether there is a
 * contract.
 */
const readContract = section((contract) => {
  const head = readWhole(contract, versionFields);
  const rest = {
    created_at: nullableText,
    deadline: nullableText,
    submitted_by_role: roleOrNull,
    matched_by_role: roleOrNull,
    submissions: listOf(readSubmission),
  };
  return head && { ...head, ...readFields(contract, rest) };
});

/**
 * `tax_amount` has its own `tax_currency` and must not be shown in `currency` unchecked. The
 * refund and the application fee have no currency field of their own.
 */
const paymentFields = {
  amount: nullableNumber,
  currency: nullableText,
  refunded_amount: nullableNumber,
  refunded_at: nullableText,
  state: nullableText,
  payment_intent_id: nullableText,
  charge_id: nullableText,
  balance_transaction_id: nullableText,
  application_fee_id: nullableText,
  application_fee_amount: nullableNumber,
  tax_amount: nullableNumber,
  tax_currency: nullableText,
  tax_jurisdiction: nullableText,
  tax_model: nullableText,
  tax_liability: nullableText,
  last_error: nullableText,
  updated_at: nullableText,
};

const cancellationFields = {
  contract_ref: nullableText,
  charge_amount: nullableNumber,
  processing_cost_amount: nullableNumber,
  refund_amount: nullableNumber,
  currency: nullableText,
  policy_version: nullableText,
  requested_at: nullableText,
  response_due_at: nullableText,
  responded_at: nullableText,
  dispute_case_id: nullableText,
};
/**
 * Needs `id` and `status`. The amounts may be null, for which a reader must be ready before doing
 * sums with them.
 */
const readCancellation = section((cancellation) => {
  const head = readWhole(cancellation, { id: text, status: text });
  return head && { ...head, ...readFields(cancellation, cancellationFields) };
});

/** The credit is paid in US dollars; the payout is reduced in the currency of the deal, at the rate named. */
export interface SellerSupportOption {
  option_id: string;
  title: string;
  support_credit_amount: number;
  support_credit_currency: 'USD';
  payout_reduction_amount: number;
  payout_reduction_currency: string;
  /**
   * Null only when both amounts are zero; `parseSellerSupportOption` turns away any other option
   * that has no rate. The rate stays text and is not converted to a number.
   */
  fx_rate: string | null;
  fx_rate_updated_at: string | null;
  summary: string;
}

/**
 * Takes the amounts as they are sent: the payout reduction is not recomputed from the credit and
 * the rate. Null means that a required field was unfit or that the rate was missing where one is
 * needed.
 */
export function parseSellerSupportOption(value: unknown): SellerSupportOption | null {
  const option = readWhole(value, {
    option_id: text,
    title: text,
    support_credit_amount: number,
    support_credit_currency: oneOf('USD'),
    payout_reduction_amount: number,
    payout_reduction_currency: text,
    summary: text,
  });
  if (!option) return null;
  // The defaults make an absent field the same as one sent as null, which the comparisons with
  // null below depend on.
  const { fx_rate = null, fx_rate_updated_at = null } = value as Fields;
  const isRated = isText(fx_rate) && isText(fx_rate_updated_at);
  const isZero = option.support_credit_amount === 0 && option.payout_reduction_amount === 0;
  // The rate and its time come together or not at all. A credit of 500 with a reduction of 460 and
  // the rate '0.92' passes only with the time of that rate. Amounts of 0 and 0 pass with both
  // missing, but not with a rate that lacks its time.
  if (!isRated && !(isZero && fx_rate === null && fx_rate_updated_at === null)) return null;
  return { ...option, fx_rate, fx_rate_updated_at } as SellerSupportOption;
}

const decisionFields = { status: nullableText, decided_at: nullableText, information_request: nullableText };

const readFinancialTerms = section((terms) => {
  const { base_pricing, seller_support, buyer_protection } = terms;
  // One missing part makes the whole section null, so whoever holds the terms can reach into all
  // three parts without checking each.
  if (!isPlainObject(base_pricing) || !isPlainObject(seller_support) || !isPlainObject(buyer_protection)) return null;
  // `options` falls back to an empty list, while `selected_option` is parsed on its own and may be
  // null. It is not looked up among the options, so the two can differ.
  return {
    ...readFields(terms, { version: nullableText }),
    base_pricing: readFields(base_pricing, decisionFields),
    seller_support: {
      ...readFields(seller_support, { ...decisionFields, selected_at: nullableText }),
      options: listOf(parseSellerSupportOption)(seller_support.options) ?? [],
      selected_option: parseSellerSupportOption(seller_support.selected_option),
    },
    buyer_protection: {
      ...readFields(buyer_protection, decisionFields),
      offer: readWhole(buyer_protection.offer, {
        maximum_compensation_amount: number,
        currency: text,
        policy_version: text,
        summary: text,
      }),
    },
  };
});

const readLabelled = (value: unknown) => readWhole(value, { label: text, content: text });

/**
 * `terms` is read apart from the required fields, so a benefit with unfit terms is kept without
 * them.
 */
const readBenefit = (value: unknown) => {
  const benefit = readWhole(value, {
    title: text,
    amount: number,
    currency: text,
    value_prefix: text,
    value_suffix: text,
    description: text,
  });
  return benefit && { ...benefit, terms: readLabelled((value as Fields).terms) };
};

const readActionOption = (value: unknown) =>
  readWhole(value, {
    id: text,
    credit_amount: number,
    credit_currency: text,
    payout_reduction_amount: number,
    payout_reduction_currency: text,
  });

/** The decision that the service asks of the signed-in side. */
const readActionCard = section((card) => {
  // A card of any other `kind` is not read, so a new kind has to be added here before it can be
  // shown. `default_selection` is only checked to be text, not to be the id of one of the options.
  const head = readWhole(card, {
    id: text,
    kind: oneOf('seller_support_confirmation', 'buyer_payment_confirmation'),
    title: text,
    message: text,
    options: listOf(readActionOption),
    default_selection: text,
    primary_action_label: text,
  });
  // Link, benefit, further reading and second action are each read as a unit outside the head: an
  // incomplete one is missing as a whole, and the card itself remains.
  return (
    head && {
      ...head,
      ...readFields(card, { options_intro: nullableText }),
      contract_link: readWhole(card.contract_link, { label: text, ref: text }),
      learn_more: readLabelled(card.learn_more),
      benefit: readBenefit(card.benefit),
      secondary_action: readWhole(card.secondary_action, {
        id: text,
        label: text,
        confirmation_title: text,
        confirmation_message: text,
        confirm_label: text,
      }),
    }
  );
});

/**
 * Empty text also gives the fallback, since `||` passes over it: `textOr('USD')` turns both '' and
 * a missing value into 'USD'.
 */
const textOr = (fallback: string) => (value: unknown) => (isText(value) && value) || fallback;
/**
 * Makes a missing amount 0, unlike `nullableNumber`, so a zero read with this does not prove that
 * the service sent one.
 */
const numberOrZero = (value: unknown) => number(value) ?? 0;
/**
 * Gives undefined for null and for anything else that is not a plain object; `read` therefore gets
 * fields it can look into.
 */
const present = <Value>(read: (source: Fields) => Value) => {
  return (value: unknown) => (isPlainObject(value) ? read(value) : undefined);
};

/** The credits given around a deal, as the signed-in side sees them. */
const readFinancialActivity = section((activity) => {
  // Both are required: `deal_currency` is also the fallback for each adjustment, which is why
  // `readAdjustment` is defined inside this function.
  const head = readWhole(activity, { role, deal_currency: text });
  if (!head) return null;
  const readAdjustment = (value: unknown) => {
    const adjustment = readWhole(value, { id: text, type: oneOf('seller_support_credit', 'buyer_protection_credit') });
    // In a EUR deal, an adjustment with nothing but `id` and `type` becomes a credit of 0 USD and
    // a deal amount of 0 EUR, with empty reason and contract.
    const rest = {
      credit_amount: numberOrZero,
      credit_currency: textOr('USD'),
      deal_amount: numberOrZero,
      deal_currency: textOr(head.deal_currency),
      reason_code: textOr(''),
      contract_ref: textOr(''),
    };
    // The `!` holds because every reader in `rest` has a fallback. With a strict reader such as
    // `text` among them, one bad value could cost all these fields without an error, as spreading
    // null adds nothing.
    return (
      adjustment && {
        ...adjustment,
        ...readWhole(value, rest)!,
        ...readFields(value as Fields, { issued_at: nullableText }),
      }
    );
  };
  // Only a missing status becomes 'pending'; a status unknown here passes through as sent. The `!`
  // relies on fallbacks, as in `readAdjustment`, and so does the one in `readProtection`.
  const readSupport = present((support) => ({
    ...readWhole(support, {
      status: textOr('pending'),
      selected_amount: numberOrZero,
      credit_selected_amount: numberOrZero,
      credit_issued_amount: numberOrZero,
      recovered_amount: numberOrZero,
      credit_currency: textOr('USD'),
    })!,
    ...readFields(support, { issued_at: nullableText, recovered_at: nullableText }),
  }));
  const readProtection = present((protection) => ({
    ...readWhole(protection, {
      status: textOr('pending'),
      maximum_amount: numberOrZero,
      maximum_credit_amount: numberOrZero,
      eligible_amount: numberOrZero,
      credit_issued_amount: numberOrZero,
      credit_currency: textOr('USD'),
    })!,
    ...readFields(protection, { settled_at: nullableText }),
  }));
  return {
    ...head,
    adjustments: listOf(readAdjustment)(activity.adjustments) ?? [],
    ...readFields(activity, { seller_support: readSupport, buyer_protection: readProtection }),
  };
});

const receiptFields = {
  id: nullableText,
  receipt_number: nullableText,
  payment_id: nullableText,
  status: nullableText,
  amount: nullableNumber,
  currency: nullableText,
  tax_amount: nullableNumber,
  tax_currency: nullableText,
  tax_jurisdiction: nullableText,
  tax_model: nullableText,
  tax_liability: nullableText,
  paid_at: nullableText,
};

const settlementFields = {
  recovery_status: nullableText,
  id: nullableText,
  status: nullableText,
  currency: nullableText,
  charge_amount: nullableNumber,
  application_fee_amount: nullableNumber,
  stripe_assessed_fee_amount: nullableNumber,
  original_amount: nullableNumber,
  amount: nullableNumber,
  expected_amount: nullableNumber,
  adjustment_amount: nullableNumber,
  funds_available_on: nullableText,
  captured_at: nullableText,
  release_requested_at: nullableText,
  payout_created_at: nullableText,
  paid_out_at: nullableText,
  updated_at: nullableText,
};

/**
 * The flags have a third state: null means not told, which is not the same as switched off.
 */
const businessFields = {
  current_user_status: nullableText,
  current_user_enabled: nullableFlag,
  buyer_status: nullableText,
  buyer_enabled: nullableFlag,
  seller_status: nullableText,
  seller_enabled: nullableFlag,
  seller_payment_ready: nullableFlag,
  blocking_reason: nullableText,
};

/**
 * Each key is both the field that is read and its name in the result, so a new section needs just
 * an entry here. `payout_recovery_required` is true only for a real `true`; a missing value, 1 or
 * 'true' gives false.
 */
const sections = {
  contract: readContract,
  task: section(parseTaskVersions),
  payment: section((payment) => readFields(payment, paymentFields)),
  cancellation: readCancellation,
  financial_terms: readFinancialTerms,
  action_card: readActionCard,
  financial_activity: readFinancialActivity,
  receipt: section((receipt) => readFields(receipt, receiptFields)),
  seller_settlement: section((settlement) => ({
    ...readFields(settlement, settlementFields),
    payout_recovery_required: settlement.payout_recovery_required === true,
  })),
  business: section((business) => readFields(business, businessFields)),
};

/** Null where it was sent so, nothing where there is no deal to read. */
export function parseDealCommerce(value: unknown) {
  if (value === null) return null;
  if (!isPlainObject(value)) return undefined;
  // The deal comes first, as the sections mean nothing without it: if it cannot be read, the
  // result is undefined however good they are.
  const deal = readDeal(value.deal);
  return deal ? { deal, ...readFields(value, sections) } : undefined;
}

export type DealCommerce = NonNullable<ReturnType<typeof parseDealCommerce>>;
