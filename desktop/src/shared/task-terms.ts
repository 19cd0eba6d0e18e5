import { isPlainObject, isText, stringOrNull } from './values';

/** One version of what a task asks for and pays, as offers, deals and work items carry it. */
export interface TaskTerms {
  /** task://<task id>/version/<version> */
  ref: string;
  version: number;
  title: string;
  description: string;
  deliverables: string[];
  acceptance_criteria: string[];
  budget: TaskBudget | null;
  service_category: string;
  /** A calendar date, or any other text that names a time. */
  delivery_deadline: string;
  attachment_refs: string[];
  created_at: string | null;
  proposed_at: string | null;
  /** What differs from the version before; null where that is not known. */
  changes: TaskChange[] | null;
}

/** The amount is decimal text in whole units of the currency. */
export interface TaskBudget {
  amount: string;
  currency: string;
}

export interface TaskChange {
  field: string;
  label: string;
  before: string;
  after: string;
}

const isTextList = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText);

const isBudget = (value: unknown): value is TaskBudget =>
  isPlainObject(value) && isText(value.amount) && isText(value.currency);

const isChange = (value: unknown): value is TaskChange =>
  isPlainObject(value) && [value.field, value.label, value.before, value.after].every(isText);

/** The terms, or null when anything that a reader relies on is missing. */
export function parseTaskTerms(value: unknown): TaskTerms | null {
  if (!isPlainObject(value)) return null;
  const { ref, version, title, description, deliverables, acceptance_criteria, budget, attachment_refs } = value;
  const { service_category, delivery_deadline, changes } = value;
  const isSound =
    isText(ref) &&
    ref.startsWith('task://') &&
    Number.isInteger(version) &&
    (version as number) >= 1 &&
    isText(title) &&
    title.trim() !== '' &&
    isText(description) &&
    isText(service_category) &&
    isText(delivery_deadline) &&
    isTextList(deliverables) &&
    isTextList(acceptance_criteria) &&
    isTextList(attachment_refs) &&
    (budget === null || isBudget(budget));
  if (!isSound) return null;
  return {
    ref,
    version: version as number,
    title,
    description,
    deliverables,
    acceptance_criteria,
    budget: budget && { amount: budget.amount, currency: budget.currency },
    service_category,
    delivery_deadline,
    attachment_refs,
    created_at: stringOrNull(value.created_at),
    proposed_at: stringOrNull(value.proposed_at),
    changes: Array.isArray(changes) && changes.every(isChange) ? changes : null,
  };
}
