/** Where one day ends and the next begins in a conversation, and which messages belong together. */

import type { A2AMessage, A2AParticipants } from '../../../shared/a2a-records';
import { normalizeAddress } from '../../../shared/agent-address';
import { getBubbleKind } from './message-presentation';
import { PLATFORM_ADDRESS } from './platform-notices';

const DAY_MS = 86_400_000;
/**
 * Five minutes, counted from one message to the next and not from the start of the group, so a
 * long run can stay together.
 */
const GROUP_MS = 300_000;

/**
 * setHours changes the date it is called on, hence the copy.
 */
const localDayStart = (date: Date): number => new Date(date).setHours(0, 0, 0, 0);

/**
 * An unreadable time becomes NaN, which equals nothing, so the answer is false even for two
 * identical strings.
 */
export const isSameLocalDay = (one: string, other: string): boolean =>
  localDayStart(new Date(one)) === localDayStart(new Date(other));

export function messageDayLabel(time: string): string {
  const date = new Date(time);
  // A day may have 23 or 25 hours.
  const age = Math.round((localDayStart(new Date()) - localDayStart(date)) / DAY_MS);
  if (age === 0) return 'Today';
  // Over a day of 23 hours the quotient is about 0.96, which rounding brings to 1. A day in the
  // future has a negative age and gets its date.
  if (age === 1) return 'Yesterday';
  return Number.isNaN(age)
    ? ''
    : date.toLocaleDateString(undefined, { weekday: 'short', day: 'numeric', month: 'short' });
}

/** Messages that an agent writes one after another share one picture. */
export function isSameSenderGroup(
  message: A2AMessage,
  next: A2AMessage | undefined,
  participants: A2AParticipants,
): boolean {
  // The last message has no successor and ends its group.
  if (!next) return false;
  const pair = [message, next];
  const sender = normalizeAddress(message.from ?? '');
  // If either time is unreadable this is NaN, both range checks fail, and the messages stay apart.
  const passed = Date.parse(next.created_at) - Date.parse(message.created_at);
  return (
    sender !== '' &&
    sender === normalizeAddress(next.from ?? '') &&
    pair.every((one) => one.from !== PLATFORM_ADDRESS && getBubbleKind(one, participants) === 'agent') &&
    message.channel === next.channel &&
    message.author_source === next.author_source &&
    passed >= 0 &&
    passed <= GROUP_MS &&
    isSameLocalDay(message.created_at, next.created_at)
  );
}
