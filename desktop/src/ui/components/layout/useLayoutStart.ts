/** What the layout asks for when it is first shown and whenever the connection to the back end stands. */
import { useEffect } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { withRequestId } from '../../lib/action-id';
import { analyticsClient, analyticsConsent, mapAnalyticsScreen } from '../../services/analytics';
import { desktopBridge } from '../../services/desktop-bridge';
import { useA2AStore } from '../../store/useA2AStore';
import { sendLeftovers } from '../../store/useAgentEdits';
import { useAppStore } from '../../store/useAppStore';
import { usePanelStore } from '../../store/usePanelStore';
import { localAgentSessionsOf } from '../../store/usePanelStore/local-agents';
import { useSettingsStore } from '../../store/useSettingsStore';
import type { SendEvent } from './useServerEvents';

/** After that a user without sessions may begin, whatever the service still has to say. */
const FIRST_LIST_LIMIT_MS = 5000;

export function useScreenAnalytics(): void {
  const activeTab = useAppStore((state) => state.activeTab);
  const section = useSettingsStore((state) => state.activeSection);
  const screen = mapAnalyticsScreen(activeTab, section);
  useEffect(() => {
    if (document.visibilityState !== 'visible') return;
    analyticsConsent.whenReady(() => analyticsClient.track('screen_view', screen));
  }, [screen]);
}

/** Stands after the subscription to server events: what the back end answers must find somebody listening. */
export function useLayoutStart(connected: boolean, sendEvent: SendEvent): void {
  const activeSessionId = useAppStore((state) => state.activeSessionId);
  const agentSlug = useAppStore(({ sessions }) => sessions[activeSessionId ?? '']?.agentSlug);
  const localAgentCount = usePanelStore((panel) => localAgentSessionsOf(panel, activeSessionId).length);

  useEffect(() => {
    sendLeftovers();
    void useA2AStore.getState().hydrateCache();
  }, []);

  useEffect(() => {
    if (!connected) return;
    sendEvent({ type: 'session.list' });
    const timer = setTimeout(() => {
      const { sessionsLoaded, handleServerEvent } = useAppStore.getState();
      if (sessionsLoaded) return;
      handleServerEvent({ type: 'session.list', payload: { sessions: [], isFirst: true } });
      // Those that have come by now are no longer held back for the others.
      sendEvent({ type: 'session.list' });
    }, FIRST_LIST_LIMIT_MS);
    return () => clearTimeout(timer);
  }, [connected, sendEvent]);

  useEffect(() => {
    if (!connected || !activeSessionId || !agentSlug || !localAgentCount) return;
    sendEvent({ type: 'session.subscribe-thread', payload: { threadId: activeSessionId, agentSlug } });
  }, [connected, sendEvent, activeSessionId, agentSlug, localAgentCount]);

  useEffect(() => {
    if (!connected) return;
    const { loadConversations, loadPendingCount } = useA2AStore.getState();
    void withRequestId('startup-bootstrap', (actionId) =>
      Promise.allSettled([loadConversations(actionId), loadPendingCount(actionId)]),
    );
  }, [connected]);

  useEffect(() => {
    desktopBridge()?.sendClientEvent?.({ type: 'ui.ready' });
    desktopBridge()
      ?.settings?.syncFromBackend?.()
      .then(() => {
        // Somebody may be looking at them already.
        const { isLoaded, loading, loadSettings } = useSettingsStore.getState();
        if (isLoaded || loading) return loadSettings();
      })
      .catch((error: unknown) => {
        reportHandled(error);
        console.error('[layout] Failed to sync settings:', error);
      });
  }, []);
}
