import { useEffect } from 'react';
import { requestWorkspaceList } from '../../lib/workspace-list';
import { type AppTab, useAppStore } from '../../store/useAppStore';
import type { MainTabProps } from '../layout/main-tab';
import { mainTab } from '../layout/main-tabs';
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
  const sidebarWidth = useAppStore((state) => state.sidebarWidth);
  const { title, loadList } = mainTab(activeTab);

  useEffect(() => {
    if (!connected) return;
    sendEvent({ type: 'workspace.ensure-user-root' });
    requestWorkspaceList(sendEvent, true);
  }, [connected, sendEvent]);

  return (
    <div className="relative z-10 flex shrink-0 bg-panel">
      <NavRail
        activeTab={activeTab}
        onTabChange={chooseTab}
        approvalCount={approvalCount}
        onOpenApprovals={onOpenApprovals}
      />
      {!sidebarCollapsed && (
        <aside
          aria-label="Sidebar"
          className="relative flex flex-col border-r border-line"
          style={{ width: sidebarWidth }}
        >
          {loadList ? (
            <OnDemand key={activeTab} load={loadList} props={tabProps} />
          ) : (
            <PanelHeading>{title}</PanelHeading>
          )}
          <SidebarResizer />
        </aside>
      )}
    </div>
  );
}

/** The tab that is already open folds its list away and back. */
function chooseTab(tab: AppTab): void {
  const { activeTab, sidebarCollapsed, toggleSidebar, setActiveTab } = useAppStore.getState();
  if (tab !== activeTab) setActiveTab(tab);
  if (tab === activeTab || sidebarCollapsed) toggleSidebar();
}
