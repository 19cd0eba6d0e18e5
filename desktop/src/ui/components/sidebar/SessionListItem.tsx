/*
 * Turns a session into a list row with an avatar, a title line with chips, a preview and a menu of
 * one action. It keeps no state: the parent decides which row is active and whose menu is open.
 * The main thread is set apart by a chip, a tour target and a menu item that speaks of clearing
 * instead of deleting, though both call the same `onDelete`.
 */
import { Eraser, Trash2 } from 'lucide-react';
import { isSessionActive } from '../../../shared/types';
import { formatCompactAge, shortPathLabel } from '../../lib/format';
import type { SessionState } from '../../store/useAppStore';
import { AgentAvatar } from '../shared/AgentAvatar';
import { MenuItem } from '../shared/Menu';
import { mergeClassNames } from '../shared/mergeClassNames';
import { Chip } from './Chip';
import { ListRow } from './ListRow';
import { pendingPermissionCount } from './session-list';

interface SessionListItemProps {
  session: SessionState;
  agentLabel: string;
  agentAvatarUrl?: string;
  isActive: boolean;
  isTabStop: boolean;
  onSelect: () => void;
  /** Empties the main thread, deletes any other; at once. */
  onDelete: () => void;
  isActionMenuOpen: boolean;
  /**
   * Also serves to open the menu, so it has to open a closed one.
   */
  onToggleActionMenu: () => void;
  onCloseActionMenu: () => void;
}

/** In a narrow sidebar the title and what goes on come first. */
const whereRoom = '@max-[8rem]:hidden';

export function SessionListItem(props: SessionListItemProps) {
  const { session, agentLabel, agentAvatarUrl, isActive, onSelect, isActionMenuOpen } = props;
  // Counts the permissions that wait for an answer; at zero the chip is left out.
  const waiting = pendingPermissionCount(session);
  return (
    <ListRow
      avatar={<AgentAvatar avatarUrl={agentAvatarUrl} name={agentLabel} size={30} className="rounded-[9px]" />}
      preview={previewOf(session)}
      isActive={isActive}
      isTabStop={props.isTabStop}
      onSelect={onSelect}
      tourTarget={session.isDefaultThread ? 'project-main-session' : undefined}
      menu={{
        label: `More actions for ${session.title || 'session'}`,
        open: isActionMenuOpen,
        // The menu reports the state it wants, while the parent offers a toggle and a close.
        // Closing has its own callback, so that a repeated close cannot open the menu again.
        onOpenChange: (open) => (open ? props.onToggleActionMenu() : props.onCloseActionMenu()),
        items: <RemoveItem session={session} onDelete={props.onDelete} />,
      }}
    >
      {session.isDefaultThread && (
        <Chip title="Main thread" className={whereRoom}>
          Main
        </Chip>
      )}
      <span className="min-w-0 flex-1 truncate font-medium">{session.title || 'Untitled'}</span>
      {session.unavailable && <Chip className={whereRoom}>Unavailable</Chip>}
      {waiting > 0 && (
        <Chip title="Waiting for your decision" className="bg-warning/15 text-ink-800">
          {waiting}
          <span className="sr-only"> waiting for your decision</span>
        </Chip>
      )}
      <SessionStatusText session={session} />
    </ListRow>
  );
}

function SessionStatusText({ session: { status, updatedAt } }: { session: SessionState }) {
  // Decides the colour only. The text tests the status for itself, so an active status other than
  // 'running' or 'syncing' would show the age in the accent colour.
  const isAtWork = isSessionActive(status);
  // The age is worked out at render, and nothing here redraws it as time passes.
  const text = status === 'running' ? 'Running' : status === 'syncing' ? 'Syncing' : formatCompactAge(updatedAt);
  return (
    <span className={mergeClassNames('shrink-0 text-xs tabular-nums', isAtWork ? 'text-accent' : 'text-ink-500')}>
      {text}
    </span>
  );
}

/** More than the widest sidebar shows: a pasted document is no preview. */
const MAX_PREVIEW = 200;

function previewOf({ unavailable, unavailableMessage, lastPrompt, cwd, isDefaultThread }: SessionState): string {
  // Comes first, so an unavailable session shows its message even when it has a last prompt. After
  // that the first text that is not empty wins: prompt, folder, fixed words. Trimming before the
  // cut keeps leading blanks from using up the limit: 50 blanks and 500 letters give the first 200
  // letters, and a prompt of blanks alone falls through to the folder.
  if (unavailable) return unavailableMessage || 'Conversation unavailable.';
  return (
    lastPrompt?.trim().slice(0, MAX_PREVIEW) ||
    shortPathLabel(cwd) ||
    (isDefaultThread ? 'Main thread' : 'No message preview yet.')
  );
}

function RemoveItem({ session, onDelete }: { session: SessionState; onDelete: () => void }) {
  const { isDefaultThread, title } = session;
  const word = isDefaultThread ? 'Clear' : 'Delete';
  // Screen readers get this longer name in place of the short visible word, so that they hear
  // which session the action is about.
  const name = isDefaultThread ? `Clear history for ${title || 'main thread'}` : `Delete ${title || 'session'}`;
  const Icon = isDefaultThread ? Eraser : Trash2;
  return (
    <MenuItem destructive icon={<Icon size={14} aria-hidden="true" />} onSelect={onDelete}>
      <span title={isDefaultThread ? 'Clear history' : 'Delete thread'}>
        <span aria-hidden="true">{word}</span>
        <span className="sr-only">{name}</span>
      </span>
    </MenuItem>
  );
}
