/*
 * Lays out the tab rail and, unless it is folded away, a frame that holds the open tab's list. The
 * open tab, the folded state and the frame's width live in the app store: a click on the rail
 * changes the store, and the hooks bring the new values back into the layout. A tab that supplies
 * a list has it loaded on demand, while one without gets its title alone.
 */
import { type ReactNode, useEffect } from 'react';
import { useRoom } from '../../lib/room';
import { requestWorkspaceList } from '../../lib/workspace-list';
import { type AppTab, useAppStore } from '../../store/useAppStore';
import type { MainTabProps } from '../layout/main-tab';
import { mainTab } from '../layout/main-tabs';
import { EmptyState } from '../shared/EmptyState';
import { ErrorBoundary } from '../shared/ErrorBoundary';
import { handFocusToPage } from '../shared/focus-handover';
import { mergeClassNames } from '../shared/mergeClassNames';
import { OnDemand } from '../shared/OnDemand';
import { NavRail } from './NavRail';
import { PanelHeading } from './PanelHeading';
import { SidebarResizer } from './SidebarResizer';

interface AppSidebarProps {
  /** For the list that belongs to the chosen tab. */
  tabProps: MainTabProps;
  approvalCount?: number;
  onOpenApprovals?: () => void;
}

/** The rail of tabs and, beside it, the list that belongs to the chosen tab. */
export function AppSidebar({ tabProps, approvalCount = 0, onOpenApprovals }: AppSidebarProps) {
  const { connected, sendEvent } = tabProps;
  const activeTab = useAppStore((state) => state.activeTab);
  const sidebarCollapsed = useAppStore((state) => state.sidebarCollapsed);
  const { title, loadList } = mainTab(activeTab);

  // Runs again after each reconnect, since `connected` is a dependency. `sendEvent` has to keep
  // its identity between renders, or both messages go out again each time.
  useEffect(() => {
    if (!connected) return;
    sendEvent({ type: 'workspace.ensure-user-root' });
    requestWorkspaceList(sendEvent, true);
  }, [connected, sendEvent]);

  // The boundary is keyed by tab, so an error in one tab's list is gone once another tab is
  // chosen.
  return (
    <div className="relative z-10 flex shrink-0 bg-panel">
      <NavRail
        activeTab={activeTab}
        onTabChange={chooseTab}
        approvalCount={approvalCount}
        onOpenApprovals={onOpenApprovals}
      />
      {!sidebarCollapsed && (
        <SidebarFrame>
          {loadList ? (
            <ErrorBoundary key={activeTab} fallback={<EmptyState fill title="This could not be shown" />}>
              <OnDemand load={loadList} props={tabProps} />
            </ErrorBoundary>
          ) : (
            <PanelHeading>{title}</PanelHeading>
          )}
        </SidebarFrame>
      )}
    </div>
  );
}

/** Beside the page, or over all of it where the window is too narrow for both. */
function SidebarFrame({ children }: { children: ReactNode }) {
  const width = useAppStore((state) => state.sidebarWidth);
  // An inline width would win over the class, so it is set only where there is room; otherwise the
  // frame takes the window less the rail's 45px.
  const hasRoom = useRoom(({ forSidebar }) => forSidebar);
  return (
    <aside
      ref={handFocusToPage}
      aria-label="Sidebar"
      className={mergeClassNames(
        'flex flex-col bg-panel low:overflow-y-auto',
        hasRoom
          ? 'relative max-w-[max(12.5rem,calc(100vw-22.5rem))] border-r border-line'
          : 'absolute inset-y-0 left-full w-[calc(100vw-45px)]',
      )}
      style={{ width: hasRoom ? width : undefined }}
    >
      {children}
      {hasRoom && <SidebarResizer />}
    </aside>
  );
}

/** The tab that is already open folds its list away and back. */
function chooseTab(tab: AppTab): void {
  // Read once, before either change, so that the second test still compares with the tab that was
  // open at the click. Another tab with the list folded away is both chosen and unfolded; with the
  // list in view it is only chosen.
  const { activeTab, sidebarCollapsed, toggleSidebar, setActiveTab } = useAppStore.getState();
  if (tab !== activeTab) setActiveTab(tab);
  if (tab === activeTab || sidebarCollapsed) toggleSidebar();
}
