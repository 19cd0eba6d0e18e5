/*
 * Reads a thread's linked workspaces on mount and whenever the session changes, and lets callers
 * alter them through change, whose reply replaces the list. Two newestWins trackers sort out
 * overlapping answers: results guards the list, requests the loading flag. Refs hold what a
 * running request must see at its end, not at its start.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { newestWins } from '../../../shared/async';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { listThreadWorkspaces, type ThreadWorkspace, type ThreadWorkspaceList } from '../../services/chat-thread';
import { useAppStore } from '../../store/useAppStore';

/**
 * One shared array, so that resetting an already empty list gives React the same reference.
 */
const NONE: ThreadWorkspace[] = [];

/** The workspaces of one thread, and one change of them at a time. */
export function useThreadWorkspaces(sessionId: string) {
  const [linked, setLinked] = useState(NONE);
  const [loading, setLoading] = useState(false);
  const [busy, setBusy] = useState(false);
  // The state busy changes only with the next render; the ref stops a second call made before
  // that.
  const isBusy = useRef(false);
  const shownSession = useRef(sessionId);
  /** Ends which answer `linked` takes; a change makes every list older than itself. */
  const [results] = useState(newestWins);
  // Kept apart from results: when a change outdates a list under way, isCurrent turns false, yet
  // that request must still switch loading off.
  const [requests] = useState(newestWins);

  const load = useCallback(async () => {
    const isNewestRequest = requests.begin();
    const isCurrent = results.begin();
    setLoading(true);
    try {
      const { workspaces } = await listThreadWorkspaces(sessionId, sessionId);
      if (isCurrent()) setLinked(workspaces ?? NONE);
    } catch (error) {
      reportHandled(error);
      if (isCurrent()) console.error('Failed to load thread workspaces:', error);
    } finally {
      if (isNewestRequest()) setLoading(false);
    }
  }, [sessionId, requests, results]);

  useEffect(() => {
    shownSession.current = sessionId;
    setLinked(NONE);
    void load();
    return () => {
      requests.cancel();
      results.cancel();
    };
  }, [sessionId, load, requests, results]);

  /** Runs one change of the list; false when it failed or another one was under way. */
  const change = useCallback(
    async (request: () => Promise<ThreadWorkspaceList>, failure: string): Promise<boolean> => {
      if (isBusy.current) return false;
      isBusy.current = true;
      setBusy(true);
      useAppStore.getState().setGlobalError(null);
      try {
        const reply = await request();
        const { current_workspace_id: id, current_workspace_path: path } = reply;
        // Stored under the session that the change was made for, even if another thread is shown
        // by now; only linked depends on that.
        useAppStore.getState().setSessionWorkspaceTarget(sessionId, id ?? null, path ?? null);
        if (shownSession.current === sessionId) {
          results.begin();
          setLinked(reply.workspaces ?? NONE);
        }
        return true;
      } catch (error) {
        reportHandled(error);
        useAppStore.getState().setGlobalError(errorText(error, failure));
        return false;
      } finally {
        isBusy.current = false;
        setBusy(false);
      }
    },
    [sessionId, results],
  );

  return { linked, loading, busy, load, change };
}
