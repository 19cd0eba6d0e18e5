/*
 * Draws one message of a conversation with everything that depends on its place in the list.
 * MessageRow compares the message with the previous one to set a day heading, then sends it down
 * one of three paths: platform notice, pending request or ordinary message. The first and the last
 * both end in A2AMessageBubble with a common set of props, while a request gets a card of its own.
 * The neighbours and the quoted message come from the list, so a row doesn't look them up itself.
 */
import { memo } from 'react';
import type { A2AAttachment, A2AMessage } from '../../../shared/a2a-records';
import { useA2AStore } from '../../store/useA2AStore';
import { ErrorBoundary } from '../shared/ErrorBoundary';
import { A2AMessageBubble, type MessageBubbleProps } from './A2AMessageBubble';
import { getMessageAttachments } from './attachments';
import { ConversationRequestCard } from './ConversationRequestCard';
import { MessageAttachments } from './MessageAttachments';
import { isSameLocalDay, isSameSenderGroup, messageDayLabel } from './message-days';
import { openSenderProfile } from './open-profile';
import { PLATFORM_LOGO_URL } from './platform-agents';
import {
  isPlatformNotice,
  type PlatformNoticeAction,
  platformNoticeDealId,
  resolvePlatformNoticeAction,
} from './platform-notices';
import { ReviewRequestCard } from './ReviewRequestCard';
import { needsReview } from './review-state';
import { channelSenderLabel, requesterLabel, resolveMessageAvatarUrl, resolveMessageSenderProfile } from './senders';
import type { ConversationView } from './useConversationView';

/** Keeps its identity as long as the conversation is open. */
export interface MessageActions {
  openAttachment: (attachment: A2AAttachment) => Promise<void>;
  previewImage: (attachment: A2AAttachment) => void;
  followNotice: (action: PlatformNoticeAction, dealId: string) => void;
}

interface MessageRowProps {
  message: A2AMessage;
  previous: A2AMessage | undefined;
  /**
   * Undefined for the newest message. When another one arrives, this changes and the row renders
   * again, which lets the avatar move down to the new end of the group.
   */
  next: A2AMessage | undefined;
  /** The message that this one answers. */
  quoted: A2AMessage | undefined;
  view: ConversationView;
  actions: MessageActions;
  /**
   * The list sets it for its last message only, so that Tab enters at the newest bubble and the
   * arrow keys lead on from there.
   */
  isTabStop: boolean;
}

/** One message in its place: its day, where that begins, and its bubble or the question that it asks. */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { message, previous } = props;
  // The first loaded message has no previous one and so gets a heading in any case. Days are those
  // of the user's local time: 23:50 and 00:10 there are two days, though only twenty minutes
  // apart.
  const isNewDay = !previous || !isSameLocalDay(previous.created_at, message.created_at);
  const day = isNewDay && messageDayLabel(message.created_at);
  return (
    <div data-message-key={message.id} className="py-1">
      {day && <DaySeparator label={day} />}
      {/* The conversation would bring the page down each time that it is opened. */}
      <ErrorBoundary fallback={<p className="px-8 text-ink-500">This message could not be shown</p>}>
        {isPlatformNotice(message) ? (
          <PlatformNotice {...props} />
        ) : needsReview(message) ? (
          <PendingRequest {...props} />
        ) : (
          <PartyMessage {...props} />
        )}
      </ErrorBoundary>
    </div>
  );
});

const DaySeparator = ({ label }: { label: string }) => (
  <h2 className="mx-auto mt-3 mb-3 w-fit rounded-full bg-ink-900/5 px-2.5 py-0.5 text-xs font-medium text-ink-500">
    {label}
  </h2>
);

/**
 * What notices and ordinary messages have in common. It is spread first in both, so props written
 * after it would win over these.
 */
const bubbleProps = ({ message, view, actions, isTabStop }: MessageRowProps) => ({
  message,
  view,
  isTabStop,
  onOpenAttachment: actions.openAttachment,
  onPreviewImage: actions.previewImage,
});

function PartyMessage(props: MessageRowProps) {
  const { message, next, view } = props;
  // Where no profile is found for the sender, the label and the handler below take over that empty
  // value, and the avatar offers no action.
  const target = resolveMessageSenderProfile({ message, ...view });
  // The avatar stands beside the last bubble of a run from one sender. A request that follows ends
  // the run whoever sent it, because it is drawn as a card and has no bubble that could carry the
  // avatar on.
  const isLastOfGroup = (next && needsReview(next)) || !isSameSenderGroup(message, next, view.participants);
  return (
    <A2AMessageBubble
      {...bubbleProps(props)}
      senderAvatarUrl={resolveMessageAvatarUrl({ message, ...view })}
      senderAvatarActionLabel={target && `View ${target.label}`}
      onOpenSenderAvatar={target && (() => openSenderProfile(target))}
      showSenderAvatar={isLastOfGroup}
      quoted={props.quoted}
      allowReply={view.allowsReply}
    />
  );
}

function PlatformNotice(props: MessageRowProps) {
  const { message, actions } = props;
  // Without a deal id the notice has nowhere to lead. Both its label and its handler are then left
  // empty, so that no button appears without a target.
  const dealId = platformNoticeDealId(message);
  const action = resolvePlatformNoticeAction(message);
  const notice: MessageBubbleProps['notice'] = {
    label: 'Kavu platform notification',
    avatarName: 'Kavu',
    actionLabel: dealId && action.label,
    onAction: dealId ? () => actions.followNotice(action, dealId) : null,
  };
  return (
    <A2AMessageBubble
      {...bubbleProps(props)}
      notice={notice}
      senderAvatarUrl={PLATFORM_LOGO_URL}
      senderAvatarActionLabel={null}
      onOpenSenderAvatar={null}
      showSenderAvatar
      quoted={undefined}
      allowReply={false}
    />
  );
}

/**
 * A message that still waits for a decision. Channels get the review card and direct conversations
 * the request card; both are given the same files, message and fallback text.
 */
function PendingRequest({ message, view, actions }: MessageRowProps) {
  const { conversation, caller, callerName, isChannel } = view;
  // Last message of this conversation as the store's list has it, or an empty string when the
  // conversation isn't in the list or has none. The selector returns a plain string, so other
  // changes in the store cause no render here.
  const fallbackPreview = useA2AStore(
    ({ conversations }) => conversations.find(({ id }) => id === conversation.id)?.last_message ?? '',
  );
  // Built here and handed over as an element, so the cards need to know nothing about opening or
  // previewing. isOwn is false because a request comes from the other side.
  const files = (
    <MessageAttachments
      attachments={getMessageAttachments(message)}
      isOwn={false}
      onOpen={actions.openAttachment}
      onPreviewImage={actions.previewImage}
    />
  );
  // address is undefined when there is no caller; the label beside it is still worked out from
  // callerName.
  const shared = {
    conversationId: conversation.id,
    pendingMessage: message,
    fallbackPreview,
    files,
    address: caller?.identity,
  };
  return isChannel ? (
    <ReviewRequestCard senderLabel={channelSenderLabel(caller, callerName)} {...shared} />
  ) : (
    <ConversationRequestCard requesterLabel={requesterLabel(caller, callerName)} {...shared} />
  );
}
