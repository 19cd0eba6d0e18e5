/*
 * Shows workspaces grouped by machine, with a status dot for each machine and a row for each
 * workspace. The list, the error and the selection belong to the parent, and the panel calls back
 * to select, close or retry. An error does not hide groups that are already known: they stay below
 * a notice, and the error fills the panel only when there are none. Dots and row texts draw on one
 * table of statuses, so the two agree.
 */
import { X } from 'lucide-react';
import { useMemo } from 'react';
import type { WorkspaceListEntry } from '../../../shared/types';
import { formatTimeAgo } from '../../lib/format';
import { Button } from '../shared/Button';
import { ConfirmButton } from '../shared/ConfirmButton';
import { EmptyState } from '../shared/EmptyState';
import { mergeClassNames } from '../shared/mergeClassNames';
import { PathText } from '../shared/PathText';
import { useLocalMachine } from '../WorkspacePickerPopover/useLocalMachine';
import { groupByMachine, type MachineGroup, machineStatusRollup, withoutHome } from './machine-groups';

interface ProjectsDevicesPanelProps {
  workspaces: WorkspaceListEntry[];
  /** Why the list could not be refreshed. */
  error: string | null;
  /**
   * Without it, no Retry button is drawn in either error display.
   */
  onRetry?: () => void;
  /**
   * Called once the close button of a row has been confirmed, with that row's id.
   */
  onKill: (workspaceId: string) => void;
  selectedWorkspaceId: string | null;
  onSelect: (workspaceId: string) => void;
}

/** The machines that agents may work on, and the folders that are open to them there. */
export function ProjectsDevicesPanel(props: ProjectsDevicesPanelProps) {
  const { workspaces, error, onRetry, onKill, selectedWorkspaceId, onSelect } = props;
  const { id: localId } = useLocalMachine();
  // Grouped anew only when the list or the local machine's id changes, so a new selection reuses
  // the groups as long as the parent passes the same array.
  const groups = useMemo(() => groupByMachine(workspaces, localId), [workspaces, localId]);

  // Only the presence of `error` matters here; its text is not shown.
  return (
    <section aria-label="Projects & Devices" className="min-h-0 flex-1 overflow-y-auto pb-4">
      {groups.length > 0 && (
        <header className="px-4 pt-3 pb-2">
          <h2 className="font-semibold text-ink-800">Projects & Devices</h2>
          <p className="text-sm text-ink-500">Projects are shared across conversations on each device.</p>
        </header>
      )}
      {error && groups.length > 0 && (
        <div role="status" className="mx-2 mb-2 flex flex-col items-start gap-2 rounded-lg bg-warning/10 p-2.5 text-sm">
          Project status refresh failed. Showing last known device state.
          <RetryButton onRetry={onRetry} />
        </div>
      )}
      {groups.length === 0 &&
        (error ? (
          <EmptyState
            title="Unable to load project access right now."
            action={onRetry && <RetryButton onRetry={onRetry} />}
          />
        ) : (
          <EmptyState
            title="No connected devices yet."
            text="Connected devices and workspaces will appear here automatically."
          />
        ))}
      {groups.map((group) => (
        <Machine key={group.machineId} group={group}>
          {group.items.map((item) => (
            <WorkspaceRow
              key={item.workspaceId}
              workspace={item}
              isSelected={item.workspaceId === selectedWorkspaceId}
              onSelect={() => onSelect(item.workspaceId)}
              onClose={() => onKill(item.workspaceId)}
            />
          ))}
        </Machine>
      ))}
    </section>
  );
}

/**
 * Draws nothing without a handler. The empty state still tests the handler itself, because an
 * element counts as an action even when it draws nothing.
 */
const RetryButton = ({ onRetry }: { onRetry?: () => void }) =>
  onRetry && (
    <Button variant="secondary" size="sm" onClick={onRetry}>
      Retry
    </Button>
  );

/**
 * `children` has to be the mapped array alone, since its length tells whether the device has
 * projects. A second child beside it would nest the array, and the length would no longer be zero
 * for an empty device.
 */
const Machine = ({ group, children }: { group: MachineGroup; children: React.ReactNode[] }) => (
  <section aria-label={group.machineLabel} className="px-1.5 pt-2">
    <h3 className="flex items-center gap-2 px-2.5 py-1 text-sm font-medium text-ink-700">
      <StatusDot status={machineStatusRollup(group)} isNamed />
      <span className="min-w-0 truncate">{group.machineLabel}</span>
    </h3>
    {children.length ? (
      <ul>{children}</ul>
    ) : (
      <p className="px-2.5 py-1 text-sm text-ink-500">No projects on this device yet.</p>
    )}
  </section>
);

/**
 * The four dots differ in outline as well as colour: filled, thick ring, thin ring and dashed
 * ring. `unknown` doubles as the fallback for the lookup below.
 */
const statusLooks = {
  online: { text: 'Available', dot: 'bg-success animate-pulse' },
  reconnecting: { text: 'Reconnecting access', dot: 'border-2 border-warning animate-pulse' },
  offline: { text: 'Offline', dot: 'border border-ink-400' },
  unknown: { text: 'Checking status', dot: 'border border-dashed border-ink-400' },
};

/**
 * A missing status, or one without an entry here, gets the `unknown` look: 'busy' would read
 * 'Checking status'.
 */
const lookOf = (status: string | undefined) =>
  statusLooks[(status ?? '') as keyof typeof statusLooks] ?? statusLooks.unknown;

/** Its shape tells the status as well as its colour; `isNamed` where no text beside it does. */
export function StatusDot({ status, isNamed }: { status: string | undefined; isNamed?: boolean }) {
  const { text, dot } = lookOf(status);
  return (
    <span title={isNamed ? text : undefined} className="flex size-2 shrink-0">
      <span className={mergeClassNames('size-2 rounded-full', dot)} />
      {isNamed && <span className="sr-only">{text}: </span>}
    </span>
  );
}

interface WorkspaceRowProps {
  workspace: WorkspaceListEntry;
  isSelected: boolean;
  onSelect: () => void;
  onClose: () => void;
}

function WorkspaceRow({ workspace, isSelected, onSelect, onClose }: WorkspaceRowProps) {
  const { workspaceId, path, status, pid } = workspace;
  // The id stands in where there is no path. The same label serves the tooltip, the visible text
  // and the names of the close button, so they all speak of one folder.
  const label = path ? withoutHome(path) : workspaceId;
  // Only dims the first line; an offline workspace can still be selected.
  const isOffline = status === 'offline';
  // Only what runs on this computer can be ended from here.
  const canClose = pid !== undefined;
  // While the close button is armed, its `data-armed` mark restyles the whole row: the status line
  // gives way to the sentence on what closing means, and the padding grows for the wider button.
  // The `!` lets that padding win over the hover one. `onSelect` is passed as a capture handler,
  // which React runs ahead of bubbling click handlers, so the row is selected before closing is
  // dealt with.
  return (
    <li className="group relative py-px">
      <button
        type="button"
        title={label}
        aria-current={isSelected ? 'true' : undefined}
        onClick={onSelect}
        className={mergeClassNames(
          'flex w-full flex-col rounded-lg border border-transparent px-2.5 py-1.5 text-left -outline-offset-2 hover:bg-panel-card-hover',
          isSelected && 'border-accent bg-panel-card hover:bg-panel-card',
        )}
      >
        <span
          className={mergeClassNames(
            'flex w-full items-center gap-2',
            isOffline && 'opacity-75',
            canClose && 'group-focus-within:pr-5 group-hover:pr-5',
            'group-has-data-armed:pr-15!',
          )}
        >
          <StatusDot status={status} />
          <span className="min-w-0 text-ink-800">
            <PathText path={label} />
          </span>
        </span>
        <span className="w-full truncate pl-4 text-sm text-ink-500 group-has-data-armed:hidden">
          {lookOf(status).text} • {timeText(workspace)}
        </span>
        <span className="hidden pl-4 text-sm text-ink-500 group-has-data-armed:block">
          Access returns when an agent needs the folder again.
        </span>
      </button>
      {canClose && (
        <ConfirmButton
          size="none"
          title="Close project access"
          aria-label={`Close access to ${label}`}
          armed={{
            title: 'Click again to close project access',
            'aria-label': `Confirm closing access to ${label}`,
          }}
          onClickCapture={onSelect}
          onConfirm={onClose}
          className="absolute top-1 right-1 h-6 min-w-6 rounded-sm bg-panel-card text-sm opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 hover:bg-panel-card data-armed:px-1.5 data-armed:opacity-100"
        >
          <X size={13} aria-hidden="true" />
        </ConfirmButton>
      )}
    </li>
  );
}

/**
 * An offline workspace shows how long ago it was last active. Any other, or an offline one without
 * `lastActive`, shows the clock time at which it was spawned, in the user's own locale.
 */
const timeText = ({ status, lastActive, spawnedAt }: WorkspaceListEntry): string =>
  status === 'offline' && lastActive
    ? formatTimeAgo(lastActive)
    : new Date(spawnedAt).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
