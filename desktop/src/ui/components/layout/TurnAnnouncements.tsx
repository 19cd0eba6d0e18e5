import { useEffect, useRef } from 'react';
import type { SessionMessage } from '../../../shared/types';
import { announce } from '../../lib/announce';
import { useAppStore } from '../../store/useAppStore';
import { useAgentName } from '../conversation/ConversationPanel/useAgentName';
import { normalizeMessage } from '../conversation/transcript';
import { stoppedSessions } from '../usePromptActions';

/** Some failures are told in the place of the answer alone. */
function isFailure(message: SessionMessage | undefined): boolean {
  const event = message && normalizeMessage(message);
  return event?.kind === 'error' || (event?.kind === 'assistant' && event.isError === true);
}

/** Whoever opens a conversation later learns how it ended from what stands there. */
const NEWS_MS = 5000;

/** Says how a turn of the open conversation has ended. A failed run and a question speak for themselves. */
export function TurnAnnouncements() {
  const sessionId = useAppStore((state) => state.activeSessionId) ?? '';
  const name = useAgentName(sessionId);
  const endedAt = useAppStore(({ sessions }) => sessions[sessionId]?.turnEndedAt) ?? 0;
  const toldOf = useRef(0);
  useEffect(() => {
    if (endedAt <= toldOf.current || Date.now() - endedAt > NEWS_MS) return;
    toldOf.current = endedAt;
    const wasStopped = stoppedSessions.delete(sessionId);
    const { status, messages = [], permissionRequests = [] } = useAppStore.getState().sessions[sessionId] ?? {};
    if (!status || status === 'error' || permissionRequests.length) return;
    const hasFailed = isFailure(messages.at(-1));
    announce(`${name} ${hasFailed ? 'could not answer' : wasStopped ? 'has stopped' : 'has answered'}.`);
  }, [sessionId, endedAt, name]);
  return null;
}
