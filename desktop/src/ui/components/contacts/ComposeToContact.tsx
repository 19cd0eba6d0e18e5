/*
 * Prepares the first message to a person or agent whose address is given, and hands it to the
 * compose card. The recipient is matched against the known agents, contacts and connections, or
 * described from the address alone if none fits. The user may pick one of their own agents as
 * assistant; that choice is kept in the message drafts under the recipient's address. Contacts and
 * agents are refreshed when the composer opens, and the lists are worked out again as the stores
 * change.
 */
import { useEffect, useMemo } from 'react';
import { normalizeAddress, splitAddress, stripLeadingAt } from '../../../shared/agent-address';
import { draftTo, setMessageAssistant, useMessageAssistant } from '../../store/message-drafts';
import { useA2AStore } from '../../store/useA2AStore';
import { useAgentsStore } from '../../store/useAgentsStore';
import { type Connection, useConnectionsStore } from '../../store/useConnectionsStore';
import { useContactsStore } from '../../store/useContactsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { A2AComposeCard } from '../a2a/A2AComposeCard';
import { AgentPickerField } from '../a2a/AgentPickerField';
import { type AgentPickerOption, assistantOptions, recipientOptions } from '../a2a/chat-choices';
import { clearComposeTarget, openA2AComposeTab } from '../a2a/compose-target';
import { humanizeSlug } from '../a2a/names';
import { useFreshContacts } from '../a2a/useFreshContacts';
import { isSameUser } from './person';

/** The first message to somebody whose profile was open. */
export function ComposeToContact({ composeTarget }: { composeTarget: string }) {
  const displayName = useA2AStore((state) => state.composeTargetDisplayName);
  const agents = useAgentsStore((state) => state.agents);
  const profile = useProfileStore((state) => state.profile);
  const contacts = useContactsStore((state) => state.contacts);
  const connections = useConnectionsStore((state) => state.connections);
  // The assistant is read and stored under this place, which is derived from the address, so the
  // choice belongs to this recipient and not to the composer as a whole.
  const place = draftTo.address(composeTarget);
  const chosen = useMessageAssistant(place);
  useFreshContacts();
  // `void` keeps the promise from being returned, as React would take a returned value for a
  // clean-up function.
  useEffect(() => void useAgentsStore.getState().loadAgents(), []);

  const assistants = useMemo(() => assistantOptions(profile, agents, composeTarget), [profile, agents, composeTarget]);
  // A stored choice may since have been removed or disabled, and then the first option is used.
  // That relies on `assistantOptions` giving at least one entry.
  const assistant = assistants.find(({ value, disabled }) => value === chosen && !disabled) ?? assistants[0]!;
  const recipient = useMemo(() => {
    const known = recipientOptions(profile, agents, contacts, connections);
    // Both sides are normalized, so two spellings of one address still match.
    const isMeant = ({ value }: AgentPickerOption) => normalizeAddress(value) === normalizeAddress(composeTarget);
    // The fallback ensures that there is a recipient to show even while the stores are still
    // empty.
    return known.find(isMeant) ?? unlistedRecipient(composeTarget, displayName, connections);
  }, [profile, agents, contacts, connections, composeTarget, displayName]);
  // The recipient is fixed: its picker holds a single option and ignores changes. An assistant
  // with an empty value means that none is chosen, and the card is given null for it.
  return (
    <A2AComposeCard
      composeTarget={composeTarget}
      targetDisplayName={displayName}
      targetAgentName={recipient.agentLabel}
      sourceAgentSlug={assistant.value || null}
      assistantLabel={assistant.value ? assistant.label : null}
      onCancel={clearComposeTarget}
      onSent={openA2AComposeTab}
      headerControls={
        <div className="flex w-full flex-col gap-2">
          <AgentPickerField
            label="To"
            title="Choose recipient"
            description="Select the person and agent you want to message."
            placeholder="Select target"
            icon="target"
            emptyText="No agent targets available"
            value={recipient.value}
            options={[recipient]}
            onChange={() => {}}
          />
          <AgentPickerField
            label="Assisted by"
            title="Choose your assistant"
            description="Optional. Select one of your own agents to assist with the conversation."
            placeholder="No agent"
            icon="assistant"
            emptyText="No local agents available"
            value={assistant.value}
            options={assistants}
            onChange={(slug) => setMessageAssistant(place, slug)}
          />
        </div>
      }
    />
  );
}

/** A person, or an agent that nobody has shared. */
function unlistedRecipient(address: string, name: string | null, connections: Connection[]): AgentPickerOption {
  // The slug tells the two cases apart: with one the address means an agent, without one a person.
  const { username, slug } = splitAddress(address);
  const owner = stripLeadingAt(name || username) || address;
  // Falls back to the raw slug if nothing readable comes out of it. For a person the value stays
  // empty, and no agent label is set below.
  const agent = slug && (humanizeSlug(slug) || slug);
  // A picture is looked up for a person only, since a connection's picture shows the owner and not
  // the agent.
  const person = slug ? undefined : connections.find((one) => isSameUser(one.username, username));
  return {
    value: address,
    label: agent ? `${owner} · ${agent}` : owner,
    detail: address,
    ...(agent ? { agentLabel: agent } : {}),
    avatarUrl: person?.avatar_url,
  };
}
