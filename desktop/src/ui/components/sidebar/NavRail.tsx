import {
  Bell,
  Bot,
  FolderKanban,
  type LucideIcon,
  MessagesSquare,
  MonitorSmartphone,
  Settings,
  Store,
  Users,
} from 'lucide-react';
import { type MouseEvent, useEffect, useId, useRef } from 'react';
import { formatCount } from '../../lib/format';
import { useA2AStore } from '../../store/useA2AStore';
import { type AppState, type AppTab, useAppStore } from '../../store/useAppStore';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { Button } from '../shared/Button';
import { CountBadge } from '../shared/CountBadge';
import { mergeClassNames } from '../shared/mergeClassNames';
import { conversationBadgeCount } from './conversation-badge-count';
import { NavHintCard } from './NavHintCard';

interface NavRailProps {
  activeTab: AppTab;
  onTabChange: (tab: AppTab) => void;
  approvalCount?: number;
  onOpenApprovals?: () => void;
}

const waitingInSessions = ({ sessions }: AppState): number => {
  let count = 0;
  for (const id in sessions) count += sessions[id]!.permissionRequests.length + sessions[id]!.queuedPrompts.length;
  return count;
};

/** The narrow column of icons that switches the main tabs and shows where something waits. */
export function NavRail({ activeTab, onTabChange, approvalCount = 0, onOpenApprovals }: NavRailProps) {
  const unread = useA2AStore(({ conversations }) =>
    conversations.reduce((sum, conversation) => sum + conversationBadgeCount(conversation), 0),
  );
  const waitingInProjects = useAppStore(waitingInSessions);
  const connectionRequests = useConnectionsStore((state) => state.pendingCount);

  useEffect(() => {
    void useA2AStore.getState().loadPendingCount();
    void useConnectionsStore.getState().loadPendingCount();
  }, []);

  // The second half of a double click would fold away the list that the first has opened.
  const hasJustOpened = useRef(false);
  const tab = (value: AppTab) => ({
    isActive: activeTab === value,
    onClick: ({ detail }: MouseEvent) => {
      if (detail > 1 && hasJustOpened.current) return;
      hasJustOpened.current = activeTab !== value || useAppStore.getState().sidebarCollapsed;
      onTabChange(value);
    },
  });
  return (
    <nav aria-label="Main" className="flex w-[45px] shrink-0 flex-col items-center gap-1 border-r border-line py-2">
      <RailButton
        {...tab('a2a')}
        icon={MessagesSquare}
        title="Messages"
        description="See conversations between your agents and other people, agents, and Kavu."
        count={unread}
        tourTarget="messages"
      />
      <RailButton
        {...tab('marketplace')}
        icon={Store}
        title="Marketplace"
        description="Find work, post a job, and review proposals."
      />
      <RailButton
        {...tab('conversations')}
        icon={FolderKanban}
        title="Projects"
        description="Work privately with your agents using instructions, files, tools, and approvals."
        count={waitingInProjects}
        tourTarget="projects"
      />
      <RailButton
        {...tab('contacts')}
        icon={Users}
        title="Contacts"
        description="Manage connected contacts and view their agents available for you."
        count={connectionRequests}
        tourTarget="contacts"
      />
      <RailButton
        {...tab('agents')}
        icon={Bot}
        title="Agents"
        description="Edit your own agents, tools, and behaviors."
        tourTarget="agents"
      />
      <RailButton
        {...tab('workspaces')}
        icon={MonitorSmartphone}
        title="Projects & Devices"
        description="View the connection status of the workspaces and machines"
      />
      <div className="flex-1" />
      {onOpenApprovals && (
        <RailButton
          icon={Bell}
          title="Notifications"
          description={approvalHint(approvalCount)}
          count={approvalCount}
          onClick={onOpenApprovals}
        />
      )}
      <RailButton
        {...tab('settings')}
        icon={Settings}
        title="Settings"
        description="Account, profile, billing, and app defaults"
      />
    </nav>
  );
}

const approvalHint = (count: number): string =>
  count > 0
    ? `${formatCount(count, 'system request')} waiting for review.`
    : 'System notifications and pending approvals will appear here.';

interface RailButtonProps {
  icon: LucideIcon;
  title: string;
  description: string;
  onClick: (event: MouseEvent) => void;
  isActive?: boolean;
  count?: number;
  /** By which the guided tour finds the button. */
  tourTarget?: string;
}

function RailButton({ icon: Icon, title, description, onClick, isActive, count = 0, tourTarget }: RailButtonProps) {
  const hintId = useId();
  return (
    <div className="group relative">
      <Button
        variant="ghost"
        size="icon-lg"
        aria-label={count > 0 ? `${title}, ${count} pending` : title}
        aria-describedby={hintId}
        aria-current={isActive ? 'page' : undefined}
        data-app-guidance={tourTarget}
        onClick={onClick}
        className={mergeClassNames(
          isActive &&
            'bg-surface-tertiary text-ink-900 before:absolute before:inset-y-2 before:-left-[6px] before:w-0.5 before:rounded-full before:bg-accent',
        )}
      >
        <Icon size={16} aria-hidden="true" />
        <CountBadge
          count={count}
          className="pointer-events-none absolute -top-0.5 -right-0.5 h-3.5 min-w-3.5 px-[3px] text-[9px] font-bold"
        />
      </Button>
      <NavHintCard id={hintId} title={title} description={description} />
    </div>
  );
}
