import type { KeyboardEvent } from 'react';
import type { PanelTab } from '../../../../shared/types';
import { usePanelStore } from '../../../store/usePanelStore';
import { Button } from '../../shared/Button';
import { CountBadge } from '../../shared/CountBadge';
import { currentMark } from '../../shared/current-mark';
import { mergeClassNames } from '../../shared/mergeClassNames';
import type { FixedTab } from '../fixed-tabs';

export const PANEL_BODY_ID = 'right-panel-body';

interface PanelTabStripProps {
  tabs: (PanelTab | FixedTab)[];
  shownId: string;
}

/** The tabs in as many lines as they need. One of them is reached by Tab, the others by the arrow keys. */
export function PanelTabStrip({ tabs, shownId }: PanelTabStripProps) {
  return (
    <div role="tablist" aria-label="Panel tabs" onKeyDown={moveFocus} className="flex min-w-0 flex-1 flex-wrap gap-0.5">
      {tabs.map((tab) => (
        <PanelTabButton key={tab.id} tab={tab} isActive={tab.id === shownId} />
      ))}
    </div>
  );
}

function PanelTabButton({ tab, isActive }: { tab: PanelTab | FixedTab; isActive: boolean }) {
  const unread = usePanelStore((state) => ('unread' in tab && tab.unread?.(state)) || 0);
  return (
    <Button
      role="tab"
      aria-selected={isActive}
      aria-controls={isActive ? PANEL_BODY_ID : undefined}
      tabIndex={isActive ? 0 : -1}
      title={'hint' in tab ? tab.hint : undefined}
      variant="panel-ghost"
      size="none"
      onClick={() => usePanelStore.getState().setActiveTab(tab.id)}
      className={mergeClassNames(
        'relative h-7 max-w-full px-2.5',
        isActive && `bg-panel-card-hover text-ink-900 hover:text-ink-900 ${currentMark.below}`,
      )}
    >
      <span className="truncate">{tab.label}</span>
      <CountBadge count={unread} label="unread" className="absolute -top-1 -right-1" />
    </Button>
  );
}

function moveFocus(event: KeyboardEvent<HTMLDivElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
  const current = tabs.indexOf(event.target as HTMLElement);
  const targets: Record<string, number> = {
    ArrowLeft: current - 1,
    ArrowRight: (current + 1) % tabs.length,
    Home: 0,
    End: -1,
  };
  const target = targets[event.key];
  if (target === undefined) return;
  event.preventDefault();
  tabs.at(target)?.focus();
}
