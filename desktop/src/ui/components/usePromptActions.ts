/**
 * Where a typed prompt enters the system. One prompt is sent at a time; it goes to the session that was open when
 * the user sent it, whatever happens while the sign-in is being checked, and text typed meanwhile stays.
 */
import { useMemo } from 'react';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { PromptResource } from '../../shared/types';
import { isSessionActive } from '../../shared/types';
import { withRequestId } from '../lib/action-id';
import { announce } from '../lib/announce';
import { type QueuedPrompt, unchangedPromptId, useAppStore, withoutSent } from '../store/useAppStore';
import { useAuthStore } from '../store/useAuthStore';
import type { SendEvent } from './layout/useServerEvents';

export { isSessionActive, withRequestId };

export const DEFAULT_ALLOWED_TOOLS = 'Read,Edit,Bash';

const NO_PROMPTS: QueuedPrompt[] = [];
let isSending = false;

/** Sessions whose turn the user has told to stop. */
export const stoppedSessions = new Set<string>();

/** Sends the composer's prompt; true when an event went out. */
export async function sendPrompt(
  sendEvent: SendEvent,
  { resources, newSession = false }: { resources?: PromptResource[]; newSession?: boolean } = {},
): Promise<boolean> {
  const { prompt, activeSessionId, pendingStart } = useAppStore.getState();
  const openSessionId = newSession ? null : activeSessionId;
  // A start that is under way holds back a second one, not what the user writes elsewhere meanwhile.
  if (isSending || (pendingStart && !openSessionId) || (!prompt.trim() && !resources?.length)) return false;
  isSending = true;
  try {
    await useAuthStore.getState().getAuthHeader();
    useAppStore.getState().setGlobalError(null);
    const sent = await withRequestId('chat-send', (actionId) => {
      const item: QueuedPrompt = {
        // The service knows it again, should it have arrived before.
        id: unchangedPromptId(useAppStore.getState(), openSessionId ?? '', prompt, resources) ?? crypto.randomUUID(),
        content: prompt,
        source: 'user_message',
        confirmed: false,
        ...(resources?.length ? { resources } : {}),
      };
      return openSessionId
        ? continueSession(sendEvent, openSessionId, item, actionId)
        : startSession(sendEvent, item, actionId);
    });
    if (sent) useAppStore.getState().changeDraft(activeSessionId, (text) => withoutSent(text, prompt));
    return sent;
  } catch (error) {
    reportHandled(error);
    useAppStore.getState().setGlobalError(errorText(error, 'Authentication required. Please sign in.'));
    return false;
  } finally {
    isSending = false;
  }
}

function continueSession(sendEvent: SendEvent, sessionId: string, item: QueuedPrompt, actionId: string): boolean {
  const store = useAppStore.getState();
  const session = store.sessions[sessionId];
  if (!session) return false;
  const sentBehindTurn = isSessionActive(session.status);
  store.setQueuedPrompt(sessionId, sentBehindTurn ? { ...item, sentBehindTurn } : item);
  if (sentBehindTurn) announce('Your message waits until the agent is ready.');
  else stoppedSessions.delete(sessionId);
  const { id: queueItemId, content: prompt, resources } = item;
  sendEvent({ type: 'session.continue', payload: { sessionId, prompt, queueItemId, resources, actionId } });
  return true;
}

function startSession(sendEvent: SendEvent, item: QueuedPrompt, actionId: string): boolean {
  const store = useAppStore.getState();
  const { agentSlug, cwd, draftWorkspaceId, draftPermissionMode } = store;
  if (!agentSlug.trim()) {
    store.setGlobalError('Agent is required to start a session.');
    return false;
  }
  if (store.activeSessionId) store.setActiveSessionId(null);
  store.setPendingStart(true, item);
  sendEvent({
    type: 'session.start',
    payload: {
      prompt: item.content,
      cwd: cwd.trim() || undefined,
      workspaceId: draftWorkspaceId ?? undefined,
      allowedTools: DEFAULT_ALLOWED_TOOLS,
      agentSlug,
      permissionMode: draftPermissionMode,
      resources: item.resources,
      queueItemId: item.id,
      actionId,
    },
  });
  return true;
}

export function usePromptActions(sendEvent: SendEvent) {
  const prompt = useAppStore((state) => state.prompt);
  const setPrompt = useAppStore((state) => state.setPrompt);
  const status = useAppStore((state) => state.sessions[state.activeSessionId ?? '']?.status);
  const queuedPrompts = useAppStore((state) => state.sessions[state.activeSessionId ?? '']?.queuedPrompts);

  const actions = useMemo(
    () => ({
      handleSend: (resources?: PromptResource[]) => sendPrompt(sendEvent, { resources }),
      handleStop: () => {
        const sessionId = useAppStore.getState().activeSessionId;
        if (!sessionId) return;
        stoppedSessions.add(sessionId);
        sendEvent({ type: 'session.stop', payload: { sessionId } });
      },
      /** The start card always begins a new session, whichever one is open behind it. */
      handleStartFromModal: () => {
        const { cwd, setGlobalError } = useAppStore.getState();
        if (cwd.trim()) void sendPrompt(sendEvent, { newSession: true });
        else setGlobalError('Working Directory is required to start a session.');
      },
    }),
    [sendEvent],
  );

  return {
    prompt,
    setPrompt,
    isRunning: isSessionActive(status),
    queuedPrompts: queuedPrompts ?? NO_PROMPTS,
    ...actions,
  };
}
