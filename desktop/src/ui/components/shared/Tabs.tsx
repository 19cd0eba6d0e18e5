import { type KeyboardEvent, type ReactNode, useId } from 'react';
import { Button } from './Button';
import { CountBadge } from './CountBadge';
import { currentMark } from './current-mark';
import { mergeClassNames } from './mergeClassNames';

/** Tabs in as many lines as they need. One of them is reached by Tab, the others by the arrow keys. */
export const TabStrip = ({ label, children }: { label: string; children: ReactNode }) => (
  <div role="tablist" aria-label={label} onKeyDown={moveFocus} className="flex min-w-0 flex-1 flex-wrap gap-0.5">
    {children}
  </div>
);

interface TabButtonProps {
  label: string;
  isCurrent: boolean;
  onChoose: () => void;
  /** Id of the element that shows the chosen tab. */
  panelId: string;
  /** Counts what is new in it. */
  unread?: number;
}

export const TabButton = ({ label, isCurrent, onChoose, panelId, unread = 0 }: TabButtonProps) => (
  <Button
    role="tab"
    aria-selected={isCurrent}
    aria-controls={isCurrent ? panelId : undefined}
    tabIndex={isCurrent ? 0 : -1}
    variant="panel-ghost"
    size="none"
    onClick={onChoose}
    className={mergeClassNames(
      'relative h-7 max-w-full px-2.5',
      isCurrent && `bg-panel-card-hover text-ink-900 hover:text-ink-900 ${currentMark.below}`,
    )}
  >
    <span className="truncate">{label}</span>
    <CountBadge count={unread} label="unread" className="absolute -top-2 -right-1" />
  </Button>
);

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

interface TabsProps<Id extends string> {
  label: string;
  tabs: readonly { id: Id; label: string; unread?: number }[];
  current: Id;
  onChange: (id: Id) => void;
  className?: string;
  /** What the chosen tab shows. */
  children: ReactNode;
}

/** Several pages of one thing. What is typed on a page must live above it: the page goes with its tab. */
export function Tabs<Id extends string>({ label, tabs, current, onChange, className, children }: TabsProps<Id>) {
  const panelId = useId();
  return (
    <div className={mergeClassNames('flex min-w-0 flex-col gap-4', className)}>
      <TabStrip label={label}>
        {tabs.map((tab) => (
          <TabButton
            key={tab.id}
            label={tab.label}
            unread={tab.unread}
            isCurrent={tab.id === current}
            onChoose={() => onChange(tab.id)}
            panelId={panelId}
          />
        ))}
      </TabStrip>
      <div
        key={current}
        id={panelId}
        role="tabpanel"
        aria-label={tabs.find(({ id }) => id === current)?.label}
        className="min-h-0"
      >
        {children}
      </div>
    </div>
  );
}
