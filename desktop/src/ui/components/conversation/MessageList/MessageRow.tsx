import { type CSSProperties, memo, useEffect, useState } from 'react';
import type { SessionMessage } from '../../../../shared/types';
import { ErrorBoundary } from '../../shared/ErrorBoundary';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { NoticeCard } from '../cards';
import { normalizeMessage } from '../transcript';
import { EventCard, type EventCardProps } from './EventCard';
import { estimateMessageHeight } from './estimate-height';
import { withCalmEnd } from './growing-text';

const ARRIVAL_MS = 400;

interface MessageCardProps extends Omit<EventCardProps, 'event'> {
  message: SessionMessage;
  isLast: boolean;
  isRunning: boolean;
}

export const MemoizedEventCard = memo(function MemoizedEventCard({
  message,
  isLast,
  isRunning,
  ...rest
}: MessageCardProps) {
  const event = normalizeMessage(message);
  if (!event) return null;
  const isGrowing = isLast && isRunning && event.kind === 'assistant';
  return <EventCard event={isGrowing ? withCalmEnd(event) : event} {...rest} />;
});

interface MessageRowProps extends MessageCardProps {
  messageKey: string;
  /** It came while the list was being looked at. */
  isNew: boolean;
  /** Until its card is wanted, the row only keeps its place. */
  isWanted: boolean;
}

/** One message in its place. What is far away costs a line of layout and nothing more. */
export const MessageRow = memo(function MessageRow({ messageKey, isNew, isWanted, ...card }: MessageRowProps) {
  const [isArriving, setArriving] = useState(isNew);
  const [isDrawn, setDrawn] = useState(isWanted);
  if (isWanted && !isDrawn) setDrawn(true);
  const height = estimateMessageHeight(card.message);

  useEffect(() => {
    if (!isArriving) return;
    const timer = setTimeout(() => setArriving(false), ARRIVAL_MS);
    return () => clearTimeout(timer);
  }, [isArriving]);

  return (
    <div
      data-message-key={messageKey}
      style={{ '--usual-height': `${height}px` } as CSSProperties}
      className={mergeClassNames(
        'space-y-2 px-1 [overflow-clip-margin:6px]',
        isDrawn && spacing(card.message),
        isArriving && 'message-arrive-soft animate-rise',
      )}
    >
      {isDrawn ? (
        // The session would bring the page down each time that it is opened.
        <ErrorBoundary fallback={<NoticeCard label="This message could not be shown" />}>
          <MemoizedEventCard {...card} />
        </ErrorBoundary>
      ) : (
        <div style={{ height }} />
      )}
    </div>
  );
});

/** Prompts open a passage, texts breathe, tools stand close together. Rows without a card take no room. */
function spacing(message: SessionMessage): string {
  if (message.type === 'user_prompt') return 'not-empty:pt-5 not-empty:pb-3';
  const isTool = message.type === 'assistant' && message.message?.content?.[0]?.type === 'tool_use';
  return isTool ? 'not-empty:py-0.5' : 'not-empty:py-2';
}
