/*
 * Lets the user decide which projects the open conversation can reach: switch between linked ones,
 * remove them, or add more from any known computer. Linked projects come from
 * `useThreadWorkspaces`, known ones from the app store, and grouping the second against the first
 * leaves what can be added. The lower half of the sheet shows either the computers or the projects
 * of one, depending on `openMachineId`. Requests go through `change`, which takes the message for
 * a failure; a successful addition leads back to the computers.
 */
import { ChevronRight, FolderPlus, Monitor } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { formatCount, formatMachineLabel } from '../../lib/format';
import { requestWorkspaceList } from '../../lib/workspace-list';
import {
  addThreadWorkspacePath,
  attachThreadWorkspace,
  removeThreadWorkspace,
  selectThreadWorkspace,
  type ThreadWorkspaceList,
} from '../../services/chat-thread';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAppStore } from '../../store/useAppStore';
import { GlobalErrorLine } from '../conversation/ConversationPanel/GlobalErrorLine';
import { Button } from '../shared/Button';
import { HoverTooltip } from '../shared/HoverTooltip';
import { mergeClassNames } from '../shared/mergeClassNames';
import { Popover } from '../shared/Popover';
import { Spinner } from '../shared/Spinner';
import { LinkedProjects } from './LinkedProjects';
import { MachineProjectList } from './MachineProjectList';
import { groupProjects, type MachineProjects } from './machine-projects';
import { useLocalMachine } from './useLocalMachine';
import { useThreadWorkspaces } from './useThreadWorkspaces';

interface WorkspacePickerPopoverProps {
  /** The open session; also the id of its thread. */
  activeSessionId: string;
  /**
   * Passed on to the linked projects, where it locks switching.
   */
  isRunning: boolean;
  className?: string;
  buttonClassName?: string;
}

const ADD_FAILED = 'Failed to add project access';

/** Which project folders the open session may use. */
export function WorkspacePickerPopover(props: WorkspacePickerPopoverProps) {
  const { activeSessionId: sessionId, isRunning, className, buttonClassName } = props;
  const known = useAppStore((state) => state.workspaces);
  const local = useLocalMachine();
  const { linked, loading, busy, load, change } = useThreadWorkspaces(sessionId);
  const [isOpen, setOpen] = useState(false);
  // Holds the id, not the group, so that the view follows the list when it is grouped anew.
  const [openMachineId, setOpenMachineId] = useState<string | null>(null);
  const sheet = useRef<HTMLDivElement>(null);

  // Nothing is grouped while the popover is closed. After an addition `linked` changes, and the
  // project moves from the lower list to the upper one.
  const machines = useMemo(
    () => (isOpen ? groupProjects(known, new Set(linked.map((workspace) => workspace.workspace_id)), local.id) : []),
    [isOpen, known, linked, local.id],
  );
  // Null means that the list of computers is shown. If the open computer is no longer in the
  // groups, an empty one takes its place, so the view doesn't jump away while a path is being
  // typed.
  const openMachine =
    openMachineId === null ? null : (machineOf(machines, openMachineId) ?? emptyMachine(openMachineId));

  // biome-ignore lint/correctness/useExhaustiveDependencies: another session's sheet starts from the beginning.
  useEffect(() => setOpenMachineId(null), [sessionId]);

  // The chosen computer is cleared on opening as well as on closing, so the sheet starts with the
  // list of computers. Both sources are asked for anew each time it opens, as either may have
  // changed meanwhile.
  const show = (isShown: boolean) => {
    setOpen(isShown);
    setOpenMachineId(null);
    if (!isShown) return;
    void load();
    requestWorkspaceList();
  };

  // Takes a function instead of a promise, so that `change` decides when the request starts. If it
  // reports no success, the view stays as it is and the user can try again. Otherwise the sheet
  // scrolls up to the linked projects, where the new one belongs.
  const add = async (request: () => Promise<ThreadWorkspaceList>) => {
    if (!(await change(request, ADD_FAILED))) return;
    setOpenMachineId(null);
    sheet.current?.scrollTo({ top: 0 });
  };

  const addPath = (path: string) => {
    if (!openMachine) return;
    const { machineId, machineName } = openMachine;
    // This computer goes by its own name if it has one, another by the name from its group, and
    // the id is the last resort. With id `m3` and name `Laptop`, `Laptop` is sent for this
    // computer.
    const name = (machineId === local.id && local.name) || machineName || machineId;
    void add(() => addThreadWorkspacePath(sessionId, path, machineId, name, sessionId));
  };

  // Offered only where the open computer is this one, as the dialog shows local folders. `addPath`
  // belongs to the same render as the click, so the folder goes to the computer that was open
  // then. Without a path nothing is requested. The `catch` is for the dialog: `addPath` doesn't
  // wait for its request.
  const browse = async () => {
    try {
      const path = await desktopBridge()?.selectDirectory?.();
      if (path?.trim()) addPath(path.trim());
    } catch (error) {
      reportHandled(error);
      useAppStore.getState().setGlobalError(errorText(error, ADD_FAILED));
    }
  };

  // `isLocal` also demands that the own id isn't empty: until it is known, no computer may pass
  // for this one, and a folder is typed instead of browsed for.
  return (
    <Popover
      label="Project access"
      side="top"
      open={isOpen}
      onOpenChange={show}
      className={mergeClassNames('w-[360px] p-0', className)}
      trigger={<PickerButton busy={busy} className={buttonClassName} />}
    >
      <div
        ref={sheet}
        className="max-h-[min(420px,var(--radix-popover-content-available-height))] overflow-y-auto p-1.5 text-base"
      >
        {/* The sheet lies over the line above the composer. */}
        <GlobalErrorLine className="sticky top-0 z-10" />
        <h2 className="px-2.5 pt-1.5 pb-1 text-xs font-medium text-ink-500">Available In This Conversation</h2>
        <LinkedProjects
          projects={linked}
          localId={local.id}
          loading={loading}
          busy={busy}
          isRunning={isRunning}
          onSwitch={(id) =>
            void change(() => selectThreadWorkspace(sessionId, id, sessionId), 'Failed to switch active project')
          }
          onRemove={(id) =>
            void change(() => removeThreadWorkspace(sessionId, id, sessionId), 'Failed to remove project access')
          }
        />
        <h2 className="mt-2 border-t border-line px-2.5 pt-3 pb-1 text-xs font-medium text-ink-500">
          Add Project Access
        </h2>
        {openMachine ? (
          <MachineProjectList
            machine={openMachine}
            isLocal={local.id !== '' && openMachine.machineId === local.id}
            busy={busy}
            onBack={() => setOpenMachineId(null)}
            onAdd={(id) => void add(() => attachThreadWorkspace(sessionId, id, sessionId))}
            onAddPath={addPath}
            onBrowse={() => void browse()}
          />
        ) : (
          <MachineList machines={machines} onOpen={setOpenMachineId} />
        )}
      </div>
    </Popover>
  );
}

const machineOf = (machines: MachineProjects[], id: string) => machines.find(({ machineId }) => machineId === id);

/** A computer that has left the list while it was open. */
const emptyMachine = (machineId: string): MachineProjects => ({
  machineId,
  machineName: machineId,
  machineLabel: formatMachineLabel(machineId),
  workspaces: [],
});

/**
 * `rest` isn't in the declared props: it takes up what the popover adds to its trigger element. It
 * must reach the button, or the trigger would lose it. It is spread first, so the props set here
 * win.
 */
function PickerButton({ busy, className, ...rest }: { busy: boolean; className?: string }) {
  return (
    <HoverTooltip label="Add workspace" align="left">
      <Button
        {...rest}
        variant="ghost-tint"
        size="icon"
        className={className}
        aria-label="Manage project access for this conversation"
        disabled={busy}
      >
        {busy ? <Spinner size={13} /> : <FolderPlus size={15} aria-hidden="true" />}
      </Button>
    </HoverTooltip>
  );
}

/**
 * A computer whose projects are all linked can still be listed with a count of 0. Opening it is
 * useful even then, because a folder can be added there by path.
 */
function MachineList({ machines, onOpen }: { machines: MachineProjects[]; onOpen: (id: string) => void }) {
  if (machines.length === 0) {
    return <p className="px-2.5 py-1.5 text-ink-500">No additional known projects are available.</p>;
  }
  return machines.map(({ machineId, machineLabel, workspaces: { length } }) => (
    <Button key={machineId} variant="menu-item" size="menu" onClick={() => onOpen(machineId)}>
      <Monitor size={14} aria-hidden="true" />
      <span className="min-w-0 flex-1 truncate text-left">{machineLabel}</span>
      <span className="text-sm text-ink-500">{formatCount(length, 'project')}</span>
      <ChevronRight size={13} aria-hidden="true" />
    </Button>
  ));
}
