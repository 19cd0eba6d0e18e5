import { useEffect } from 'react';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAppStore } from './index';

/** Were on their way when the connection came back: what fails then has waited on the old one. */
const overtaken = new Set<string>();

/**
 * Asks for the newest page of a session's transcript, once. One that failed is asked for again when the session is
 * opened again, when the network is back and when the service's events are. Gives nothing back: a component that
 * follows the whole record is drawn anew with every piece of a running turn.
 */
export function useSessionHistory(sessionId: string | null): void {
  const isWanted = useAppStore(({ sessions, historyRequested }) => {
    const record = sessions[sessionId ?? ''];
    return record !== undefined && !record.hydrated && !historyRequested.has(record.id);
  });

  useEffect(() => {
    if (sessionId && isWanted) requestFirstPage(sessionId);
  }, [sessionId, isWanted]);

  const hasFailed = useAppStore(({ sessions }) => {
    const record = sessions[sessionId ?? ''];
    return Boolean(record?.historyError && !record.hydrated && !record.historyLoading);
  });
  useEffect(() => {
    if (sessionId && hasFailed && overtaken.delete(sessionId)) useAppStore.getState().retryFailedHistory(sessionId);
  }, [sessionId, hasFailed]);

  useEffect(() => {
    const retry = () => {
      const { sessions, historyRequested, retryFailedHistory } = useAppStore.getState();
      for (const id of historyRequested) if (sessions[id]?.historyLoading) overtaken.add(id);
      retryFailedHistory();
    };
    const unsubscribe = desktopBridge()?.onUserEventStreamConnected?.(retry);
    window.addEventListener('online', retry);
    return () => {
      unsubscribe?.();
      window.removeEventListener('online', retry);
    };
  }, []);
}

/** Strict mode runs effects twice; the mark is what counts. */
function requestFirstPage(sessionId: string): void {
  const { historyRequested, markHistoryRequested, setHistoryLoading } = useAppStore.getState();
  if (historyRequested.has(sessionId)) return;
  markHistoryRequested(sessionId);
  setHistoryLoading(sessionId, true);
  desktopBridge()?.sendClientEvent?.({ type: 'session.history', payload: { sessionId } });
}
