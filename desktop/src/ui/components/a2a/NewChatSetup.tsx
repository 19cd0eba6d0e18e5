/*
 * Sets up a new conversation: the user picks a recipient and, if wanted, one of their own agents
 * as assistant, then writes in A2AComposeCard. The options are computed from the profile, agents,
 * contacts and connections in their stores, which useChoices asks to load. The recipient's address
 * is the key to the rest: the draft and the chosen assistant are both kept under it. When the
 * address changes, useDraftThatFollows moves the draft along. A successful sending forgets the
 * kept recipient and leaves through onCancel.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { keepDraft, keptDraft } from '../../services/drafts';
import { draftTo, moveMessageDraft, setMessageAssistant, useMessageAssistant } from '../../store/message-drafts';
import { useA2AStore } from '../../store/useA2AStore';
import { useAgentsStore } from '../../store/useAgentsStore';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { useContactsStore } from '../../store/useContactsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { A2AComposeCard } from './A2AComposeCard';
import { AgentPickerField } from './AgentPickerField';
import { assistantOptions, recipientOptions } from './chat-choices';
import { useFreshContacts } from './useFreshContacts';

/** Who looks something up meanwhile comes back to the same person. */
const RECIPIENT = 'new-chat-recipient';

/** A new conversation: with whom, with whose help, and its first message. */
export function NewChatSetup({ onCancel }: { onCancel: () => void }) {
  const profile = useProfileStore((state) => state.profile);
  const isProfileLoading = useProfileStore((state) => state.loading);
  const agents = useAgentsStore((state) => state.agents);
  const contacts = useContactsStore((state) => state.contacts);
  const areContactsLoading = useContactsStore((state) => state.loading);
  const connections = useConnectionsStore((state) => state.connections);
  // Reads the kept choice once, on mount. It may name somebody who isn't in the lists yet, so it
  // is stored as an address and matched against the options on each render.
  const [chosenRecipient, setRecipient] = useState(() => keptDraft<string>(RECIPIENT) ?? '');
  // The recipient can't be changed while the first message is on its way, as that would move its
  // draft to another address.
  const isSending = useA2AStore(({ actionInFlight }) => actionInFlight === 'initiate_conversation');
  useChoices();

  const recipients = useMemo(
    () => recipientOptions(profile, agents, contacts, connections),
    [profile, agents, contacts, connections],
  );
  // Falls back to the first option while the chosen one is missing, but leaves chosenRecipient
  // alone. With "b" chosen and only "a" loaded, "a" is shown; once "b" arrives it takes over. With
  // no options at all this is undefined.
  const recipient = recipients.find(({ value }) => value === chosenRecipient) ?? recipients[0];
  useDraftThatFollows(recipient?.value);
  const place = draftTo.address(recipient?.value ?? '');
  const chosenAssistant = useMessageAssistant(place);
  // The list must hold at least one entry, since its first is taken without a check when the
  // chosen one is absent or disabled. An entry with an empty value stands for no assistant and is
  // passed on as null below.
  const assistants = assistantOptions(profile, agents, recipient?.value ?? '');
  // The agent that somebody had at their side may be the one that they write to now.
  const assistant = assistants.find(({ value, disabled }) => value === chosenAssistant && !disabled) ?? assistants[0]!;

  const pickers = (
    <div className="flex w-full flex-col gap-2" data-app-guidance="chat-setup">
      <h1 className="sr-only">New chat</h1>
      <AgentPickerField
        label="To"
        title="Choose recipient"
        description="Select the person and agent you want to message."
        placeholder="Select target"
        icon="target"
        emptyText="No agent targets available"
        isLoading={areContactsLoading}
        value={recipient?.value ?? ''}
        options={recipients}
        disabled={isSending}
        onChange={(address) => {
          setRecipient(address);
          // The state serves this screen, the draft the next visit: closing and opening the screen
          // again starts with the same recipient.
          keepDraft(RECIPIENT, address);
          // It was about the one before.
          useA2AStore.getState().clearError();
        }}
      />
      <AgentPickerField
        label="With"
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
  );

  if (!recipient) {
    // Agents without a profile also count as loading, even if no request is running, so that "No
    // agents to message" isn't shown too early.
    const isLoading = isProfileLoading || (!profile && agents.length > 0);
    return (
      <div className="flex min-w-0 flex-1" data-app-guidance="chat-setup">
        <EmptyState
          fill
          title={isLoading ? 'Loading agents...' : 'No agents to message'}
          text={
            isLoading
              ? 'Preparing your agent identities for the new chat.'
              : 'Add an agent contact or create one of your own agents before starting a new A2A chat.'
          }
          action={
            <Button variant="secondary" onClick={onCancel}>
              Back to messages
            </Button>
          }
        />
      </div>
    );
  }
  return (
    <A2AComposeCard
      composeTarget={recipient.value}
      targetDisplayName={recipient.label}
      sourceAgentSlug={assistant.value || null}
      assistantLabel={assistant.value ? assistant.label : null}
      headerControls={pickers}
      cancelLabel="Cancel"
      hideHeaderSummary
      onCancel={onCancel}
      onSent={() => {
        // Must be cleared before leaving. Otherwise the next new chat would open with the person
        // who has just been written to.
        keepDraft(RECIPIENT, undefined);
        onCancel();
      }}
    />
  );
}

/** Many write first and choose then. The choice also changes by itself, as the lists come. */
function useDraftThatFollows(address: string | undefined): void {
  // The address under which the text is stored now. It is a ref because it has to outlast renders
  // without causing one.
  const writtenTo = useRef(address);
  // A layout effect runs before the browser paints, so the text isn't seen to vanish from the
  // field for a moment when the address changes.
  useLayoutEffect(() => {
    // An address that goes missing leaves the ref as it is. From "a" to nothing to "b", the draft
    // still moves from "a" to "b"; from nothing to "a" at the start there is nothing to move.
    if (!address) return;
    if (writtenTo.current) moveMessageDraft(draftTo.address(writtenTo.current), draftTo.address(address));
    writtenTo.current = address;
  }, [address]);
}

function useChoices(): void {
  useFreshContacts();
  const hasProfile = useProfileStore(({ profile }) => profile !== null);
  // Runs on mount and again when hasProfile changes, so agents and connections are asked for once
  // more after the profile has arrived.
  useEffect(() => {
    // Taken from the store directly, so that loading is no dependency. If it were, the effect
    // would run again with each start and end of a request.
    const { loading, loadProfile } = useProfileStore.getState();
    if (!hasProfile && !loading) void loadProfile();
    void useAgentsStore.getState().loadAgents();
    void useConnectionsStore.getState().loadConnections();
  }, [hasProfile]);
}
