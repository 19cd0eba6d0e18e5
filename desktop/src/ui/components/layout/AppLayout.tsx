/*
 * Puts the signed-in screen together and joins the server's events to the stores. Events come in
 * through `useServerEvents` and go to one router that lives as long as the layout; `connected` and
 * `sendEvent` go down to the sidebar and the tab's page in `tabProps`. Which page and panel are
 * shown follows from `activeTab` in the app store, so the layout itself keeps only the start
 * card's count, the router and the document link.
 */
import { useCallback, useEffect, useState } from 'react';
import type { DocumentTaskLink } from '../../../shared/types';
import { useRoom } from '../../lib/room';
import { useAppStore } from '../../store/useAppStore';
import { useSessionHistory } from '../../store/useAppStore/session-history';
import { usePanelStore } from '../../store/usePanelStore';
import { SystemRequestsNotice } from '../approvals/SystemRequestsNotice';
import { isAlwaysOpen, usePanelSubject } from '../panel/panel-subject';
import { usePanelTabs } from '../panel/usePanelTabs';
import { Dialog } from '../shared/Dialog';
import { AppSidebar } from '../sidebar/AppSidebar';
import { leaveSidebar } from '../sidebar/leave-sidebar';
import { BackgroundBridgeBanner } from './BackgroundBridgeBanner';
import { DesktopTitleBar } from './DesktopTitleBar';
import type { MainTabProps } from './main-tab';
import { mainTab } from './main-tabs';
import { PageFrame } from './PageFrame';
import { createServerEventRouter } from './server-event-routing';
import { TabContent } from './TabContent';
import { TurnAnnouncements } from './TurnAnnouncements';
import { useLayoutStart, useScreenAnalytics } from './useLayoutStart';
import { useServerEvents } from './useServerEvents';
import { useSessionLinks } from './useSessionLinks';

export interface AppLayoutProps {
  /** Requests of the system that wait for the user's decision. */
  approvalCount?: number;
  onOpenApprovals?: () => void;
  onOpenRequest?: (requestId: string) => void;
}

/** The main screen of a signed-in user, and the page's one receiver of server events. */
export function AppLayout({ approvalCount = 0, onOpenApprovals, onOpenRequest }: AppLayoutProps) {
  const activeTab = useAppStore((state) => state.activeTab);
  const activeSessionId = useAppStore((state) => state.activeSessionId);
  const sidebarCollapsed = useAppStore((state) => state.sidebarCollapsed);
  const toggleSidebar = useAppStore((state) => state.toggleSidebar);
  const [startCount, setStartCount] = useState(0);
  // Only whether it is null matters here: a link opens the dialog at the end of the page, and
  // closing the dialog sets it back to null.
  const [documentTask, setDocumentTask] = useState<DocumentTaskLink | null>(null);
  // Passed as an initializer, so React keeps one router for all renders. It holds the deal updates
  // that still wait and their timer; a new one on each render would scatter them.
  const [router] = useState(createServerEventRouter);
  // The effect does nothing but return `clear` as its cleanup, so updates still waiting when the
  // layout goes away are dropped and their timer is stopped.
  useEffect(() => router.clear, [router]);

  useScreenAnalytics();
  useSessionLinks({ onOpenRequest, onOpenDocumentTask: setDocumentTask });
  const { connected, sendEvent } = useServerEvents(router.route);
  useLayoutStart(connected, sendEvent);
  const panel = usePanelToggle();
  useSessionHistory(activeSessionId);

  // Has no dependencies and so stays the same function: `TabContent` is memoised, and a new
  // function on each render would draw the page anew.
  const startNewSession = useCallback(() => {
    openStartCard();
    leaveSidebar();
    // Counts up even if the start card is already open, so the key goes from `new-task-0` to
    // `new-task-1` and tells the second start from the first.
    setStartCount((count) => count + 1);
  }, []);
  const tabProps: MainTabProps = { connected, sendEvent, startNewSession, startCardKey: `new-task-${startCount}` };

  return (
    <div className="flex h-full flex-col overflow-hidden">
      <DesktopTitleBar
        sidebarCollapsed={sidebarCollapsed}
        onToggleSidebar={toggleSidebar}
        panelOpen={panel.isOpen}
        onTogglePanel={panel.toggle}
      />
      <TurnAnnouncements />
      <BackgroundBridgeBanner />
      <SystemRequestsNotice />
      <div className="flex min-h-0 flex-1">
        <AppSidebar tabProps={tabProps} approvalCount={approvalCount} onOpenApprovals={onOpenApprovals} />
        <PageFrame>
          <TabContent key={activeTab} {...tabProps} />
        </PageFrame>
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

/** Beside a tab that has no place for it the panel closes; the toggle is there only where it has an effect. */
function usePanelToggle(): { isOpen: boolean; toggle: (() => void) | undefined } {
  const context = mainTab(useAppStore((state) => state.activeTab)).panelContext;
  const isOpen = usePanelStore((state) => state.isOpen);
  const togglePanel = usePanelStore((state) => state.togglePanel);
  const subject = usePanelSubject(context);
  const hasRoom = useRoom(({ forPanel }) => forPanel);
  // There must be a tab to show, and the panel must not be one that stands open anyway. With two
  // tabs, an always-open subject and enough room this is `true && !(true && true)`, so no toggle;
  // without the room it is `true && !(false && true)`, and the toggle is back.
  const isMovable = usePanelTabs(subject).length > 0 && !(hasRoom && isAlwaysOpen(subject));
  // Since `isOpen` is a dependency too, this also closes a panel that something opens while such a
  // tab is chosen. Nothing here opens it again on the way back to a tab with a panel.
  useEffect(() => {
    if (isOpen && !context) usePanelStore.getState().closePanel();
  }, [context, isOpen]);
  return { isOpen, toggle: isMovable ? togglePanel : undefined };
}

/** Empty but for a first prompt that the user has begun to write. */
function openStartCard(): void {
  // Runs on a click, not while drawing, so it reads the store directly without subscribing. A new
  // field of the start card that should begin empty has to be reset here too.
  const app = useAppStore.getState();
  app.setActiveSessionId(null);
  app.setCwd('');
  app.setAgentSlug('');
  app.setDraftWorkspaceId(null);
  app.setPendingStart(false);
  app.setGlobalError(null);
  app.setShowStartModal(true);
}
