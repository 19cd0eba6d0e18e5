/** Messages that wait for the user's word before an agent answers them. */
import type { A2AMessage } from '../../../shared/a2a-records';
import { trimmed } from '../../../shared/values';

const LABELS: Partial<Record<string, string>> = { accepted: 'Accepted', thats_me: 'Marked as me', ignored: 'Ignored' };

const reviewState = ({ metadata }: A2AMessage): string => trimmed(metadata?.review_state);

export function needsReview(message: A2AMessage): boolean {
  const state = reviewState(message);
  return state ? state === 'pending' : message.metadata?.review_required === true;
}

/** What the user has decided. */
export function reviewStateLabel(message: A2AMessage): string | null {
  const state = reviewState(message);
  return (Object.hasOwn(LABELS, state) && LABELS[state]) || null;
}
