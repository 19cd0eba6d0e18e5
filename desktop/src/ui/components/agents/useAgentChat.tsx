/*
 * Opens a chat with one of the user's own agents. `open` loads the conversations and shows the one
 * found for the agent, or else opens a message to its address and keeps that address in local
 * state. While it is set, `card` holds the compose card; cancelling or sending empties it again.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { stripLeadingAt } from '../../../shared/agent-address';
import { reportHandled } from '../../../shared/report-handled';
import type { AgentRecord } from '../../../shared/types';
import { useA2AStore } from '../../store/useA2AStore';
import { useProfileStore } from '../../store/useProfileStore';
import { A2AComposeCard } from '../a2a/A2AComposeCard';
import {
  clearComposeTarget,
  findOwnAgentConversation,
  openA2AComposeTab,
  openComposeTo,
  showConversation,
} from '../a2a/compose-target';

export interface AgentChat {
  /** "@ada/scout", once the user's own name is known. */
  address: string;
  /**
   * False until the username is known, as the address lacks its owner until then.
   */
  canOpen: boolean;
  open: () => Promise<void>;
  /** Stands in place of the page while a first message is written. */
  card: ReactNode;
}

/** "Message" on the page of an own agent: its newest conversation, or the beginning of one. */
export function useAgentChat({ slug, card }: AgentRecord, withHidden = false): AgentChat {
  const username = stripLeadingAt(useProfileStore((state) => state.profile?.username) ?? '');
  const [target, setTarget] = useState<string | null>(null);
  const name = card.name || slug;
  const address = username ? `@${username}/${slug}` : `@${slug}`;
  useEffect(() => {
    // The effect depends on the username only, so a load that brings none isn't repeated with each
    // render.
    if (!username) void useProfileStore.getState().loadProfile();
  }, [username]);

  const open = async () => {
    // A failed load is reported and `open` carries on with what the store holds. The state is read
    // after the wait, so it includes what was loaded.
    await useA2AStore
      .getState()
      .ensureConversationsLoaded()
      .catch((error: unknown) => reportHandled(error));
    const { conversations } = useA2AStore.getState();
    // Without `withHidden`, an agent whose conversations are all hidden gets a new message
    // instead.
    const known = withHidden ? conversations : conversations.filter(({ visibility }) => visibility !== 'hidden');
    const found = findOwnAgentConversation(known, slug);
    if (found) {
      clearComposeTarget();
      showConversation(found.id);
    } else {
      openComposeTo(address, name);
      setTarget(address);
    }
  };

  return {
    address,
    canOpen: username !== '',
    open,
    card: target && (
      <A2AComposeCard
        composeTarget={target}
        targetDisplayName={name}
        targetAgentName={name}
        onCancel={() => {
          setTarget(null);
          clearComposeTarget();
        }}
        onSent={() => {
          setTarget(null);
          openA2AComposeTab();
        }}
      />
    ),
  };
}
