/*
 * Draws one agent as a row of the sidebar, with its avatar, name, a line of preview and a menu to
 * duplicate or remove it. An agent with an external runtime shows that runtime's label in place of
 * its description and gets no menu. The row changes nothing itself: each action goes to a callback
 * of the list.
 */
import { Copy, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { AgentRecord } from '../../../shared/types';
import { agentRuntimeLabel, externalRuntime } from '../agents/external-runtime';
import { AgentAvatar } from '../shared/AgentAvatar';
import { MenuItem } from '../shared/Menu';
import { ListRow } from './ListRow';

interface AgentListItemProps {
  agent: AgentRecord;
  selected: boolean;
  /** An agent is being changed; no further action starts. */
  saving: boolean;
  isTabStop: boolean;
  onSelect: () => void;
  onDuplicate: () => void;
  /**
   * Merely asks for the removal; the list opens a dialog, and the deletion happens there.
   */
  onRemove: () => void;
}

export function AgentListItem(props: AgentListItemProps) {
  const { agent, selected, saving, isTabStop, onSelect, onDuplicate, onRemove } = props;
  // Held here rather than left to the menu, because the layer that catches presses beside it
  // depends on it.
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  const { slug, card } = agent;
  // An agent without a name goes by its slug, in the row and in the menu's label.
  const name = card.name || slug;
  const external = externalRuntime(agent);
  const runtime = external && agentRuntimeLabel(external.runtime);
  const menu = {
    label: `Agent actions for ${name}`,
    open: isMenuOpen,
    onOpenChange: setIsMenuOpen,
    disabled: saving,
    items: (
      <>
        <MenuItem icon={<Copy size={14} aria-hidden="true" />} onSelect={onDuplicate}>
          Duplicate
        </MenuItem>
        <MenuItem destructive icon={<Trash2 size={14} aria-hidden="true" />} onSelect={onRemove}>
          Remove
        </MenuItem>
      </>
    ),
  };
  return (
    <>
      {/* A press beside the open menu only closes it. */}
      {isMenuOpen && <div className="fixed inset-0 z-40" aria-hidden="true" />}
      <ListRow
        avatar={<AgentAvatar avatarUrl={card.avatar_url} name={card.name} slug={slug} size={30} label="" />}
        preview={runtime ?? card.description}
        isActive={selected}
        isTabStop={isTabStop}
        onSelect={onSelect}
        menu={runtime ? undefined : menu}
      >
        <span className="min-w-0 flex-1 truncate font-medium">{name}</span>
      </ListRow>
    </>
  );
}
