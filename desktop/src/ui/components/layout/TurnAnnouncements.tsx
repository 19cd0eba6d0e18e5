import { useEffect, useRef } from 'react';
import { isSessionActive } from '../../../shared/types';
import { announce } from '../../lib/announce';
import { useAppStore } from '../../store/useAppStore';
import { useAgentName } from '../conversation/ConversationPanel/useAgentName';
import { stoppedSessions } from '../usePromptActions';

/** Says how a turn of the open conversation has ended. A failure and a question speak for themselves. */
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
    const { status, permissionRequests = [] } = useAppStore.getState().sessions[sessionId] ?? {};
    if (!status || status === 'error' || permissionRequests.length) return;
    announce(wasStopped ? `${name} has stopped.` : `${name} has answered.`);
  }, [sessionId, isAtWork, name]);
  return null;
}
