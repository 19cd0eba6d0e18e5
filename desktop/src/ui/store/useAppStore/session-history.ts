import { useEffect } from 'react';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAppStore } from './index';
import type { SessionState } from './types';

/**
 * Asks for the newest page of a session's transcript, once. One that failed is asked for again when the session is
 * opened again, when the network is back and when the service's events are.
 */
export function useSessionHistory(sessionId: string | null): SessionState | undefined {
  const record = useAppStore((state) => state.sessions[sessionId ?? '']);
  const isRequested = useAppStore((state) => state.historyRequested.has(sessionId ?? ''));
  const isWanted = Boolean(sessionId && record && !record.hydrated && !isRequested);

  useEffect(() => {
    if (sessionId && isWanted) requestFirstPage(sessionId);
  }, [sessionId, isWanted]);

  useEffect(() => {
    const retry = () => useAppStore.getState().retryFailedHistory();
    const unsubscribe = desktopBridge()?.onUserEventStreamConnected?.(retry);
    window.addEventListener('online', retry);
    return () => {
      unsubscribe?.();
      window.removeEventListener('online', retry);
    };
  }, []);

  return record;
}

/** Strict mode runs effects twice; the mark is what counts. */
function requestFirstPage(sessionId: string): void {
  const { historyRequested, markHistoryRequested, setHistoryLoading } = useAppStore.getState();
  if (historyRequested.has(sessionId)) return;
  markHistoryRequested(sessionId);
  setHistoryLoading(sessionId, true);
  desktopBridge()?.sendClientEvent?.({ type: 'session.history', payload: { sessionId } });
}
