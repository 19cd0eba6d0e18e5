/*
 * Draws the items of one session as a log, each handed by its kind to the component that renders
 * it. With several cards in sight the log is a pane with its own height, overflow and tab stop; a
 * single one grows to its full height. `useTranscriptScroll` gets the same element and card count,
 * so both must agree on what scrolls.
 */
import { memo, useRef } from 'react';
import type { LocalAgentSession } from '../../../store/usePanelStore/types';
import type { LocalAgentTranscriptItem } from '../../conversation/tools/local-agent';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { localAgentName, stackedPaneHeightClass } from './display-rules';
import { LocalAgentPermissionRequest } from './LocalAgentPermissionRequest';
import { LocalAgentPlan, LocalAgentTextLine, LocalAgentToolLine } from './transcript-lines';
import { useTranscriptScroll } from './useTranscriptScroll';

interface LocalAgentTranscriptProps {
  session: LocalAgentSession;
  items: LocalAgentTranscriptItem[];
  /**
   * Not used for drawing here; the scroll hook counts a change of it as a new layout and scrolls
   * again.
   */
  focused: boolean;
  /** How many sessions are in sight; several share the height. */
  cardCount: number;
}

/**
 * `memo` skips a render while each prop keeps its identity, so changed content must arrive as a
 * new `items` array.
 */
export const LocalAgentTranscript = memo(function LocalAgentTranscript(props: LocalAgentTranscriptProps) {
  const { session, items, focused, cardCount } = props;
  const area = useRef<HTMLDivElement>(null);
  const isPane = cardCount > 1;
  useTranscriptScroll(area, items, { focused, cardCount });
  return (
    <div
      ref={area}
      role="log"
      // Piece by piece it would never be silent; a request is announced by the card.
      aria-live="off"
      aria-label={`Transcript of ${localAgentName(session)}`}
      tabIndex={isPane ? 0 : undefined}
      className={mergeClassNames(
        'flex flex-col gap-2 px-4 py-3 -outline-offset-2 select-text',
        isPane && 'overflow-y-auto [mask-image:linear-gradient(transparent,black_8px)]',
        stackedPaneHeightClass(cardCount),
      )}
    >
      {items.map((item) => (
        <TranscriptItem key={item.key} item={item} session={session} />
      ))}
    </div>
  );
});

/**
 * What is left after three kinds is a permission request, the one kind that also needs the
 * session.
 */
function TranscriptItem({ item, session }: { item: LocalAgentTranscriptItem; session: LocalAgentSession }) {
  if (item.kind === 'text') return <LocalAgentTextLine item={item} />;
  if (item.kind === 'tool') return <LocalAgentToolLine item={item} />;
  if (item.kind === 'plan') return <LocalAgentPlan entries={item.entries} />;
  return <LocalAgentPermissionRequest session={session} permission={item.permission} call={item.call} />;
}
