/*
 * Starts a conversation with an address and keeps the draft under that address until the message
 * is sent. Text and attachments belong to the same draft place; send hands both to the A2A store,
 * then clears them and passes on what was typed meanwhile. If the store reports
 * connection_required, ConnectionOffer compares the recipient with the connection lists and can
 * send a request. It reports back through onNotice, and the card shows that text only for the
 * recipient it was about.
 */
import { ArrowLeft, MessageCircle } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { agentAddressOwner } from '../../../shared/agent-address';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import {
  draftTo,
  messageDraft,
  setMessageAssistant,
  setMessageDraft,
  useMessageDraft,
} from '../../store/message-drafts';
import { useA2AStore } from '../../store/useA2AStore';
import { useAppStore } from '../../store/useAppStore';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { isSameUser } from '../contacts/person';
import { Button } from '../shared/Button';
import { composeHeader } from './compose-header';
import { MessageComposer } from './MessageComposer';
import { useA2AAttachments } from './useA2AAttachments';

export interface A2AComposeCardProps {
  /** The address that the message goes to: "@ada" or "@ada/scout". */
  composeTarget: string;
  targetDisplayName?: string | null;
  /** What the agent is called; else its address has to say it. */
  targetAgentName?: string;
  /** The user's own agent that helps in the conversation. */
  sourceAgentSlug?: string | null;
  assistantLabel?: string | null;
  /** Between the heading and the field. */
  headerControls?: ReactNode;
  /**
   * Replaces the whole "Back to ..." text, not only the name in it.
   */
  cancelLabel?: string;
  /**
   * Takes away the title, the address and the assistant's line; the icon stays.
   */
  hideHeaderSummary?: boolean;
  onCancel: () => void;
  onSent?: () => void;
}

/** Where a conversation begins. What is written here waits for its address until it could be sent. */
export function A2AComposeCard(props: A2AComposeCardProps) {
  const { composeTarget, targetDisplayName, sourceAgentSlug, assistantLabel, hideHeaderSummary } = props;
  const place = draftTo.address(composeTarget);
  const [text, setText] = useMessageDraft(place);
  const files = useA2AAttachments(place);
  const [isSending, setSending] = useState(false);
  /** What became of a request to connect, and to whom: another recipient may have been chosen since. */
  const [told, setTold] = useState({ target: '', text: '' });
  const notice = told.target === composeTarget ? told.text : '';
  const setNotice = (text: string) => setTold({ target: composeTarget, text });
  const error = useA2AStore((state) => state.error);
  const username = agentAddressOwner(composeTarget);
  // The username check is what lets the offer below be given username! without a check of its own.
  const isConnectionNeeded = useA2AStore(({ errorCode }) => errorCode === 'connection_required') && Boolean(username);
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => field.current?.focus(), []);

  const content = text.trim();
  // Spaces alone don't count as a message, and attachments alone can't be sent: there must be
  // text.
  const canSend = content !== '' && composeTarget !== '' && files.isReady && !isSending;
  const { owner, agent, isSelfNamed, address } = composeHeader(composeTarget, targetDisplayName, props.targetAgentName);

  // Works with the text, content and place of the render that was clicked, while the draft and the
  // stores are read anew after the wait.
  const send = async () => {
    setNotice('');
    setSending(true);
    const { initiateConversation } = useA2AStore.getState();
    // Remembered before the wait, to tell afterwards whether the user has gone to another tab.
    const { activeTab } = useAppStore.getState();
    const options = { sourceAgentSlug: sourceAgentSlug ?? undefined };
    const id = await initiateConversation(composeTarget, content, files.uploadIds, options);
    setSending(false);
    // On null the draft, the files and the assistant stay for another try. An empty id goes on as
    // a success without a conversation to name.
    if (id === null) return;
    // The draft may grow while sending. If "Hi" was sent and the draft is now "Hi Ada", then "Ada"
    // is left over and becomes the draft of the new conversation.
    const writtenSince = messageDraft(place).replace(text, '').trim();
    setText('');
    if (id && writtenSince) setMessageDraft(draftTo.conversation(id), writtenSince);
    files.clearAttachments();
    setMessageAssistant(place, undefined);
    // onSent needs two signs that the user stayed: the new conversation is the selected one, and
    // the tab is unchanged. An empty id has nothing to compare, so only the tab counts.
    const isElsewhere = id !== '' && useA2AStore.getState().selectedConversationId !== id;
    if (!isElsewhere && useAppStore.getState().activeTab === activeTab) props.onSent?.();
  };

  return (
    <section aria-label="New conversation" className="flex min-w-0 flex-1 flex-col overflow-y-auto">
      <div className="mx-auto flex w-full max-w-xl flex-col gap-4 px-4 pt-6 pb-8">
        <Button variant="ghost" onClick={props.onCancel} className="max-w-full self-start px-2.5">
          <ArrowLeft size={15} aria-hidden="true" />
          <span className="truncate">
            {props.cancelLabel ?? (agent ? `Back to ${isSelfNamed ? owner : `${owner} · ${agent}`}` : 'Back')}
          </span>
        </Button>
        <div className="flex flex-col items-center gap-1 text-center text-balance">
          <span className="mb-1 grid size-11 place-items-center rounded-full bg-accent/10 text-accent">
            <MessageCircle size={20} strokeWidth={1.75} aria-hidden="true" />
          </span>
          {!hideHeaderSummary && (
            <>
              <h1 className="max-w-full text-xl font-semibold wrap-anywhere text-ink-900">Start a chat with {owner}</h1>
              <p className="max-w-full wrap-anywhere text-ink-500">
                {agent && !isSelfNamed ? `via ${agent} · ${address}` : address}
              </p>
              {assistantLabel && <p className="text-ink-500">Assisted by {assistantLabel}</p>}
            </>
          )}
        </div>
        {props.headerControls}
        <MessageComposer
          label="Message"
          fieldLabel="Message"
          sendLabel="Send message"
          sendText={isSending ? 'Sending...' : 'Send'}
          placeholder="Type your message..."
          rows={3}
          field={field}
          text={text}
          onText={setText}
          files={files}
          canSend={canSend}
          onSend={() => void send()}
          notices={
            (error || isConnectionNeeded || notice) && (
              <div className="space-y-2 px-3.5 pb-2">
                {error && (
                  <p role="alert" className="wrap-anywhere text-error">
                    {error}
                  </p>
                )}
                {isConnectionNeeded && <ConnectionOffer key={username} username={username!} onNotice={setNotice} />}
                {notice && (
                  <p role="status" className="text-ink-500">
                    {notice}
                  </p>
                )}
              </div>
            )
          }
        />
      </div>
    </section>
  );
}

interface ConnectionOfferProps {
  /**
   * Also the key under which the card renders the offer: another name mounts a new one, with
   * isFresh and isAsking back at false.
   */
  username: string;
  onNotice: (text: string) => void;
}

/** Somebody whom the user doesn't know yet gets no message, but a request. */
function ConnectionOffer({ username, onNotice }: ConnectionOfferProps) {
  const isMeant = (one: { username: string }) => isSameUser(one.username, username);
  const isRequested = useConnectionsStore(({ pendingSent }) => pendingSent.some(isMeant));
  // A connections list that failed to load proves nothing, so it counts as not connected.
  const isConnected = useConnectionsStore(
    ({ connections, failures }) => !failures.connections && connections.some(isMeant),
  );
  /** The lists may be from before the service refused. */
  const [isFresh, setFresh] = useState(false);
  const [isAsking, setAsking] = useState(false);
  useEffect(() => {
    const { loadAll } = useConnectionsStore.getState();
    // Until this settles, an old list could still name the person as connected, and the effect
    // below would clear the refusal at once.
    void loadAll().then(() => setFresh(true));
  }, []);
  // Both ways to a connection end here: found in the fresh lists, or accepted at once after a
  // request. The notice is the card's state, so it doesn't depend on this offer staying mounted.
  const goOn = () => {
    useA2AStore.getState().clearError();
    onNotice(`Connected with @${username}. You can send this message now.`);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as the connection stands.
  useEffect(() => {
    if (isFresh && isConnected) goOn();
  }, [isFresh, isConnected]);

  const ask = async () => {
    setAsking(true);
    onNotice('');
    try {
      const { outcome } = await useConnectionsStore.getState().sendRequest(username);
      // Other outcomes set no notice; the text about a sent request shows once pendingSent holds
      // the name.
      if (outcome === 'auto_accepted') goOn();
    } catch (error) {
      reportHandled(error);
      onNotice(errorText(error, 'Failed to send connection request.'));
    }
    setAsking(false);
  };

  return (
    <div className="space-y-2 rounded-lg bg-ink-900/5 p-3">
      <p className="text-ink-700">Connect with @{username} to message this shared agent.</p>
      {isRequested ? (
        <p role="status" className="text-ink-500">
          Connection request sent to @{username}. Send the message after it is accepted.
        </p>
      ) : (
        <Button className="w-full" disabled={isAsking} onClick={() => void ask()}>
          {isAsking ? 'Sending...' : 'Send connection request'}
        </Button>
      )}
    </div>
  );
}
