/** Notices of the marketplace that arrive as messages: what they announce is in the message's metadata. */
import { parseTaskTerms, type TaskTerms } from '../../../../../shared/task-terms';
import { asPlainObject, trimmed } from '../../../../../shared/values';
import { formatMoney } from '../../../../lib/format-money';

export interface OfferCardInfo {
  /** The offer has been accepted. */
  agreed: boolean;
  /**
   * Trimmed and never empty, since an offer without a deal gets no card.
   */
  dealId: string;
  /**
   * The whole link with its version, so two versions of one task have different refs.
   */
  taskRef: string;
  task: TaskTerms;
  price: string | null;
  /**
   * In the user's locale, or null where the task's deadline can't be read as a date.
   */
  deadline: string | null;
}

export interface DeliveryCardInfo {
  /**
   * Taken from the contract link, as the notice may lack a deal_id.
   */
  dealId: string;
  contractRef: string;
  contractVersion: number;
  title: string;
  /**
   * Null where the notice has no readable deadline; the card then leaves that line out.
   */
  reviewDeadline: string | null;
}

interface Notice {
  metadata?: unknown;
}

/** Reads `task://<id>/version/<n>` and `deal://<id>/contract/<n>`. */
function versionLink(value: unknown, form: RegExp): { ref: string; id: string; version: number } | null {
  // The whole match, the id and the digits. A value that is no text or doesn't fit leaves all
  // three undefined, and the version becomes NaN, which the check below turns into null.
  const [ref, id, number] = (typeof value === 'string' && form.exec(value)) || [];
  const version = Number(number);
  // Digits beyond the safe integers are refused, since Number could round them to a different
  // version.
  return ref && id && Number.isSafeInteger(version) ? { ref, id, version } : null;
}

/**
 * JavaScript reads a date without a time as midnight UTC, which would show '2027-03-09' as 8 March
 * west of Greenwich; deadlineText therefore appends T12:00, read as local noon.
 */
const dateText = (value: string, format: Intl.DateTimeFormatOptions): string | null => {
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? null : date.toLocaleString(undefined, format);
};

/** A calendar date is the same day in every time zone. */
const deadlineText = (deadline: string): string | null =>
  dateText(/^\d{4}-\d{2}-\d{2}$/.test(deadline) ? `${deadline}T12:00` : deadline, {
    month: 'short',
    day: 'numeric',
    year: 'numeric',
  });

export function parseOfferCard({ metadata }: Notice): OfferCardInfo | null {
  const notice = asPlainObject(metadata);
  if (notice?.action !== 'offer' || !['made', 'accepted'].includes(String(notice.state))) return null;
  const link = versionLink(notice.marketplace_task_ref, /^task:\/\/([^/]+)\/version\/([1-9]\d*)$/);
  const terms = asPlainObject(asPlainObject(notice.marketplace_task_snapshot)?.task);
  const dealId = trimmed(notice.deal_id);
  if (!link || !terms || !dealId) return null;
  // The notice may repeat the link's id and version. A missing or null copy is accepted, but one
  // that is present must be strictly equal: for version 2 the text '2' is refused.
  if ((notice.marketplace_task_id ?? link.id) !== link.id) return null;
  if ((notice.marketplace_task_version ?? link.version) !== link.version) return null;
  // The link's ref and version come after the spread and so replace those of the snapshot. Terms
  // that don't parse give null, which is returned as it is.
  const task = parseTaskTerms({ ...terms, ref: link.ref, version: link.version });
  return (
    task && {
      agreed: notice.state === 'accepted',
      dealId,
      taskRef: link.ref,
      task,
      price: formatMoney(task.budget),
      deadline: deadlineText(task.delivery_deadline),
    }
  );
}

/**
 * Only the action, the state and the contract link are required, and a deal_id must agree with the
 * link if there is one. A missing title or deadline doesn't cost the card.
 */
export function parseDeliveryCard({ metadata }: Notice): DeliveryCardInfo | null {
  const notice = asPlainObject(metadata);
  if (notice?.action !== 'work' || notice.state !== 'delivered') return null;
  const link = versionLink(notice.contract_ref, /^deal:\/\/([^/]+)\/contract\/([1-9]\d*)$/);
  if (!link || (notice.deal_id ?? link.id) !== link.id) return null;
  const { deal_title: title, buyer_review_deadline: deadline } = notice;
  return {
    dealId: link.id,
    contractRef: link.ref,
    contractVersion: link.version,
    title: (typeof title === 'string' && title.trim()) || 'Delivered work',
    reviewDeadline:
      typeof deadline === 'string'
        ? dateText(deadline, { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
        : null,
  };
}
