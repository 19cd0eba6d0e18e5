/** What the user asks of an agent that works on one of their computers, by way of the service. */
import { errorText } from '../../../../shared/error-text';
import { reportHandled } from '../../../../shared/report-handled';
import { apiJson } from '../../../services/api-client';
import { usePanelStore } from '../../../store/usePanelStore';
import { localAgentSessionKey } from '../../../store/usePanelStore/local-agents';
import type { LocalAgentPermission, LocalAgentSession, LocalAgentSnapshot } from '../../../store/usePanelStore/types';
import { TRANSCRIPT_TAIL_ITEMS } from '../../conversation/tools/local-agent';

/**
 * The two ids that name a session, both to the service and in the store's key; loading a history
 * needs no more than these.
 */
type SessionIds = Pick<LocalAgentSession, 'threadSessionId' | 'localSessionId'>;

const NO_WORKSPACE = 'Local agent session is missing workspace routing.';

/**
 * Sends the ids under the service's own names. `fields` is spread last, so a field called
 * `thread_id` or `session_id` would replace them. Callers take a rejected promise as the failure
 * and do not look at a status.
 */
const post = <Reply>(path: string, { threadSessionId, localSessionId }: SessionIds, fields: object): Promise<Reply> =>
  apiJson(path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ thread_id: threadSessionId, session_id: localSessionId, ...fields }),
  });

const alertUser = (message: string): void =>
  usePanelStore.getState().addNotification({ type: 'error', message, dismissed: false });

/** Tells the user in words that are the service's own wherever it has some. */
function alertFailure(error: unknown): string {
  // The second text is used where the error has none to offer. The message is also returned, so
  // that a permission request can show the same words as the alert.
  const message = errorText(error, 'The local agent could not be reached.');
  alertUser(message);
  return message;
}

interface HistoryReply extends Omit<LocalAgentSnapshot, 'sessionId' | 'localSessionId'> {
  success?: boolean;
  session_id?: unknown;
}

export async function loadLocalAgentHistory(ids: SessionIds): Promise<void> {
  // Looks in the store at each call instead of keeping the session, because it may be closed while
  // the request is under way.
  const held = () =>
    usePanelStore.getState().localAgentSessions[localAgentSessionKey(ids.threadSessionId, ids.localSessionId)];
  // This time and the event ids below are taken before the request goes out. Read after the reply,
  // they would also take in events that arrived meanwhile, and the store could not tell those from
  // what was there before.
  const requestStartedAt = Date.now();
  const existingEventIdsAtRequestStart = held()?.events.map(({ id }) => id);
  try {
    // Asks only for the end of the history, not the whole of it.
    const reply = await post<HistoryReply | undefined>('/api/local-agent/events', ids, { tail: TRANSCRIPT_TAIL_ITEMS });
    // A session that was closed meanwhile stays closed.
    if (reply?.success !== true || !held()) return;
    // `session_id` has no known type: a truthy one is made a string, otherwise the id that was
    // asked for stands. Missing events count as an empty list.
    const { session_id, workspace, agent, cwd, status, muted, modes, events } = reply;
    usePanelStore.getState().hydrateLocalAgentSession({
      sessionId: ids.threadSessionId,
      localSessionId: session_id ? String(session_id) : ids.localSessionId,
      requestStartedAt,
      existingEventIdsAtRequestStart,
      workspace,
      agent,
      cwd,
      status,
      muted,
      modes,
      events: events ?? [],
    });
  } catch (error) {
    // Reported but not shown to the user, and not thrown on, so callers can await the loading
    // without handling its failure.
    reportHandled(error);
  }
}

/** Whether the agent has taken the message. */
export async function sendLocalAgentFollowUp(session: LocalAgentSession, message: string): Promise<boolean> {
  const { workspace, agent, cwd } = session;
  if (!workspace) {
    alertUser(NO_WORKSPACE);
    return false;
  }
  try {
    await post('/api/local-agent/send', session, { workspace, message, agent, cwd });
  } catch (error) {
    reportHandled(error);
    alertFailure(error);
    return false;
  }
  // The message has been taken by now, so the result stays true even if this reload fails.
  await loadLocalAgentHistory(session);
  return true;
}

/** Whether it was done, or with `mayBeUnknown` was no longer needed. */
export async function postLocalAgentControl(
  session: LocalAgentSession,
  path: string,
  { mayBeUnknown = false } = {},
): Promise<boolean> {
  const { workspace } = session;
  if (!workspace) {
    alertUser(NO_WORKSPACE);
    return false;
  }
  try {
    await post(path, session, { workspace });
    return true;
  } catch (error) {
    reportHandled(error);
    // Goes by the words of the error, not its status: "Unknown local agent session: l" counts as
    // done when closing. An error without text gives '' and does not match.
    if (mayBeUnknown && /unknown local agent session/i.test(errorText(error, ''))) return true;
    alertFailure(error);
    return false;
  }
}

export const cancelLocalAgentTurn = (session: LocalAgentSession): Promise<boolean> =>
  postLocalAgentControl(session, '/api/local-agent/cancel');

/** Also closes a session that the service no longer knows. */
export async function closeLocalAgentSession(session: LocalAgentSession): Promise<void> {
  // The session leaves the store only once the service has stopped it or does not know it. After
  // any other failure it stays, and the alert has already been raised.
  if (!(await postLocalAgentControl(session, '/api/local-agent/stop', { mayBeUnknown: true }))) return;
  usePanelStore.getState().removeLocalAgentSession(session.threadSessionId, session.localSessionId);
}

/** The new mode comes with the session's events. */
export async function changeLocalAgentMode(session: LocalAgentSession, modeId: string): Promise<void> {
  const { workspace, modes } = session;
  // Picking the mode that is already in force sends nothing.
  if (!workspace || modeId === modes?.currentModeId) return;
  try {
    await post('/api/local-agent/set-mode', session, { workspace, mode_id: modeId });
  } catch (error) {
    reportHandled(error);
    alertFailure(error);
  }
}

export async function toggleLocalAgentMute(session: LocalAgentSession): Promise<void> {
  // One value goes to both the service and the store, and to the store only after the service has
  // accepted it, so a failure leaves the old state in sight.
  const muted = !session.muted;
  try {
    await post('/api/local-agent/mute', session, { muted });
    usePanelStore.getState().setLocalAgentMuted(session.threadSessionId, session.localSessionId, muted);
  } catch (error) {
    reportHandled(error);
    alertFailure(error);
  }
}

export async function answerLocalAgentPermission(
  session: LocalAgentSession,
  { permissionId }: LocalAgentPermission,
  optionId: string,
): Promise<void> {
  const { threadSessionId, localSessionId, workspace, agent, cwd } = session;
  if (!workspace) return alertUser('Local agent permission is missing workspace routing.');
  // Without an error this settles the request with the chosen option; with one it notes the
  // failure and leaves the request open for another try.
  const record = (error?: string) =>
    usePanelStore
      .getState()
      .resolveLocalAgentPermission(threadSessionId, localSessionId, permissionId, optionId, error);
  try {
    // Only an explicit `reloaded: true` keeps the request open; a reply without the flag, or none
    // at all, counts as heard.
    const reply = await post<{ reloaded?: boolean } | undefined>('/api/local-agent/permission-response', session, {
      workspace,
      permission_id: permissionId,
      option_id: optionId,
      agent,
      cwd,
    });
    // The agent was started anew and has not heard the answer: it stays open.
    if (reply?.reloaded !== true) record();
  } catch (error) {
    reportHandled(error);
    record(alertFailure(error));
  }
}
