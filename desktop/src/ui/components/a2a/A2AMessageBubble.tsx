/*
 * Draws one message of a conversation: the sender's picture, the bubble with its text, cards and
 * attachments, and below it the outcome of a review. A memo derives the presentation, labels,
 * cards and attachments from the message and the view; the flags after it settle side, name,
 * delivery state and reply for the markup. A notice overrides much of this: its label replaces the
 * lines above the text, and delivery state, reply and review are left out. The context menu is not
 * drawn here but asked of the desktop bridge.
 */
import { type ReactNode, useId, useMemo } from 'react';
import type { A2AAttachment, A2AMessage } from '../../../shared/a2a-records';
import { formatMessageTime } from '../../lib/format';
import { desktopBridge } from '../../services/desktop-bridge';
import { FormalDeliveryCard } from '../conversation/cards/marketplace/FormalDeliveryCard';
import { parseDeliveryCard, parseOfferCard } from '../conversation/cards/marketplace/notices';
import { TaskOfferCard } from '../conversation/cards/marketplace/TaskOfferCard';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { CollapsibleText } from '../shared/CollapsibleText';
import { mergeClassNames } from '../shared/mergeClassNames';
import { Tooltip } from '../shared/Tooltip';
import { getMessageAttachments } from './attachments';
import { DeliveryStateIcon, messageDeliveryState } from './DeliveryStateIcon';
import { MessageAttachments } from './MessageAttachments';
import { getMessagePresentation, messageParticipantLabels } from './message-presentation';
import { reviewStateLabel } from './review-state';
import { getChannelSenderInfo } from './senders';
import { truncateText } from './truncate-text';
import type { ConversationView } from './useConversationView';

/** A message of the platform itself. */
export interface MessageNotice {
  label: string;
  avatarName: string;
  /**
   * The button needs both this and onAction; with either null there is no button.
   */
  actionLabel: string | null;
  onAction: (() => void) | null;
}

export interface MessageBubbleProps {
  message: A2AMessage;
  view: ConversationView;
  senderAvatarUrl: string | null;
  senderAvatarActionLabel: string | null;
  /**
   * Null makes the picture a plain image instead of a button.
   */
  onOpenSenderAvatar: (() => void) | null;
  /** Off where the next message is by the same agent. */
  showSenderAvatar: boolean;
  /** The message that this one answers, as far as it is shown. */
  quoted: A2AMessage | undefined;
  allowReply: boolean;
  /**
   * True gives tabindex 0, false -1: the bubble can still be focused by script, but Tab passes it
   * by.
   */
  isTabStop: boolean;
  notice?: MessageNotice;
  onOpenAttachment: (attachment: A2AAttachment) => Promise<void>;
  onPreviewImage: (attachment: A2AAttachment) => void;
}

/** What one party has written. It is text and never more, whoever it comes from. */
export function A2AMessageBubble(props: MessageBubbleProps) {
  const { message, view, quoted, notice, showSenderAvatar } = props;
  const { participants, agentName, currentUsername, isChannel, presentation: conversation } = view;
  const nameId = useId();
  // Parsing runs again only when one of the listed values changes, not when, say, the tab stop
  // moves to another bubble.
  const { shown, labels, channelSender, offer, delivery, attachments } = useMemo(() => {
    const context = { message, participants, agentName, currentUsername, conversation };
    return {
      shown: getMessagePresentation(context),
      labels: messageParticipantLabels({ ...context, quotedMessage: quoted }),
      channelSender: isChannel ? getChannelSenderInfo(message, participants, agentName) : null,
      offer: parseOfferCard(message),
      delivery: parseDeliveryCard(message),
      attachments: getMessageAttachments(message),
    };
  }, [message, participants, agentName, currentUsername, conversation, quoted, isChannel]);

  // In a channel the sender's kind decides; elsewhere channelSender is null and bubbleKind does.
  const isOwn = (channelSender?.kind ?? shown.bubbleKind) === 'owner';
  // A message without a channel counts as one from the default channel, so it takes another
  // channel's name or the author_source to make this true.
  const isFromChannel = message.author_source === 'channel' || (message.channel ?? 'kavu') !== 'kavu';
  const senderLabel = channelSender?.label ?? labels.senderLabel;
  // The picture and the hidden speaker text need a name even where there is no label;
  // actionTargetName is the last resort.
  const senderName = notice?.avatarName ?? senderLabel ?? shown.actionTargetName;
  // The other side is an agent: its owner has stepped in.
  const isByOwnerOfAgent = !isChannel && message.author_kind === 'human' && Boolean(conversation.counterpartyAgentName);
  // The name is visible on channel messages that pass isFromChannel, and where a human writes for
  // a side that is an agent. Otherwise only screen readers get it.
  const isNamed = !notice && Boolean(senderLabel) && ((isChannel && isFromChannel) || isByOwnerOfAgent);
  // Conditions that fail leave an empty value, which filter(Boolean) drops. A message with an
  // instruction target and a named sender gives two lines: "To ... only", then the name. The name
  // stays last because the hidden colon after the lines belongs to it.
  const lines = notice
    ? [notice.label]
    : [
        labels.instructionTargetLabel && `To ${labels.instructionTargetLabel} only`,
        labels.privateAgentReplyLabel,
        labels.recipientLabel && `To ${labels.recipientLabel}`,
        isNamed && senderLabel,
      ].filter(Boolean);
  const isWaiting = message.status === 'sending' || message.status === 'queued';
  // Apart from notices, own messages always have a state. Others have one while sending or queued,
  // and those of the user's own agent also when push_status is set.
  const hasState = !notice && (isOwn || isWaiting || (shown.isOwnAgentMessage && Boolean(message.push_status)));
  const canReply = !notice && props.allowReply && !shown.isSelf;
  const text = message.content;
  // Even if quoted is given, own messages, those with a recipient line and those outside internal
  // A2A conversations show no quote.
  const isQuoting = quoted && !isOwn && !labels.recipientLabel && conversation.isInternalA2AConversation;
  // Also widens the row's lower margin: the outcome is placed absolutely under the bubble and
  // takes no room itself.
  const decided = notice ? null : reviewStateLabel(message);
  // Body sets this beside the text only if there are no attachments, no notice and no card; with
  // any of them it goes below the content.
  const meta = (
    <span
      className={mergeClassNames(
        'ml-auto flex shrink-0 items-center gap-1 text-xs tabular-nums',
        isOwn ? 'text-white' : 'text-ink-500',
      )}
    >
      {message.final && <span>Final</span>}
      <time dateTime={message.created_at}>{formatMessageTime(message.created_at)}</time>
      {hasState && <DeliveryStateIcon state={messageDeliveryState(message)} />}
    </span>
  );

  return (
    <div className={mergeClassNames('flex items-end gap-2', isOwn && 'flex-row-reverse', decided && 'mb-7')}>
      <SenderPicture {...props} name={senderName} isShown={showSenderAvatar} />
      <div className="relative flex max-w-[75%] min-w-0 flex-col">
        <article
          tabIndex={props.isTabStop ? 0 : -1}
          data-bubble=""
          // Whoever goes from one to the next hears what was written, then what can be done with it.
          id={nameId}
          aria-labelledby={nameId}
          aria-description={canReply ? shown.longPressReplyTitle : undefined}
          onContextMenu={(event) => {
            // The event also bubbles up from links and buttons inside; returning before
            // preventDefault leaves them the usual menu.
            const isInside = isInsideInteractiveElement(event.target as Element, event.currentTarget);
            // A message without text, such as attachments alone, still gets the menu if it can be
            // answered.
            if (isInside || (!text && !canReply)) return;
            event.preventDefault();
            void desktopBridge()?.a2a?.showMessageContextMenu?.({
              messageId: message.id,
              copyText: text,
              selectedText: getSelection()?.toString().trim() ?? '',
              replyLabel: canReply ? shown.longPressReplyTitle : null,
            });
          }}
          className={mergeClassNames(
            'flex min-w-0 flex-col gap-1.5 rounded-2xl px-3 py-1.5 text-reading outline-offset-2 focus-visible:outline-2 focus-visible:outline-accent',
            isOwn &&
              'rounded-br-xs bg-brand text-white selection:bg-white/30 **:focus-visible:outline-white forced-colors:border',
            !isOwn && 'rounded-bl-xs border border-line bg-panel-card text-ink-800',
            !isOwn && shown.isOwnAgentMessage && 'border-brand/30 bg-accent/7',
          )}
        >
          {/* Who is speaking stands only beside the last message of a group. */}
          {!isNamed && <span className="sr-only">{isOwn ? 'You' : senderName}: </span>}
          {lines.length > 0 && (
            <div className={mergeClassNames('text-sm', isOwn ? 'text-white' : 'text-ink-500')}>
              {lines.map((line, index) => (
                <p key={index} className="wrap-anywhere">
                  {line}
                </p>
              ))}
            </div>
          )}
          {isNamed && <span className="sr-only">: </span>}
          {isQuoting && <Quote message={quoted} view={view} />}
          <Body meta={meta} isWithMeta={!attachments.length && !notice && !offer && !delivery}>
            {text && (
              <CollapsibleText
                text={text}
                className="wrap-anywhere whitespace-pre-wrap [unicode-bidi:plaintext]"
                buttonClassName={isOwn ? 'text-white hover:text-white hover:underline' : undefined}
              />
            )}
            {notice?.actionLabel && notice.onAction && (
              <Button variant="link" size="none" className="self-start" onClick={notice.onAction}>
                {notice.actionLabel}
              </Button>
            )}
            {offer && <TaskOfferCard key={offer.taskRef} card={offer} />}
            {delivery && <FormalDeliveryCard card={delivery} />}
            <MessageAttachments
              attachments={attachments}
              isOwn={isOwn}
              onOpen={props.onOpenAttachment}
              onPreviewImage={props.onPreviewImage}
            />
          </Body>
        </article>
        {decided && (
          // The sender's picture stands beside the bubble, not beside this.
          <p className="absolute top-full left-1/2 mt-1 -translate-x-1/2 rounded-full bg-ink-900/5 px-2 py-0.5 text-xs whitespace-nowrap text-ink-500">
            {decided}
          </p>
        )}
      </div>
    </div>
  );
}

/** The time stands at the end of a text that leaves room for it, else below. */
const Body = ({ children, meta, isWithMeta }: { children: ReactNode; meta: ReactNode; isWithMeta: boolean }) =>
  isWithMeta ? (
    <div className="flex flex-wrap items-end gap-x-2.5">
      <div className="min-w-0">{children}</div>
      {meta}
    </div>
  ) : (
    <>
      {children}
      {meta}
    </>
  );

function Quote({ message, view }: { message: A2AMessage; view: ConversationView }) {
  const { participants, agentName, currentUsername, presentation: conversation } = view;
  // Derived from the quoted message, not from the answer, so the name belongs to what is quoted.
  const { actionTargetName } = getMessagePresentation({
    message,
    participants,
    agentName,
    currentUsername,
    conversation,
  });
  return (
    <blockquote className="border-l-2 border-ink-400 pl-2 text-sm wrap-anywhere text-ink-500">
      <p className="font-medium">Replying to {actionTargetName}</p>
      <p>{truncateText(message.content, 64)}</p>
    </blockquote>
  );
}

/**
 * Equals the width of the w-6 spacer, 24 px at the usual root size of 16 px, so that a bubble
 * without a picture lines up with one that has it.
 */
const PICTURE_PX = 24;

function SenderPicture(props: MessageBubbleProps & { name: string; isShown: boolean }) {
  const { name, isShown, senderAvatarUrl, senderAvatarActionLabel, onOpenSenderAvatar } = props;
  if (!isShown) return <span aria-hidden="true" className="w-6 shrink-0" />;
  // The bubble names its sender.
  const picture = <AgentAvatar avatarUrl={senderAvatarUrl} name={name} size={PICTURE_PX} label="" />;
  if (!onOpenSenderAvatar) return picture;
  const label = senderAvatarActionLabel ?? `View ${name}`;
  return (
    <Tooltip text={label}>
      <button
        type="button"
        aria-label={label}
        onClick={onOpenSenderAvatar}
        className="shrink-0 rounded-full outline-offset-2"
      >
        {picture}
      </button>
    </Tooltip>
  );
}

const INTERACTIVE = 'button, a, input, textarea, select, [role="button"]';

/** Those have menus of their own. */
function isInsideInteractiveElement(target: Element, bubble: Element): boolean {
  // closest starts at the target itself and climbs, so an icon inside a button finds that button.
  // It doesn't stop at the bubble, so a control around the bubble would be found too.
  const control = target.closest(INTERACTIVE);
  // contains is true of the bubble itself, hence the separate comparison. Plain text with no
  // control around it gives null, and the bubble's own menu opens.
  return control !== null && control !== bubble && bubble.contains(control);
}
