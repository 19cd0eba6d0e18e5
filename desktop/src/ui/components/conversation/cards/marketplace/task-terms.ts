import { reportHandled } from '../../../../../shared/report-handled';

/** One version of a marketplace task's terms, as offers, deals and permission requests carry it. */
export interface TaskTerms {
  ref: string;
  version: number;
  title: string;
  description: string;
  deliverables: string[];
  acceptance_criteria: string[];
  /** The amount is a decimal text in whole units of its currency. */
  budget: { amount: string; currency: string } | null;
  service_category: string;
  /** A calendar date or a time. */
  delivery_deadline: string;
  attachment_refs: string[];
  created_at: string | null;
  proposed_at: string | null;
  /** What changed against the version before; nothing where that isn't known. */
  changes: TaskChange[] | null;
}

export type TaskChange = Record<'field' | 'label' | 'before' | 'after', string>;

export const asRecord = (value: unknown): Record<string, unknown> | null =>
  value && typeof value === 'object' && !Array.isArray(value) ? (value as Record<string, unknown>) : null;

const isText = (value: unknown): value is string => typeof value === 'string';
const isTextList = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText);
const isChange = (value: unknown): value is TaskChange => {
  const change = asRecord(value);
  return change !== null && [change.field, change.label, change.before, change.after].every(isText);
};

/** The terms, or null where anything that they need is missing. */
export function parseTaskTerms(value: unknown): TaskTerms | null {
  const terms = asRecord(value);
  if (!terms) return null;
  const { ref, version, title, description, service_category, delivery_deadline } = terms;
  const { deliverables, acceptance_criteria, attachment_refs, created_at, proposed_at, changes } = terms;
  if (!isText(ref) || !ref.startsWith('task://') || !isText(title) || !title.trim()) return null;
  if (!Number.isInteger(version) || (version as number) < 1) return null;
  if (!isText(description) || !isText(service_category) || !isText(delivery_deadline)) return null;
  if (!isTextList(deliverables) || !isTextList(acceptance_criteria) || !isTextList(attachment_refs)) return null;
  const { amount, currency } = asRecord(terms.budget) ?? {};
  const budget = isText(amount) && isText(currency) ? { amount, currency } : null;
  if (!budget && terms.budget !== null) return null;
  return {
    ref,
    version: version as number,
    title,
    description,
    deliverables,
    acceptance_criteria,
    budget,
    service_category,
    delivery_deadline,
    attachment_refs,
    created_at: isText(created_at) ? created_at : null,
    proposed_at: isText(proposed_at) ? proposed_at : null,
    changes: Array.isArray(changes) && changes.every(isChange) ? changes : null,
  };
}

/** A price in the user's own notation; amounts that are no number are shown as they came. */
export function formatMoney(price: TaskTerms['budget'], locale?: string): string | null {
  if (!price) return null;
  const { amount, currency } = price;
  const value = Number(amount);
  if (Number.isFinite(value)) {
    try {
      const style = { style: 'currency', currency, currencyDisplay: 'narrowSymbol' } as const;
      return new Intl.NumberFormat(locale, style).format(value);
    } catch (error) {
      reportHandled(error, 'desktop/src/ui/components/conversation/cards/marketplace/task-terms:1');
    }
  }
  return `${currency} ${amount}`;
}
