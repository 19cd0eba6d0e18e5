import { useCallback, useEffect, useState } from 'react';
import type { DocumentTaskLink } from '../../../shared/types';
import { type AppTab, useAppStore, useSessionHistory } from '../../store/useAppStore';
import { usePanelStore } from '../../store/usePanelStore';
import { Dialog } from '../shared/Dialog';
import { AppSidebar } from '../sidebar/AppSidebar';
import { BackgroundBridgeBanner } from './BackgroundBridgeBanner';
import { DesktopTitleBar } from './DesktopTitleBar';
import { createServerEventRouter } from './server-event-routing';
import { TabContent } from './TabContent';
import { UpdateBannerHost } from './UpdateBannerHost';
import { useLayoutStart, useScreenAnalytics } from './useLayoutStart';
import { useServerEvents } from './useServerEvents';
import { useSessionLinks } from './useSessionLinks';

export interface AppLayoutProps {
  /** Requests of the system that wait for the user's decision. */
  approvalCount?: number;
  onOpenApprovals?: () => void;
  onOpenRequest?: (requestId: string) => void;
}

const RAIL_WIDTH = 45;
const TABS_WITH_PANEL: readonly AppTab[] = ['conversations', 'agents', 'workspaces', 'a2a'];

/** The main screen of a signed-in user, and the page's one receiver of server events. */
export function AppLayout({ approvalCount = 0, onOpenApprovals, onOpenRequest }: AppLayoutProps) {
  const activeTab = useAppStore((state) => state.activeTab);
  const activeSessionId = useAppStore((state) => state.activeSessionId);
  const sidebarCollapsed = useAppStore((state) => state.sidebarCollapsed);
  const sidebarWidth = useAppStore((state) => state.sidebarWidth);
  const toggleSidebar = useAppStore((state) => state.toggleSidebar);
  const marketplaceView = useAppStore((state) => state.marketplaceView);
  const setMarketplaceView = useAppStore((state) => state.setMarketplaceView);
  const [startCount, setStartCount] = useState(0);
  const [documentTask, setDocumentTask] = useState<DocumentTaskLink | null>(null);
  const [router] = useState(createServerEventRouter);
  useEffect(() => router.clear, [router]);

  useScreenAnalytics();
  useSessionLinks({ onOpenRequest, onOpenDocumentTask: setDocumentTask });
  const { connected, sendEvent } = useServerEvents(router.route);
  useLayoutStart(connected, sendEvent);
  useClosedPanelWithoutPlace(activeTab);
  useSessionHistory(activeSessionId);

  const startNewSession = useCallback(() => {
    openStartCard();
    setStartCount((count) => count + 1);
  }, []);
  const deleteSession = useCallback(
    (sessionId: string) => sendEvent({ type: 'session.delete', payload: { sessionId } }),
    [sendEvent],
  );

  return (
    <div className="flex h-full flex-col overflow-hidden">
      <DesktopTitleBar sidebarCollapsed={sidebarCollapsed} onToggleSidebar={toggleSidebar} />
      <BackgroundBridgeBanner />
      <div className="relative min-h-0 flex-1">
        <AppSidebar
          connected={connected}
          sendEvent={sendEvent}
          onNewSession={startNewSession}
          onDeleteSession={deleteSession}
          marketplaceView={marketplaceView}
          onMarketplaceViewChange={setMarketplaceView}
          approvalCount={approvalCount}
          onOpenApprovals={onOpenApprovals}
        />
        <main
          className="absolute inset-y-0 right-0 flex min-w-0 overflow-hidden"
          style={{ left: RAIL_WIDTH + (sidebarCollapsed ? 0 : sidebarWidth) }}
        >
          <UpdateBannerHost />
          <div key={activeTab} className="flex min-w-0 flex-1">
            <TabContent sendEvent={sendEvent} startCardKey={`new-task-${startCount}`} />
          </div>
        </main>
      </div>
      <Dialog
        open={documentTask !== null}
        onClose={() => setDocumentTask(null)}
        title="Task document"
        description="Documents of a contract's tasks can't be shown yet."
      />
    </div>
  );
}

function useClosedPanelWithoutPlace(activeTab: AppTab): void {
  const isPanelOpen = usePanelStore((state) => state.isOpen);
  useEffect(() => {
    if (isPanelOpen && !TABS_WITH_PANEL.includes(activeTab)) usePanelStore.getState().closePanel();
  }, [activeTab, isPanelOpen]);
}

/** Empty but for a first prompt that the user has begun to write. */
function openStartCard(): void {
  const app = useAppStore.getState();
  app.setActiveSessionId(null);
  app.setCwd('');
  app.setAgentSlug('');
  app.setDraftWorkspaceId(null);
  app.setPendingStart(false);
  app.setGlobalError(null);
  app.setShowStartModal(true);
}
