import { DESKTOP_HISTORY_PAGE_SIZE } from '../../../../shared/constants';
import { desktopBridge } from '../../../services/desktop-bridge';
import { useAppStore } from '../../../store/useAppStore';

/** False where there is no older page, or one is on its way. */
export function requestOlderPage(sessionId: string): boolean {
  const { sessions, setHistoryLoading, retryFailedHistory } = useAppStore.getState();
  const { hydrated, historyLoading, historyError, hasMoreHistory, nextBeforeSeq } = sessions[sessionId] ?? {};
  if (historyLoading) return false;
  if (!hydrated && historyError) {
    // Only what was said since is shown: all that came before is still to be loaded.
    retryFailedHistory(sessionId);
    return true;
  }
  if (!hydrated || !hasMoreHistory || nextBeforeSeq == null) return false;
  setHistoryLoading(sessionId, true);
  desktopBridge()?.sendClientEvent?.({
    type: 'session.history',
    payload: { sessionId, beforeSeq: nextBeforeSeq, limit: DESKTOP_HISTORY_PAGE_SIZE },
  });
  return true;
}
