/** Which sessions are followed: at most one subscription each. */
import type { SessionStore } from './session-store';

export interface Subscription {
  readonly store: SessionStore;
  readonly sessionId: string;
  readonly persistent: boolean;
  /** Aborted when the subscription is to end. */
  readonly end: AbortController;
  /** Of the stream that is open now; aborted alone, the subscription goes on with another one. */
  stream: AbortController;
  /** Aborted when the next stream should open at once, however long the streams before it had nothing to say. */
  pause: AbortController;
  /** The stream was closed only to ask the service how things stand. */
  isDoubted: boolean;
  /** The next stream starts at the beginning of the execution rather than behind the stored markers. */
  fromStart: boolean;
  /** No execution is under way that began, or showed a sign of life, on this subscription. */
  isAtRest: boolean;
  /** How many streams in a row brought nothing, the open one included. */
  silentStreams: number;
  /** The page was told that the service can't be reached. */
  isCutOff: boolean;
  /** A change was announced on the stream; what is fetched beside it may be older. */
  knowsPermissionMode: boolean;
  /** How often somebody asked for the session to be followed; one who asks at the very end is not forgotten. */
  requests: number;
}

const activeSubscriptions = new Map<string, Subscription>();
const lastActivityBySessionId = new Map<string, number>();

export const getSubscription = (sessionId: string): Subscription | undefined => activeSubscriptions.get(sessionId);
export const hasActiveSubscription = (sessionId: string): boolean => activeSubscriptions.has(sessionId);

export function addSubscription(subscription: Subscription): void {
  activeSubscriptions.set(subscription.sessionId, subscription);
}

/** A newer subscription of the same session keeps its place. */
export function removeSubscription(subscription: Subscription): void {
  if (activeSubscriptions.get(subscription.sessionId) === subscription)
    activeSubscriptions.delete(subscription.sessionId);
}

/**
 * Ends a subscription without a word to the page: who stops it knows how the session stands. Another one may begin
 * at once.
 */
export function stopSubscription(sessionId: string): void {
  const subscription = activeSubscriptions.get(sessionId);
  if (!subscription) return;
  console.log(`[startup-sync] Stopping subscription for ${sessionId}`);
  activeSubscriptions.delete(sessionId);
  subscription.end.abort();
  subscription.stream.abort();
  subscription.pause.abort();
}

export function stopAllSubscriptions(): void {
  for (const sessionId of [...activeSubscriptions.keys()]) stopSubscription(sessionId);
}

/** Closes the open stream; the next one goes on behind what has been read. */
export function reopenStream(sessionId: string): void {
  const subscription = activeSubscriptions.get(sessionId);
  subscription?.stream.abort();
  subscription?.pause.abort();
}

/** Opens every followed stream again, for instance under a new token. Nothing is lost and no status changes. */
export function restartAllSubscriptions(): void {
  for (const sessionId of activeSubscriptions.keys()) reopenStream(sessionId);
}

const LAST_EVENTS_MS = 5000;

/**
 * The service says that the execution is over. Its last events may still be on their way: only a stream that has not
 * ended by itself after a while is given up, and the session brought up to date otherwise.
 */
export function expectEnd(sessionId: string): void {
  const subscription = activeSubscriptions.get(sessionId);
  if (!subscription || subscription.persistent) return;
  const { stream } = subscription;
  setTimeout(() => {
    if (subscription.stream !== stream || stream.signal.aborted) return;
    subscription.isDoubted = true;
    stream.abort();
  }, LAST_EVENTS_MS).unref();
}

export function markSessionActivity(sessionId: string): void {
  lastActivityBySessionId.set(sessionId, Date.now());
}

export function clearSessionActivity(sessionId: string): void {
  lastActivityBySessionId.delete(sessionId);
}

export const lastSessionActivity = (sessionId: string): number | undefined => lastActivityBySessionId.get(sessionId);
