/** What the page hears of a subscription that has failed. */
import { broadcast } from '../session-hub/broadcast';
import { broadcastSessionUnavailable } from '../session-hub/events';

export interface SubscriptionError {
  message: string;
  /** The execution failed, the way to it failed, or the thread is gone. */
  kind: 'backend' | 'transport' | 'unavailable';
}

/** Connections that end like this are taken up again without a word. */
const BENIGN_TRANSPORT_ERROR_PATTERNS =
  /\b(terminated|the operation was aborted|aborted|body stream already read|premature close|socket hang up)\b/i;

/** The page clears an error with the next status, so that one goes first. */
export function emitSubscriptionError(sessionId: string, { kind, message }: SubscriptionError): void {
  console.error(`[subscriptions] ${sessionId} error:`, message);
  if (kind === 'unavailable') broadcastSessionUnavailable(sessionId, message);
  else if (kind === 'transport' && BENIGN_TRANSPORT_ERROR_PATTERNS.test(message)) {
    console.info(`[subscriptions] ${sessionId} suppressed benign transport error: ${message}`);
  } else broadcast({ type: 'runner.error', payload: { sessionId, message } });
}
