import { useEffect, useRef } from 'react';
import { isSessionActive, type SessionMessage } from '../../../shared/types';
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

/** Says how a turn of the open conversation has ended. A failed run and a question speak for themselves. */
export function TurnAnnouncements() {
  const sessionId = useAppStore((state) => state.activeSessionId) ?? '';
  const name = useAgentName(sessionId);
  const isAtWork = useAppStore(({ sessions }) => isSessionActive(sessions[sessionId]?.status));
  const last = useRef({ sessionId, isAtWork });
  useEffect(() => {
    const hasEnded = last.current.sessionId === sessionId && last.current.isAtWork && !isAtWork;
    last.current = { sessionId, isAtWork };
    if (!hasEnded) return;
    const wasStopped = stoppedSessions.delete(sessionId);
    const { status, messages = [], permissionRequests = [] } = useAppStore.getState().sessions[sessionId] ?? {};
    if (!status || status === 'error' || permissionRequests.length) return;
    const hasFailed = isFailure(messages.at(-1));
    announce(`${name} ${hasFailed ? 'could not answer' : wasStopped ? 'has stopped' : 'has answered'}.`);
  }, [sessionId, isAtWork, name]);
  return null;
}
