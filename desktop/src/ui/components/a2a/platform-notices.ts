/** Notices of the platform about a deal, and where they lead. */
import type { A2AMessage } from '../../../shared/a2a-records';
import { asPlainObject, trimmed } from '../../../shared/values';

export const PLATFORM_ADDRESS = 'kavu:platform';

export interface PlatformNoticeAction {
  target: 'documents' | 'balances' | 'work';
  role: 'buyer' | 'seller' | null;
  label: string;
}

const platformEvent = ({ metadata }: A2AMessage) => asPlainObject(metadata?.platform_event);

/**
 * Both are needed: an event in the metadata of a message from another sender doesn't make it a
 * notice.
 */
export const isPlatformNotice = (message: A2AMessage): boolean =>
  message.from === PLATFORM_ADDRESS && Boolean(platformEvent(message));

/**
 * Null also when the subject is something other than a deal, or when its id is blank.
 */
export function platformNoticeDealId(message: A2AMessage): string | null {
  const subject = asPlainObject(platformEvent(message)?.subject);
  return (subject?.type === 'deal' && trimmed(subject.id)) || null;
}

const RECEIPT = 'View receipt & invoice →';
/**
 * Keyed by the event and the recipient's role with one space between, exactly as
 * resolvePlatformNoticeAction joins them.
 */
const ACTIONS: Record<string, PlatformNoticeAction> = {
  'payment_release_approved seller': { target: 'balances', role: 'seller', label: 'View earnings' },
  'payment_release_approved buyer': { target: 'documents', role: 'buyer', label: RECEIPT },
  'payment_authorized buyer': { target: 'documents', role: 'buyer', label: RECEIPT },
  'payment_authorized seller': { target: 'documents', role: 'seller', label: 'View invoices →' },
};

/**
 * The same event leads each side elsewhere: "payment_release_approved" takes a seller to the
 * balances and a buyer to the documents. Missing fields turn into the word "undefined" in the key,
 * which matches no entry, so such messages get the task details, as do those from other senders.
 */
export function resolvePlatformNoticeAction(message: A2AMessage): PlatformNoticeAction {
  const key = `${platformEvent(message)?.event} ${message.metadata?.recipient_role}`;
  const isKnown = message.from === PLATFORM_ADDRESS && Object.hasOwn(ACTIONS, key);
  return isKnown ? ACTIONS[key]! : { target: 'work', role: null, label: 'View task details →' };
}
