import { useCallback, useEffect } from 'react';
import type { ClientEvent, PermissionMode } from '../../../shared/types';
import { useAppStore } from '../../store/useAppStore';
import { permissionModeMenuOptions } from './permission-modes';

/** The open session's permission mode, or that of the next session where none is open. */
export function usePermissionMode(sendEvent: (event: ClientEvent) => void) {
  const mode = useAppStore(({ activeSessionId, sessions, draftPermissionMode }) =>
    activeSessionId ? (sessions[activeSessionId]?.permissionMode ?? 'default') : draftPermissionMode,
  );
  const isPending = useAppStore(({ activeSessionId, sessions }) =>
    Boolean(sessions[activeSessionId ?? '']?.pendingPermissionMode),
  );

  // Nobody here follows a session at rest, and another device may have changed its mode since it was opened.
  const writingTo = useAppStore(({ activeSessionId, prompt }) => (prompt ? activeSessionId : null));
  useEffect(() => {
    if (writingTo) sendEvent({ type: 'permission.mode.check', payload: { sessionId: writingTo } });
  }, [writingTo, sendEvent]);

  const choose = useCallback(
    (permissionMode: PermissionMode) => {
      const { activeSessionId, sessions, setDraftPermissionMode } = useAppStore.getState();
      if (!activeSessionId) setDraftPermissionMode(permissionMode);
      else if (!sessions[activeSessionId]?.pendingPermissionMode) {
        sendEvent({ type: 'permission.mode', payload: { sessionId: activeSessionId, permissionMode } });
      }
    },
    [sendEvent],
  );

  /** Leads from each mode to the next one of the menu; from one that the menu doesn't offer to its first. */
  const chooseNext = useCallback(() => {
    const place = permissionModeMenuOptions.findIndex(({ value }) => value === mode);
    choose(permissionModeMenuOptions[(place + 1) % permissionModeMenuOptions.length]!.value);
  }, [choose, mode]);

  return { mode, isPending, choose, chooseNext };
}
