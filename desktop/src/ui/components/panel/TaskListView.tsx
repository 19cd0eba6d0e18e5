/*
 * Shows an agent's task list with a count, a percentage and a progress bar above it. TaskListView
 * works the figures out from the items of the tab; each TaskItemRow indents its item by depth and
 * leaves the mark for its status to TaskStatusIcon. Nothing is stored here: new items in the tab
 * give new figures.
 */
import { Check, ListTodo } from 'lucide-react';
import type { PanelTab, PanelTaskItem } from '../../../shared/types';
import { EmptyState } from '../shared/EmptyState';
import { mergeClassNames } from '../shared/mergeClassNames';

const INDENT_PX = 20;
/**
 * Equal to the row's pl-4 class at a root font of 16px, so that nested rows step in from the same
 * edge as those at depth 0.
 */
const PADDING_PX = 16;

/** How far an agent has come with what it set out to do. */
export function TaskListView({ tab: { items = [] } }: { tab: PanelTab }) {
  const done = items.filter(({ status }) => status === 'completed').length;
  // Two of three items give 67. An empty list gives NaN, which never reaches the screen because
  // the next line returns first.
  const percent = Math.round((done / items.length) * 100);
  if (!items.length) return <EmptyState fill Icon={ListTodo} title="No tasks yet" />;
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      <header className="px-4 pt-4 pb-3">
        <div className="flex justify-between text-ink-500 tabular-nums">
          <span>
            {done}/{items.length} completed
          </span>
          <span>{percent}%</span>
        </div>
        <div aria-hidden="true" className="mt-2 h-1 overflow-hidden rounded-full bg-ink-900/8">
          <div className="h-full rounded-full bg-success transition-[width]" style={{ width: `${percent}%` }} />
        </div>
      </header>
      <ul className="pb-4">
        {items.map((item, index) => (
          // An agent may give several items the same id.
          <TaskItemRow key={index} item={item} />
        ))}
      </ul>
    </div>
  );
}

/**
 * Depth 1 is indented by 16 + 20 = 36px and depth 2 by 56px. The cap of 50% leaves room for the
 * text however deep the nesting. The activeForm line appears only while the item is in progress.
 */
function TaskItemRow({ item: { subject, status, activeForm, depth = 0 } }: { item: PanelTaskItem }) {
  const isDone = status === 'completed';
  return (
    <li
      className="flex gap-2 py-1 pr-4 pl-4"
      style={depth > 0 ? { paddingLeft: `min(${PADDING_PX + depth * INDENT_PX}px, 50%)` } : undefined}
    >
      <TaskStatusIcon status={status} />
      <div className="min-w-0 flex-1 break-words">
        <div className={mergeClassNames('text-ink-800', isDone && 'text-ink-500 line-through')}>{subject}</div>
        {status === 'in_progress' && activeForm && <div className="text-sm text-ink-500">{activeForm}...</div>}
      </div>
    </li>
  );
}

/**
 * The box is drawn for any status, also one without a mark, so that the texts of all rows at the
 * same depth line up.
 */
function TaskStatusIcon({ status }: { status: string }) {
  return (
    <span className="mt-px flex size-[18px] shrink-0 items-center justify-center">
      {status === 'completed' && <Check size={14} className="text-success" aria-label="Completed" />}
      {status === 'in_progress' && (
        <span role="img" aria-label="In progress" className="size-2 animate-pulse rounded-full bg-accent" />
      )}
    </span>
  );
}
