/*
 * Draws one prompt as a bubble whose side, colours and heading depend on who wrote it. The
 * author's role, or else the presence of a sender name, settles isInbound, and the text, the
 * heading and the styling follow from that. Cards read from the task metadata stand below the
 * text, and attached files come last.
 */
import { extractChannelDisplayText } from '../../../../shared/format';
import { plainName } from '../../../../shared/plain-name';
import { channelLabel } from '../../../lib/channels';
import { isMisleadingName } from '../../a2a/names';
import { CollapsibleText } from '../../shared/CollapsibleText';
import { mergeClassNames } from '../../shared/mergeClassNames';
import type { UserMessageEvent } from '../transcript';
import { FormalDeliveryCard } from './marketplace/FormalDeliveryCard';
import { parseDeliveryCard, parseOfferCard } from './marketplace/notices';
import { TaskOfferCard } from './marketplace/TaskOfferCard';
import { ResourceChip } from './ResourceChip';

/** A prompt: the user's own at the right; what others and the platform wrote at the left. */
export function UserMessageBubble({ event }: { event: UserMessageEvent }) {
  const { prompt, authorRole, taskMetadata, resources } = event;
  // A name that plainName reduces to nothing counts as no name, both for the side and for the
  // heading.
  const senderName = event.senderName && plainName(event.senderName);
  const isPlatform = authorRole === 'platform';
  // A given role outweighs the name: 'self' with the name 'Ada' stays at the right, while 'Ada'
  // without a role goes to the left. With neither, the prompt counts as the user's own.
  const isInbound = isPlatform || (authorRole ? authorRole === 'external' : Boolean(senderName));
  // Text from others loses its channel preamble, so '[from: x]\nHi' reads 'Hi'. What the user or
  // the platform wrote is shown as it is, and a platform prompt keeps its '[Budget]' line.
  const text = isInbound && !isPlatform ? extractChannelDisplayText(prompt) : prompt;
  const channel = channelLabel(event.channel);
  // Chooses the border of an inbound bubble: tinted where another person's message names a
  // channel, neutral otherwise.
  const isPlain = isPlatform || !channel;

  // Others choose their names themselves.
  const name = isInbound && senderName && isMisleadingName(senderName) ? 'Somebody else' : senderName;
  // The user is called 'You' only beside a channel; without one, a nameless prompt of their own
  // has no heading. An external message without a name but with a channel reads just 'via Slack'.
  const sender = isPlatform ? 'Kavu platform notification' : name || (!isInbound && channel && 'You');
  const heading = [sender, channel && `via ${channel}`].filter(Boolean).join(' ');
  const header = heading && (
    <p className={mergeClassNames('truncate text-sm text-ink-500', !isInbound && 'px-1 text-right')}>{heading}</p>
  );

  // At most one of the two is set, since an offer needs the action 'offer' and a delivery the
  // action 'work'.
  const offer = parseOfferCard({ metadata: taskMetadata });
  const delivery = parseDeliveryCard({ metadata: taskMetadata });
  return (
    <article
      aria-label={heading || (isInbound ? 'Message' : 'Your message')}
      data-platform-event={isPlatform || undefined}
      className={mergeClassNames('flex flex-col gap-1', isInbound ? 'items-start' : 'items-end')}
    >
      {!isInbound && header && <div className="max-w-[80%]">{header}</div>}
      <div
        className={mergeClassNames(
          'flex max-w-[80%] min-w-0 flex-col items-start gap-2 rounded-2xl px-3.5 py-2 text-reading',
          !isInbound &&
            'rounded-br-xs bg-brand text-white selection:bg-white/30 **:focus-visible:outline-white forced-colors:border',
          isInbound && 'rounded-bl-xs border text-ink-800',
          isInbound && (isPlain ? 'border-line bg-panel-card' : 'border-brand/45'),
        )}
      >
        {isInbound && header && <div className="max-w-full">{header}</div>}
        {text && (
          <CollapsibleText
            text={text}
            className="wrap-anywhere whitespace-pre-wrap [unicode-bidi:plaintext]"
            buttonClassName={isInbound ? undefined : 'text-white hover:text-white hover:underline'}
          />
        )}
        {offer && <TaskOfferCard key={offer.taskRef} card={offer} />}
        {delivery && <FormalDeliveryCard card={delivery} />}
        {Boolean(resources?.length) && (
          <div className="flex max-w-full flex-wrap gap-1.5">
            {resources!.map((resource, index) => (
              <ResourceChip key={index} resource={resource} isInbound={isInbound} />
            ))}
          </div>
        )}
      </div>
    </article>
  );
}
