/*
 * Shows a block for each project linked to a conversation, and nothing at all for fewer than two.
 * The caller supplies the groups and a function that draws what one of them holds; the frame
 * around it, with computer, path, state and read error, is added here. Through a context each
 * block also passes down whether its group could not be read, so that what is drawn inside can
 * tell.
 */
import type { ReactNode } from 'react';
import type { LinkedWorkspaceGroup } from '../../../shared/types';
import { machineIdFromWorkspaceId } from '../../../shared/workspace-id';
import { computerLabel } from '../../lib/format';
import { PartlyReadContext } from '../shared/ExtensionSection';
import { MessageBox } from '../shared/MessageBox';
import { mergeClassNames } from '../shared/mergeClassNames';
import { PathText } from '../shared/PathText';
import { Chip } from '../sidebar/Chip';
import { useLocalMachine } from '../WorkspacePickerPopover/useLocalMachine';

/**
 * Item is whatever the groups hold. It is not looked at here, only handed back to `children`.
 */
interface LinkedProjectsProps<Item> {
  groups: readonly LinkedWorkspaceGroup<Item>[];
  /** What they hold: "skills". */
  noun: string;
  heading: string;
  children: (group: LinkedWorkspaceGroup<Item>) => ReactNode;
}

/** What each of several projects of a conversation brings along. */
export const LinkedProjects = <Item,>({ groups, noun, heading, children }: LinkedProjectsProps<Item>) =>
  groups.length > 1 && (
    <div className="mt-6 flex flex-col gap-3">
      <p className="text-sm text-pretty text-ink-500">
        The current project is active in this conversation by default. Other linked projects show {noun} that become
        active when a tool targets that project.
      </p>
      <h3 className="font-semibold text-ink-800">{heading}</h3>
      {groups.map((group) => (
        <LinkedProjectBlock key={group.workspaceId} group={group}>
          {children(group)}
        </LinkedProjectBlock>
      ))}
    </div>
  );

/**
 * Needs no Item type, because it reads only the facts about the project and gets the content
 * already drawn.
 */
function LinkedProjectBlock({ group, children }: { group: LinkedWorkspaceGroup; children: ReactNode }) {
  // `isCurrent` goes before `online`: a current project on a machine that is offline still reads
  // "active here". `unread` is the reason as text, and undefined if the group was read.
  const { workspaceId, machineName, path, online, isCurrent, unread } = group;
  const { id: localId } = useLocalMachine();
  return (
    <div className="flex flex-col gap-2 rounded-lg border border-line p-3">
      <div className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <div className="truncate font-medium text-ink-800">
            {computerLabel(machineName, machineIdFromWorkspaceId(workspaceId), localId)}
          </div>
          <div className="text-sm text-ink-500">
            <PathText path={path || workspaceId} />
          </div>
        </div>
        <Chip
          className={mergeClassNames(
            isCurrent && 'bg-accent/12 text-accent',
            !isCurrent && online && 'bg-success/12 text-success',
          )}
        >
          {isCurrent ? 'active here' : online ? 'available on device' : 'offline on device'}
        </Chip>
      </div>
      {unread && <MessageBox tone="error">{`Could not be read. ${unread}`}</MessageBox>}
      <PartlyReadContext value={unread !== undefined}>{children}</PartlyReadContext>
    </div>
  );
}
