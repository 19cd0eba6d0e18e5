/*
 * Lists the projects that a conversation already has access to, each as a row that makes it the
 * active one, with a separate button to withdraw access. It keeps no state: the parent supplies
 * the list and the flags, and carries out what a click asks for.
 */
import { Check, X } from 'lucide-react';
import { machineIdFromWorkspaceId } from '../../../shared/workspace-id';
import { computerLabel } from '../../lib/format';
import type { ThreadWorkspace } from '../../services/chat-thread';
import { Button } from '../shared/Button';
import { PathText } from '../shared/PathText';
import { SpinnerLine } from '../shared/Spinner';
import { Tooltip } from '../shared/Tooltip';
import { OnlineDot } from './OnlineDot';

interface LinkedProjectsProps {
  projects: ThreadWorkspace[];
  /** This computer. */
  localId: string;
  loading: boolean;
  /**
   * A change is being carried out; it locks both switching and removing.
   */
  busy: boolean;
  /**
   * Locks switching only. Access to a project can still be removed during a turn.
   */
  isRunning: boolean;
  onSwitch: (workspaceId: string) => void;
  onRemove: (workspaceId: string) => void;
}

export function LinkedProjects({
  projects,
  localId,
  loading,
  busy,
  isRunning,
  onSwitch,
  onRemove,
}: LinkedProjectsProps) {
  // The spinner stands in only while there is nothing to show. A reload keeps the present rows, so
  // the list doesn't flicker.
  if (loading && projects.length === 0) return <SpinnerLine text="Loading project access..." className="px-2.5 py-2" />;
  if (projects.length === 0) {
    return <p className="px-2.5 py-1.5 text-ink-500">No projects are linked to this conversation yet.</p>;
  }
  // The current project has no remove button, so another must be made active first. `isCurrent ||
  // undefined` leaves the `aria-current` attribute out instead of writing "false". Where the name
  // or path is empty, the workspace id takes its place.
  return (
    <ul aria-label="Available In This Conversation">
      {projects.map(({ workspace_id: id, machine_name: machine, path, online, is_current: isCurrent }) => (
        <li key={id} className="group relative flex items-center">
          <Button
            variant="menu-item"
            size="menu"
            className="min-w-0 flex-1 items-start text-left"
            aria-current={isCurrent || undefined}
            disabled={busy || isRunning}
            onClick={() => onSwitch(id)}
          >
            <OnlineDot isOnline={online} />
            <span className="min-w-0 flex-1">
              <span className="flex items-center gap-2">
                <span className="min-w-0 flex-1 truncate font-medium">
                  {computerLabel(machine || id, machineIdFromWorkspaceId(id), localId)}
                </span>
                <span className="text-sm text-ink-500">{online ? 'available' : 'offline'}</span>
                {isCurrent && <Check size={13} className="text-accent" aria-hidden="true" />}
              </span>
              <span className="text-sm text-ink-500">
                <PathText path={path || id} />
              </span>
            </span>
          </Button>
          {!isCurrent && (
            <Tooltip text="Remove project access from this conversation">
              <Button
                variant="ghost-icon"
                size="icon-sm"
                aria-label={`Remove project access from this conversation: ${path || id}`}
                disabled={busy}
                onClick={() => onRemove(id)}
              >
                <X size={13} aria-hidden="true" />
              </Button>
            </Tooltip>
          )}
        </li>
      ))}
    </ul>
  );
}
