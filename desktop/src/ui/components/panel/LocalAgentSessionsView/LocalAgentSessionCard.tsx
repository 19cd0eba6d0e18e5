/*
 * Draws one local agent session as a card with a header, its transcript and a line for follow-ups.
 * Mounting the card asks for the history, and the transcript is built from the session object each
 * time that is replaced. In the list a card folds by its own state; in full view, which the parent
 * controls, it is open regardless and shows details instead of the path. The status decides on the
 * controls: a working session can be cancelled, another one closed.
 */
import { ChevronDown, ChevronRight, CircleStop, Maximize2, Minimize2, X } from 'lucide-react';
import { type MouseEventHandler, memo, type ReactNode, useEffect, useMemo, useState } from 'react';
import { usePanelStore } from '../../../store/usePanelStore';
import { localAgentSessionKey } from '../../../store/usePanelStore/local-agents';
import type { LocalAgentSession } from '../../../store/usePanelStore/types';
import { buildLocalAgentTranscript } from '../../conversation/tools/local-agent';
import { Button } from '../../shared/Button';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { PathText } from '../../shared/PathText';
import { Spinner } from '../../shared/Spinner';
import { Tooltip } from '../../shared/Tooltip';
import { localAgentName, localAgentPathLabel, localAgentStatusClass } from './display-rules';
import { FollowUpLine } from './FollowUpLine';
import { LocalAgentSessionDetails } from './LocalAgentSessionDetails';
import { LocalAgentTranscript } from './LocalAgentTranscript';
import { cancelLocalAgentTurn, closeLocalAgentSession, loadLocalAgentHistory } from './requests';
import { useBusy } from './useBusy';

interface LocalAgentSessionCardProps {
  session: LocalAgentSession;
  isFirst: boolean;
  /** In full view: alone, open and with its details. */
  focused: boolean;
  /**
   * At 1 the card fills the height, and its header and follow-up line stick to the edges.
   */
  visibleSessionCount: number;
  onToggleFocus: (localSessionId: string) => void;
}

/**
 * The memo skips a render only if all the props are the same, so it helps as long as the parent
 * keeps the same session object and the same onToggleFocus for a card that has not changed.
 */
export const LocalAgentSessionCard = memo(function LocalAgentSessionCard(props: LocalAgentSessionCardProps) {
  const { session, isFirst, focused, visibleSessionCount, onToggleFocus } = props;
  const { threadSessionId, localSessionId, status } = session;
  const [isExpanded, setExpanded] = useState(true);
  // Compared by identity: a session that was changed in place would keep its old transcript.
  const { items } = useMemo(() => buildLocalAgentTranscript(session), [session]);

  // Depends on the two ids and not on the session object, which would ask for the history again
  // with each replacement.
  useEffect(() => {
    void loadLocalAgentHistory({ threadSessionId, localSessionId });
  }, [threadSessionId, localSessionId]);

  // The first permission item is the one announced in the hidden status line. Others are still
  // among the items that the transcript gets.
  const request = items.find((item) => item.kind === 'permission')?.permission;
  const isOpen = focused || isExpanded;
  const isAlone = visibleSessionCount === 1;
  // A field in which the user is writing stays, whatever becomes of the agent.
  const isWrittenTo = usePanelStore(
    ({ followUps }) => localAgentSessionKey(threadSessionId, localSessionId) in followUps,
  );
  // With another status the line shows only if the store has an entry for this session, and `in`
  // counts an empty text too.
  const takesInput = isWrittenTo || status === 'running' || status === 'starting' || status === 'completed';
  // The fold button's ::after covers the whole header, so a click on the name folds the card as
  // well. The group at the right is `relative` and comes later, which keeps it above that layer
  // and its buttons within reach.
  return (
    <article
      aria-label={localAgentName(session)}
      className={mergeClassNames('relative flex flex-col', isAlone && 'min-h-full', !isFirst && 'border-t border-line')}
    >
      <span role="status" className="sr-only">
        {request && `${localAgentName(session)} asks for permission: ${request.description}`}
      </span>
      <header className={mergeClassNames('relative flex items-center gap-1 px-2 pt-2 pb-0.5', isAlone && stickyTop)}>
        {!focused && (
          <IconButton
            label={isExpanded ? 'Collapse' : 'Expand'}
            isExpanded={isExpanded}
            onClick={() => setExpanded(!isExpanded)}
            // The whole header is its ground.
            className="after:absolute after:inset-0"
          >
            {isExpanded ? <ChevronDown size={14} /> : <ChevronRight size={14} />}
          </IconButton>
        )}
        <h2 className={mergeClassNames('min-w-0 truncate font-medium text-ink-900', focused && 'pl-2')}>
          {localAgentName(session)}
        </h2>
        {status !== 'completed' && (
          <span className="flex shrink-0 gap-1 text-sm text-ink-500">
            ·<span className={localAgentStatusClass(status)}>{status}</span>
          </span>
        )}
        <div className="relative ml-auto flex shrink-0">
          <IconButton
            label={focused ? 'Exit full view' : 'Full view'}
            onClick={() => {
              // Opened first, so a card that was collapsed before full view is unfolded after it.
              setExpanded(true);
              onToggleFocus(localSessionId);
            }}
          >
            {focused ? <Minimize2 size={13} /> : <Maximize2 size={13} />}
          </IconButton>
          <EndButton session={session} />
        </div>
      </header>
      {focused ? (
        <LocalAgentSessionDetails session={session} />
      ) : (
        <div className="pr-4 pb-1 pl-9 text-sm text-ink-500">
          <PathText path={localAgentPathLabel(session)} />
        </div>
      )}
      {isOpen && (
        <LocalAgentTranscript session={session} items={items} focused={focused} cardCount={visibleSessionCount} />
      )}
      {isOpen && takesInput && <FollowUpLine session={session} className={isAlone ? stickyBottom : undefined} />}
      {!isOpen && <div className="h-1" />}
    </article>
  );
});

/** With a long transcript in full height, what steers the session stays in reach. */
const stickyTop = 'sticky top-0 z-10 bg-panel';
/**
 * The automatic top margin pushes the line to the bottom when the transcript is shorter than the
 * card.
 */
const stickyBottom = 'sticky bottom-0 mt-auto bg-panel';

/** Stops the turn while the agent works, else takes the session away. */
function EndButton({ session }: { session: LocalAgentSession }) {
  // Two flags, because the status may change while the cancelling still runs. "Close session" then
  // appears disabled, but without a spinner that would tell of closing.
  const [isCancelling, cancel] = useBusy();
  const [isClosing, close] = useBusy();
  const isBusy = isCancelling || isClosing;
  if (session.status === 'running' || session.status === 'starting') {
    return (
      <IconButton label="Cancel turn" disabled={isBusy} onClick={() => cancel(() => cancelLocalAgentTurn(session))}>
        {isCancelling ? <Spinner size={13} /> : <CircleStop size={14} />}
      </IconButton>
    );
  }
  // A press by keyboard has a `detail` of 0 and so closes the session.
  return (
    <IconButton
      label="Close session"
      disabled={isBusy}
      // The second click of a double one was meant for the turn, which has ended meanwhile.
      onClick={({ detail }) => detail < 2 && close(() => closeLocalAgentSession(session))}
    >
      {isClosing ? <Spinner size={13} /> : <X size={14} />}
    </IconButton>
  );
}

interface IconButtonProps {
  label: string;
  children: ReactNode;
  /**
   * Handlers get the event, since EndButton reads the click count from it.
   */
  onClick: MouseEventHandler;
  /**
   * Left undefined by buttons that fold nothing, and React then omits aria-expanded.
   */
  isExpanded?: boolean;
  disabled?: boolean;
  className?: string;
}

/**
 * The label is the tooltip and the accessible name at once; the children are mere icons and name
 * nothing.
 */
const IconButton = ({ label, isExpanded, ...rest }: IconButtonProps) => (
  <Tooltip text={label}>
    <Button variant="ghost-tint" size="icon-sm" aria-label={label} aria-expanded={isExpanded} {...rest} />
  </Tooltip>
);
