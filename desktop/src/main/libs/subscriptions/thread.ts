/** The subscriptions that the page's own actions need. */
import { reportHandled } from '../../../shared/report-handled';
import { getLocalAgentWorkspacePath } from '../agent-store';
import { inBackground } from '../background';
import { getSubscription, lastSessionActivity, reopenStream, stopSubscription } from '../followed-sessions';
import { whileCurrent } from '../session-runtime';
import type { SessionStore } from '../session-store';
import { syncThreadFromServer } from '../thread-sync';
import { subscribeToExecutingSession } from './execution';

/** At most one thread between agents is followed for the page at a time. */
let activeA2AThread: string | null = null;

export function clearActiveA2AThread(threadId: string): void {
  if (activeA2AThread === threadId) activeA2AThread = null;
}

/** Follows a thread over all its executions. Fails when the thread cannot be brought in from the service. */
export async function ensureThreadSubscription(
  store: SessionStore,
  threadId: string,
  agentSlug: string,
  { exclusiveA2A = false }: { exclusiveA2A?: boolean } = {},
): Promise<void> {
  if (!store.hasSession(threadId) && !(await syncThreadFromServer(store, threadId, { background: true }))) {
    const cwd = await whileCurrent(store, agentFolder(agentSlug));
    store.createSessionFromServer({ id: threadId, title: 'Main', agentSlug, cwd });
  }
  if (exclusiveA2A) {
    if (activeA2AThread && activeA2AThread !== threadId) releaseThread(store, activeA2AThread);
    activeA2AThread = threadId;
  }
  stopSubscription(threadId);
  inBackground(
    subscribeToExecutingSession(store, threadId, { persistent: true }),
    `[session.subscribe-thread] Failed to follow ${threadId}:`,
  );
}

/** The user has turned to another thread. A turn that still runs in this one is followed to its end. */
function releaseThread(store: SessionStore, threadId: string): void {
  stopSubscription(threadId);
  if (store.getSession(threadId)?.status === 'running') ensureExecutionSubscriptionFallback(store, threadId);
}

async function agentFolder(agentSlug: string): Promise<string | undefined> {
  try {
    return await getLocalAgentWorkspacePath(agentSlug);
  } catch (error) {
    reportHandled(error);
    return undefined;
  }
}

/** A stream that has said nothing for so long may have lost its connection without noticing. */
const QUIET_MS = 10_000;

/**
 * Makes sure that a turn which the service has taken is followed. `forceFresh` is for a new prompt: its execution is
 * read from its start, unless the thread is followed already; then the open stream brings it.
 */
export function ensureExecutionSubscriptionFallback(
  store: SessionStore,
  sessionId: string,
  { forceFresh = false }: { forceFresh?: boolean } = {},
): void {
  if (getSubscription(sessionId) && Date.now() - (lastSessionActivity(sessionId) ?? 0) > QUIET_MS) {
    reopenStream(sessionId);
  }
  inBackground(
    subscribeToExecutingSession(store, sessionId, { forceFresh }),
    `[runner-fallback] Failed to subscribe to ${sessionId}:`,
  );
}
