/*
 * Decides whether waiting prompts get a retry button: the session must be inactive, and its last
 * event apart from those prompts an error.
 */
import { isSessionActive } from '../../../shared/types';
import type { SessionState } from '../../store/useAppStore';
import { normalizeMessage } from '../conversation/transcript';
import { waitingPrompts, withoutWaitingPrompts } from './waiting-prompts';

type Waiting = Pick<SessionState, 'queuedPrompts' | 'messages' | 'status'>;

/** Prompts wait behind a turn that has failed and isn't being tried again. */
export function isRetryOffered(session: Waiting | undefined): boolean {
  const waiting = waitingPrompts(session);
  if (!session || waiting.length === 0 || isSessionActive(session.status)) return false;
  const { messages } = session;
  const shown = withoutWaitingPrompts(messages, waiting);
  // Messages that normalize to nothing are passed over; the first real event from the end decides.
  for (let index = shown.length - 1; index >= 0; index -= 1) {
    const event = normalizeMessage(shown[index]!);
    if (event) return event.kind === 'error';
  }
  return false;
}
