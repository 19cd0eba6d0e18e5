/*
 * Draws the main tabs in two groups, pushed apart by a growing spacer, with the bell above the
 * lower group when a handler is given for it. A tab passes through a wrapper that reads its count
 * and announces a rise, then to the button that draws icon, badge and hint. The bell goes straight
 * to that button, so its count is not announced here. Switching is left to the parent.
 */
import { Bell, type LucideIcon } from 'lucide-react';
import { type MouseEvent, useEffect, useRef } from 'react';
import { announce } from '../../lib/announce';
import { formatCount } from '../../lib/format';
import { type AppTab, useAppStore } from '../../store/useAppStore';
import type { MainTab } from '../layout/main-tab';
import { MAIN_TABS } from '../layout/main-tabs';
import { Button } from '../shared/Button';
import { CountBadge } from '../shared/CountBadge';
import { currentMark } from '../shared/current-mark';
import { mergeClassNames } from '../shared/mergeClassNames';
import { NavHintCard } from './NavHintCard';

interface NavRailProps {
  activeTab: AppTab;
  onTabChange: (tab: AppTab) => void;
  approvalCount?: number;
  onOpenApprovals?: () => void;
}

/** The narrow column of icons that switches the main tabs and shows where something waits. */
export function NavRail({ activeTab, onTabChange, approvalCount = 0, onOpenApprovals }: NavRailProps) {
  // The second half of a double click would fold away the list that the first has opened.
  const hasJustOpened = useRef(false);
  const tabButton = (tab: MainTab) => (
    <TabButton
      key={tab.id}
      tab={tab}
      isActive={activeTab === tab.id}
      onClick={({ detail }) => {
        // `detail` is the browser's count of clicks in quick succession. On a closed tab the first
        // click opens the list and the second stops here; on the open, unfolded tab the first
        // folds the list and the second may unfold it again.
        if (detail > 1 && hasJustOpened.current) return;
        // Has to be worked out before `onTabChange`, which may change the folded state that is
        // read here.
        hasJustOpened.current = activeTab !== tab.id || useAppStore.getState().sidebarCollapsed;
        onTabChange(tab.id);
      }}
    />
  );
  return (
    <nav
      aria-label="Main"
      className="flex w-[45px] shrink-0 flex-col items-center gap-1 overflow-y-auto border-r border-line py-2 [scrollbar-width:none] *:shrink-0"
    >
      {MAIN_TABS.filter((tab) => !tab.isAtEnd).map(tabButton)}
      <div className="grow" />
      {onOpenApprovals && (
        <RailButton
          icon={Bell}
          title="Notifications"
          description={approvalHint(approvalCount)}
          count={approvalCount}
          onClick={onOpenApprovals}
        />
      )}
      {MAIN_TABS.filter((tab) => tab.isAtEnd).map(tabButton)}
    </nav>
  );
}

interface TabButtonProps {
  tab: MainTab;
  isActive: boolean;
  onClick: (event: MouseEvent) => void;
}

/**
 * Stands in for a tab without a count, so that `TabButton` makes the same hook call on each
 * render.
 */
const nothingWaits = () => 0;

function TabButton({ tab, ...props }: TabButtonProps) {
  const { useCount = nothingWaits, icon, title, description, tourTarget } = tab;
  const count = useCount();
  // Starts at zero, so a count that is already there when the rail appears is announced too,
  // unless its tab is open.
  const known = useRef(0);
  // The open tab says by itself what has come.
  useEffect(() => {
    // Only a rise speaks: 2 to 3 announces '3 pending', 3 to 1 stays silent, and 1 to 2 speaks
    // again.
    if (count > known.current && !props.isActive) announce(`${title}: ${count} pending.`);
    // Recorded even while the tab is open, so that leaving it does not announce what came in the
    // meantime.
    known.current = count;
  }, [count, title, props.isActive]);
  return <RailButton {...props} {...{ icon, title, description, tourTarget }} count={count} />;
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
  return (
    <NavHintCard title={title} description={description}>
      <Button
        variant="ghost"
        size="icon-lg"
        aria-label={count > 0 ? `${title}, ${count} pending` : title}
        aria-description={description}
        aria-current={isActive ? 'page' : undefined}
        data-app-guidance={tourTarget}
        onClick={onClick}
        className={mergeClassNames(
          'relative',
          isActive && `bg-surface-tertiary text-ink-900 ${currentMark.atSide} before:-left-[6px]`,
        )}
      >
        <Icon size={16} aria-hidden="true" />
        <CountBadge
          count={count}
          className="pointer-events-none absolute -top-0.5 -right-0.5 h-3.5 min-w-3.5 px-[3px] text-[9px] font-bold"
        />
      </Button>
    </NavHintCard>
  );
}
