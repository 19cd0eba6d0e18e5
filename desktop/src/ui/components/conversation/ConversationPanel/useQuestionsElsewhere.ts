import { useEffect } from 'react';
import { announce } from '../../../lib/announce';
import { useAppStore } from '../../../store/useAppStore';

/** Says that another session than the open one begins to wait for the user, which only its row in the list shows. */
export const useQuestionsElsewhere = (): void =>
  useEffect(
    () =>
      useAppStore.subscribe(({ sessions, activeSessionId }, before) => {
        if (sessions === before.sessions || !before.sessionsLoaded) return;
        for (const id in sessions) {
          const [session, known] = [sessions[id]!, before.sessions[id]];
          if (session === known || id === activeSessionId) continue;
          if (session.permissionRequests.length <= (known?.permissionRequests.length ?? 0)) continue;
          announce(`${session.title || 'A session'} waits for your decision.`);
        }
      }),
    [],
  );
