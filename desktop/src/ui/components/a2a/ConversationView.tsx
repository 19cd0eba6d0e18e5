/*
 * Assembles an open conversation from its header, notices, messages and reply field, with
 * `useConversationView` preparing the data that most of them share. Two effects tie it to the
 * desktop bridge: one subscribes to the agent's thread, the other turns a choice in the message
 * menu into the reply target that the composer reads from the draft store. Message actions travel
 * down as one object, and their results return as local state for the image preview and the
 * documents dialog, or as calls on other stores. Send delays and action errors are read straight
 * from the conversation store, just above the field.
 */
import { X } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import type { A2AAttachment, A2AConversation } from '../../../shared/a2a-records';
import { reportHandled } from '../../../shared/report-handled';
import { desktopBridge } from '../../services/desktop-bridge';
import { openAttachment } from '../../services/open-attachment';
import { draftTo, setReplyTarget } from '../../store/message-drafts';
import { useA2AStore } from '../../store/useA2AStore';
import { useAppStore } from '../../store/useAppStore';
import { usePanelStore } from '../../store/usePanelStore';
import { useSettingsStore } from '../../store/useSettingsStore';
import { Button } from '../shared/Button';
import { Dialog } from '../shared/Dialog';
import { MessageBox } from '../shared/MessageBox';
import { A2AReplyComposer } from './A2AReplyComposer';
import { useIsAgentOn } from './AgentSwitch';
import { a2aAttachmentUrl } from './attachments';
import { ConversationHeader } from './ConversationHeader';
import { ImagePreviewModal } from './ImagePreviewModal';
import { MessageArea } from './MessageArea';
import type { MessageActions } from './MessageRow';
import { needsReview } from './review-state';
import { useConversationView } from './useConversationView';

interface ConversationViewProps {
  /**
   * The caller owns this flag, so it can outlast this component; `AgentOffNotice` reports changes
   * through `onAgentOffKnown`.
   */
  conversation: A2AConversation;
  /** The user has put the notice away that their agent is off here. */
  isAgentOffKnown: boolean;
  onAgentOffKnown: (isKnown: boolean) => void;
}

/** An open conversation: who takes part, what was written, and the field for more. */
export function ConversationView({ conversation, isAgentOffKnown, onAgentOffKnown }: ConversationViewProps) {
  const { id, thread_id, agent_slug } = conversation;
  const view = useConversationView(conversation);
  const [previewed, setPreviewed] = useState<A2AAttachment | null>(null);
  const [documentsOf, setDocumentsOf] = useState<string | null>(null);
  useFollowedThread(thread_id, agent_slug);
  useReplyChoice(id);

  // Memoised so that `MessageArea` gets the same object on every render until the conversation id
  // changes; `id` is the only changing value that the actions use.
  const actions = useMemo<MessageActions>(
    () => ({
      openAttachment: openA2AAttachment,
      previewImage: setPreviewed,
      followNotice: ({ target }, dealId) => {
        // Two targets are named, and whatever else comes in leads to the balances section of the
        // settings.
        if (target === 'documents') setDocumentsOf(dealId);
        else if (target === 'work') usePanelStore.getState().openDealProgress({ conversationId: id, dealId });
        else {
          // The section is set before the tab, so the settings are already on balances when they
          // come into view.
          useSettingsStore.getState().setActiveSection('balances');
          useAppStore.getState().setActiveTab('settings');
        }
      },
    }),
    [id],
  );

  return (
    <section aria-label={`Conversation: ${view.title}`} className="flex min-w-0 flex-1 flex-col low:overflow-y-auto">
      <ConversationHeader view={view} />
      {view.hasAgentSwitch && (
        <AgentOffNotice conversationId={id} isKnown={isAgentOffKnown} onKnown={onAgentOffKnown} />
      )}
      <MessageArea view={view} actions={actions} />
      <ActionError />
      <LateReply />
      <A2AReplyComposer view={view} />
      {previewed && (
        <ImagePreviewModal attachment={previewed} onClose={() => setPreviewed(null)} onOpen={openA2AAttachment} />
      )}
      <Dialog open={documentsOf !== null} onClose={() => setDocumentsOf(null)} title="Receipts and invoices">
        <p>The documents of a deal are not here yet.</p>
      </Dialog>
    </section>
  );
}

async function openA2AAttachment({ id, filename }: A2AAttachment): Promise<void> {
  try {
    await openAttachment({ uri: a2aAttachmentUrl(id), title: filename });
  } catch (error) {
    reportHandled(error);
    console.error('Failed to open A2A attachment', error);
    // Thrown again after being reported, so that whoever started the opening also learns that it
    // failed.
    throw error;
  }
}

/** The back end follows the agent's session behind the conversation. */
function useFollowedThread(threadId: string | null, slug: string | null): void {
  // Trimmed outside the effect, so an id that differs only in outer spaces does not subscribe
  // again. A blank one counts as missing, and nothing is sent unless both values are there.
  const thread = threadId?.trim();
  const agentSlug = slug?.trim();
  useEffect(() => {
    if (!thread || !agentSlug) return;
    desktopBridge()?.sendClientEvent?.({
      type: 'session.subscribe-thread',
      payload: { threadId: thread, agentSlug },
    });
  }, [thread, agentSlug]);
}

/** The menu of a message belongs to the system; its choice comes back from there. */
function useReplyChoice(conversationId: string): void {
  // Whatever the bridge returns from registering becomes the effect's cleanup. Without a bridge,
  // or without this method on it, the result is undefined and React has nothing to clean up.
  useEffect(
    () =>
      desktopBridge()?.a2a?.onMessageContextMenuReply?.(({ messageId }) => {
        // Reads the messages when the choice arrives instead of capturing them, so the effect need
        // not run again for each new message. An id that is not among them is ignored.
        const message = useA2AStore.getState().messages.find(({ id }) => id === messageId);
        if (message) setReplyTarget(draftTo.conversation(conversationId), message);
      }),
    [conversationId],
  );
}

interface AgentOffNoticeProps {
  conversationId: string;
  isKnown: boolean;
  onKnown: (isKnown: boolean) => void;
}

function AgentOffNotice({ conversationId, isKnown, onKnown }: AgentOffNoticeProps) {
  const isOn = useIsAgentOn(conversationId);
  useEffect(() => {
    // Once the agent is on again the dismissal is forgotten, so the next time it is switched off
    // the notice returns.
    if (isOn && isKnown) onKnown(false);
  }, [isOn, isKnown, onKnown]);
  if (isOn || isKnown) return null;
  return (
    <MessageBox
      tone="info"
      className="mx-4 mt-2 shrink-0"
      action={
        <Button variant="ghost-icon" size="icon-sm" aria-label="Dismiss agent off notice" onClick={() => onKnown(true)}>
          <X size={12} aria-hidden="true" />
        </Button>
      }
    >
      Agent is off. New messages will appear here, but your agent won’t process them automatically.
    </MessageBox>
  );
}

/**
 * Counted from when the message becomes the first one still sending, not from when it was written.
 */
const LATE_MS = 8000;

/** A connection may die without a sign: long before a reply comes back, whoever wrote it learns how it stands. */
function LateReply() {
  // Selects only the id, so other changes to the messages do not restart the timer. It is
  // undefined when nothing is being sent.
  const oldestId = useA2AStore(({ messages }) => messages.find(({ status }) => status === 'sending')?.id);
  const [lateId, setLateId] = useState<string>();
  useEffect(() => {
    // If message A leaves the sending state after 3 seconds, the cleanup cancels its timer and B,
    // next in line, gets a full 8 seconds. If A was already late, `lateId` still holds A for a
    // while; comparing it with `oldestId` below hides the notice until B is late too.
    const timer = setTimeout(() => setLateId(oldestId), LATE_MS);
    return () => clearTimeout(timer);
  }, [oldestId]);
  return (
    oldestId &&
    lateId === oldestId && (
      <div className="mx-auto w-full max-w-[50rem] shrink-0 px-4 pb-2">
        <MessageBox tone="info">Your message isn’t getting through yet. Kavu is still trying.</MessageBox>
      </div>
    )
  );
}

/** Beside the field, where the user has just been at work. A request says by itself what went wrong with it. */
function ActionError() {
  // While any message in the store needs review, the selector gives null, so the same error is not
  // shown twice.
  const error = useA2AStore((state) => (state.messages.some(needsReview) ? null : state.error));
  return (
    error && (
      <div className="mx-auto w-full max-w-[50rem] shrink-0 px-4 pb-2">
        <MessageBox tone="error">{error}</MessageBox>
      </div>
    )
  );
}
