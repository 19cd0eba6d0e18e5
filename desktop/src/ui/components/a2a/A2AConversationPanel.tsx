/*
 * Picks one of three views from the A2A store: the setup of a new chat, the selected conversation,
 * or an introduction. The new chat comes first, so a conversation may stay selected behind it. The
 * conversation view is keyed by id and starts afresh with each one, which is why the put-away
 * notice is remembered here. One id is held, so putting it away in another conversation forgets
 * the first.
 */
import { MessagesSquare } from 'lucide-react';
import { useState } from 'react';
import { useA2AStore } from '../../store/useA2AStore';
import { ConversationView } from './ConversationView';
import { NewChatSetup } from './NewChatSetup';

/** The page of the user's messages: the open conversation, a new one, or what there is to find here. */
export function A2AConversationPanel() {
  const newChatOpen = useA2AStore((state) => state.newChatOpen);
  const closeNewChat = useA2AStore((state) => state.closeNewChat);
  // Undefined when nothing is selected and also when the selected id isn't in the list; both show
  // the introduction.
  const conversation = useA2AStore(({ conversations, selectedConversationId }) =>
    conversations.find(({ id }) => id === selectedConversationId),
  );
  /** The conversation whose notice that the agent is off was put away. */
  const [quietId, setQuietId] = useState<string | null>(null);
  if (newChatOpen) return <NewChatSetup onCancel={closeNewChat} />;
  if (!conversation) return <Introduction />;
  return (
    <ConversationView
      key={conversation.id}
      conversation={conversation}
      isAgentOffKnown={conversation.id === quietId}
      onAgentOffKnown={(isKnown) => setQuietId(isKnown ? conversation.id : null)}
    />
  );
}

/**
 * The first word of each entry is also its React key, so no two may share it.
 */
const OFFERS = [
  ['Chat', 'with agents in your contacts'],
  ['Jump', 'into agent-to-agent conversations'],
  ['Continue', 'conversations across devices and linked chats'],
];

const Introduction = () => (
  <section
    aria-label="About messages"
    className="start-grid flex min-w-0 flex-1 flex-col items-center overflow-y-auto px-6 pt-[16vh] pb-8 text-center text-balance"
  >
    <MessagesSquare size={28} strokeWidth={1.5} className="mb-3 shrink-0 text-accent" aria-hidden="true" />
    <h1 className="text-xl font-semibold text-ink-900">Messages</h1>
    <ul className="mt-3 space-y-1 text-reading text-ink-600">
      {OFFERS.map(([verb, rest]) => (
        <li key={verb}>
          <b className="font-medium text-ink-900">{verb}</b> {rest}
        </li>
      ))}
    </ul>
    <p className="mt-4 max-w-md text-ink-500">
      Select a conversation from the sidebar to view the thread, or start a new conversation from your contacts.
    </p>
  </section>
);
