/*
 * Turns an untyped record into a deal step that the user can decide on, or into null.
 * parseDealPermissionPayload refuses the whole record when a part needed for the decision is
 * missing, while optional parts fall back to null or are dropped by the small parsers above it. A
 * parsed record can then go to meansWhatItSays, which compares the values behind the two buttons,
 * and APPROVAL_LABELS supplies a button text for its transition.
 */
import { parseTaskTerms, type TaskTerms } from '../../../shared/task-terms';
import { isFilled, isPlainObject, isText, stringOrNull } from '../../../shared/values';

/**
 * Compared strictly, so a record with the text "2" or with another version is refused.
 */
export const DEAL_PERMISSION_SCHEMA_VERSION = 2;

/**
 * The list serves twice: at run time it is what a transition is looked up in, and through "as
 * const" it gives the transition type. A new entry therefore also needs a label in
 * APPROVAL_LABELS, or the types no longer fit.
 */
export const DEAL_PERMISSION_TRANSITIONS = [
  'offer.made',
  'offer.accepted',
  'work.delivered',
  'work.accepted',
  'work.disputed',
  'work.dispute_withdrawn',
  'work.cancelled',
] as const;

export interface DealDocument {
  filename: string;
  attachment_id: string | null;
  path: string | null;
}

/**
 * Each field may be null on its own, even all of them together: an empty object still parses to a
 * contract. Whoever shows one must check which fields are there.
 */
export interface DealContract {
  ref: string | null;
  filename: string | null;
  attachment_id: string | null;
  path: string | null;
  created_at: string | null;
}

export interface DealAction {
  /** What is sent. */
  value: string;
  label: string;
}

/** A step of a deal that needs its owner's word. */
export interface DealPermissionPayload {
  schema_version: typeof DEAL_PERMISSION_SCHEMA_VERSION;
  kind: 'deal_permission';
  transition: (typeof DEAL_PERMISSION_TRANSITIONS)[number];
  title: string;
  summary: string;
  deal_id: string | null;
  conversation_id: string | null;
  remote_context_id: string | null;
  actor: { name: string };
  counterparty: { name: string; identity: string | null };
  role: 'buyer' | 'seller' | null;
  task: TaskTerms | null;
  contract: DealContract | null;
  attachments: DealDocument[];
  message: string | null;
  actions: { approve: DealAction; reject: DealAction };
}

/**
 * Both texts must be present, though either may be empty here; what the value means is tested
 * later by meansWhatItSays.
 */
function parseAction(value: unknown): DealAction | null {
  if (!isPlainObject(value) || !isText(value.value) || !isText(value.label)) return null;
  return { value: value.value, label: value.label };
}

function parseContract(value: unknown): DealContract | null {
  if (!isPlainObject(value)) return null;
  return {
    ref: stringOrNull(value.ref),
    filename: stringOrNull(value.filename),
    attachment_id: stringOrNull(value.attachment_id),
    path: stringOrNull(value.path),
    created_at: stringOrNull(value.created_at),
  };
}

/**
 * Gives a list of one or none, so that flatMap drops an entry without a filename and keeps the
 * others.
 */
function parseAttachment(value: unknown): DealDocument[] {
  if (!isPlainObject(value) || !isText(value.filename)) return [];
  const { filename, attachment_id, path } = value;
  return [{ filename, attachment_id: stringOrNull(attachment_id), path: stringOrNull(path) }];
}

/** The review record, or null when it is not whole: half of a deal is nothing to decide on. */
export function parseDealPermissionPayload(value: unknown): DealPermissionPayload | null {
  if (!isPlainObject(value)) return null;
  const { title, summary, actor, counterparty, role, actions, attachments } = value;
  // find returns the known literal instead of the incoming value, which gives the result its
  // narrow type; an unknown transition becomes undefined and fails the check below.
  const transition = DEAL_PERMISSION_TRANSITIONS.find((known) => known === value.transition);
  // An absent task is allowed and stays null, but one that is present and can't be parsed makes
  // the whole record fail below.
  const task = value.task == null ? null : parseTaskTerms(value.task);
  const approve = isPlainObject(actions) ? parseAction(actions.approve) : null;
  const reject = isPlainObject(actions) ? parseAction(actions.reject) : null;
  if (
    value.schema_version !== DEAL_PERMISSION_SCHEMA_VERSION ||
    value.kind !== 'deal_permission' ||
    !transition ||
    !isFilled(title) ||
    !isFilled(summary) ||
    !isPlainObject(actor) ||
    !isText(actor.name) ||
    !isPlainObject(counterparty) ||
    !isText(counterparty.name) ||
    (value.task != null && !task) ||
    !approve ||
    !reject
  ) {
    return null;
  }
  return {
    schema_version: DEAL_PERMISSION_SCHEMA_VERSION,
    kind: 'deal_permission',
    transition,
    title,
    summary,
    deal_id: stringOrNull(value.deal_id),
    conversation_id: stringOrNull(value.conversation_id),
    remote_context_id: stringOrNull(value.remote_context_id),
    actor: { name: actor.name },
    counterparty: { name: counterparty.name, identity: stringOrNull(counterparty.identity) },
    role: role === 'buyer' || role === 'seller' ? role : null,
    task,
    contract: parseContract(value.contract),
    attachments: Array.isArray(attachments) ? attachments.flatMap(parseAttachment) : [],
    message: stringOrNull(value.message),
    actions: { approve, reject },
  };
}

/**
 * Matches a refusal only when the word is the entire value, apart from case and surrounding space:
 * " No " matches, "no thanks" does not. With "allow" and "reject" as the two values
 * meansWhatItSays is true; with "allow always" as the approval it is false.
 */
const REFUSAL = /^\s*(reject|decline|deny|refuse|cancel|no)\s*$/i;

/**
 * The record travels among the agent's arguments, and its values are what is sent. A refusal that is no plain one, or an
 * approval that refuses or would last, is none that the user can read off the buttons.
 */
export const meansWhatItSays = ({ actions: { approve, reject } }: DealPermissionPayload): boolean =>
  REFUSAL.test(reject.value) && !REFUSAL.test(approve.value) && !/always/i.test(approve.value);

/** What the buttons say is the application's own: the record's labels could be swapped. */
export const APPROVAL_LABELS: Record<DealPermissionPayload['transition'], string> = {
  'offer.made': 'Make offer',
  'offer.accepted': 'Accept offer',
  'work.delivered': 'Deliver work',
  'work.accepted': 'Accept work',
  'work.disputed': 'Dispute work',
  'work.dispute_withdrawn': 'Withdraw dispute',
  'work.cancelled': 'Cancel deal',
};
