/**
 * First messages that were sent and not answered. They carry no id of their own, so one that the service has taken all
 * the same is known by its words, in what has happened with that address since. It is looked for before it is sent
 * again, after a restart too.
 */
import type { A2AConversation } from '../../../shared/a2a-records';
import { normalizeAddress } from '../../../shared/agent-address';
import { keepDraft, keepDraftAtOnce, keptDraft } from '../../services/drafts';
import { fetchNewestMessages } from './message-list';
import type { A2AData } from './types';

export interface FirstMessage {
  to: string;
  message: string;
}

interface Unanswered {
  /** All that makes it the same message. */
  whole: string;
  /** When the newest of the conversations had last changed, by the service's clock. */
  since: string;
  sentAt: number;
}

const NAME = 'unanswered-first-message';
/** Whoever writes the same words later than this means them anew. */
const LONGEST_DOUBT_MS = 3_600_000;

const isLater = (time: string, since: string): boolean => Date.parse(time) > (Date.parse(since) || 0);

/** `since` is where to look for it from. */
export function beginFirstMessage(
  body: FirstMessage,
  { conversations, conversationsLoaded }: Pick<A2AData, 'conversations' | 'conversationsLoaded'>,
) {
  const whole = JSON.stringify(body);
  const earlier = keptDraft<Unanswered>(NAME);
  if (earlier?.whole === whole && Date.now() - earlier.sentAt < LONGEST_DOUBT_MS) {
    return { since: earlier.since, isAgain: true };
  }
  const since = conversations.reduce(
    (latest, { updated_at }) => (isLater(updated_at, latest) ? updated_at : latest),
    conversationsLoaded ? '' : new Date().toISOString(),
  );
  keepDraftAtOnce(NAME, { whole, since, sentAt: Date.now() });
  return { since, isAgain: false };
}

export const endFirstMessage = (): void => keepDraft(NAME, undefined);

/** The conversation that it has begun, if it has arrived. */
export async function findFirstMessage(
  { to, message }: FirstMessage,
  since: string,
  conversations: A2AConversation[],
): Promise<A2AConversation | undefined> {
  const address = normalizeAddress(to);
  const isWith = ({ counterparty_identity, participants }: A2AConversation) =>
    [counterparty_identity, ...Object.values(participants ?? {}).map(({ identity }) => identity)].some(
      (identity) => normalizeAddress(identity ?? '') === address,
    );
  for (const conversation of conversations) {
    if (!isLater(conversation.updated_at, since) || !isWith(conversation)) continue;
    const messages = await fetchNewestMessages(conversation.id);
    const isIt = messages.some(
      ({ content, author_kind, created_at }) =>
        content === message && author_kind === 'owner' && isLater(created_at, since),
    );
    if (isIt) return conversation;
  }
  return undefined;
}
