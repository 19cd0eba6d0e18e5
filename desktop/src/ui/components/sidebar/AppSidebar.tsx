import { useCallback, useEffect } from 'react';
import { requestWorkspaceList } from '../../lib/workspace-list';
import { type AppTab, type MarketplaceViewState, useAppStore } from '../../store/useAppStore';
import type { SendEvent } from '../layout/useServerEvents';
import { AgentList } from './AgentList';
import { MarketplaceNav } from './MarketplaceNav';
import { NavRail } from './NavRail';
import { PanelHeading } from './PanelHeading';
import { ProjectsDevicesPanel } from './ProjectsDevicesPanel';
import { SessionSidebar } from './SessionSidebar';
import { SettingsNav } from './SettingsNav';
import { SidebarResizer } from './SidebarResizer';
import { useChosenAgentPanel } from './useChosenAgentPanel';
import { useVisiblePoll } from './useVisiblePoll';

export const WORKSPACE_LIST_POLL_MS = 10_000;

interface AppSidebarProps {
  /** Server events reach the page. */
  connected: boolean;
  sendEvent: SendEvent;
  onNewSession: () => void;
  onDeleteSession: (sessionId: string) => void;
  marketplaceView: MarketplaceViewState;
  onMarketplaceViewChange: (view: MarketplaceViewState) => void;
  approvalCount?: number;
  onOpenApprovals?: () => void;
}

/** The rail of tabs and, beside it, the list that belongs to the chosen tab. */
export function AppSidebar(props: AppSidebarProps) {
  const { connected, sendEvent, approvalCount = 0, onOpenApprovals } = props;
  const activeTab = useAppStore((state) => state.activeTab);
  const sidebarCollapsed = useAppStore((state) => state.sidebarCollapsed);
  const sidebarWidth = useAppStore((state) => state.sidebarWidth);

  useEffect(() => {
    if (!connected) return;
    sendEvent({ type: 'workspace.ensure-user-root' });
    requestWorkspaceList(sendEvent, true);
  }, [connected, sendEvent]);

  const refreshWorkspaces = useCallback(() => requestWorkspaceList(sendEvent), [sendEvent]);
  useVisiblePoll(refreshWorkspaces, WORKSPACE_LIST_POLL_MS, connected && activeTab === 'workspaces');
  useChosenAgentPanel(activeTab === 'agents');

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
          <SidebarContent {...props} activeTab={activeTab} />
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

function SidebarContent({ activeTab, sendEvent, ...props }: AppSidebarProps & { activeTab: AppTab }) {
  switch (activeTab) {
    case 'conversations':
      return <SessionSidebar onNewSession={props.onNewSession} onDeleteSession={props.onDeleteSession} />;
    case 'workspaces':
      return <Workspaces sendEvent={sendEvent} />;
    case 'agents':
      return <AgentList />;
    case 'marketplace':
      return <MarketplaceNav view={props.marketplaceView} onViewChange={props.onMarketplaceViewChange} />;
    case 'contacts':
      return <PanelHeading>Contacts</PanelHeading>;
    case 'a2a':
      return <PanelHeading>Messages</PanelHeading>;
    default:
      return <SettingsNav />;
  }
}

function Workspaces({ sendEvent }: { sendEvent: SendEvent }) {
  const workspaces = useAppStore((state) => state.workspaces);
  const error = useAppStore((state) => state.workspaceListError);
  const selectedWorkspaceId = useAppStore((state) => state.selectedWorkspaceId);
  const selectWorkspace = useAppStore((state) => state.selectWorkspace);
  return (
    <ProjectsDevicesPanel
      workspaces={workspaces}
      error={error}
      onRetry={() => requestWorkspaceList(sendEvent, true)}
      onKill={(workspaceId) => sendEvent({ type: 'workspace.kill', payload: { workspaceId } })}
      selectedWorkspaceId={selectedWorkspaceId}
      onSelect={selectWorkspace}
    />
  );
}
