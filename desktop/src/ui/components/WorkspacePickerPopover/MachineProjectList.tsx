/*
 * Shows one computer's projects that can still be added to the conversation, and below them a way
 * to add a folder that isn't listed. Known projects are added by workspace id, other folders by
 * path. The parent makes the request and takes this view away when it succeeds, which also drops
 * the typed text; after a failure the text is still there to correct.
 */
import { ArrowLeft, Folder, FolderOpen, Plus } from 'lucide-react';
import { useState } from 'react';
import { isSubmitEnterKey } from '../../lib/keys';
import { Button } from '../shared/Button';
import { Input } from '../shared/Input';
import { PathText } from '../shared/PathText';
import type { MachineProjects } from './machine-projects';
import { OnlineDot } from './OnlineDot';

interface MachineProjectListProps {
  machine: MachineProjects;
  /** A folder of this computer is chosen in its own dialog, one of another computer is typed. */
  isLocal: boolean;
  busy: boolean;
  onBack: () => void;
  onAdd: (workspaceId: string) => void;
  onAddPath: (path: string) => void;
  onBrowse: () => void;
}

export function MachineProjectList(props: MachineProjectListProps) {
  const { machine, isLocal, busy, onBack, onAdd, onAddPath, onBrowse } = props;
  // The typed folder. Inside the list of projects the same name means the path of the row's
  // workspace.
  const [path, setPath] = useState('');
  const addTyped = () => {
    // Enter gets here without passing the button, so its disabled conditions have to be repeated.
    if (!busy && path.trim()) onAddPath(path.trim());
  };

  // The row that opened this view is gone once it appears, so the back button takes the focus.
  return (
    <>
      <Button variant="menu-item" size="menu" className="font-medium" autoFocus onClick={onBack}>
        <ArrowLeft size={14} aria-hidden="true" />
        <span className="truncate">{machine.machineLabel}</span>
      </Button>
      {machine.workspaces.map(({ workspaceId, path, status }) => (
        <Button
          key={workspaceId}
          variant="menu-item"
          size="menu"
          className="items-start text-left"
          disabled={busy}
          onClick={() => onAdd(workspaceId)}
        >
          <Folder size={14} className="mt-[3px]" aria-hidden="true" />
          <OnlineDot isOnline={status === 'online'} />
          <span className="min-w-0 flex-1">
            <PathText path={path || workspaceId} />
          </span>
          {status !== 'online' && <span className="text-sm text-ink-500">offline</span>}
        </Button>
      ))}
      <div className="mx-2.5 my-1 h-px bg-line" />
      {isLocal ? (
        <Button variant="menu-item" size="menu" disabled={busy} onClick={onBrowse}>
          <FolderOpen size={14} aria-hidden="true" />
          Browse...
        </Button>
      ) : (
        <div className="flex items-center gap-1.5 px-1.5 py-1">
          <Input
            aria-label={`Folder on ${machine.machineLabel}`}
            placeholder="/path/to/folder"
            value={path}
            onChange={(event) => setPath(event.target.value)}
            onKeyDown={(event) => {
              // Keys typed here stay in the field and don't reach handlers further up. Escape is
              // let through, so that it can still close the popover. This has to precede the test
              // for Enter, which returns early for other keys.
              if (event.key !== 'Escape') event.stopPropagation();
              if (!isSubmitEnterKey(event)) return;
              event.preventDefault();
              addTyped();
            }}
          />
          <Button
            variant="secondary"
            size="icon-lg"
            aria-label="Add folder"
            disabled={busy || !path.trim()}
            onClick={addTyped}
          >
            <Plus size={14} aria-hidden="true" />
          </Button>
        </div>
      )}
    </>
  );
}
