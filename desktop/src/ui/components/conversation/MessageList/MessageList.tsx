import { memo, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { PermissionResult, SessionMessage } from '../../../../shared/types';
import type { PermissionRequest } from '../../../store/useAppStore/types';
import { groupRows, type RowGroupRange } from './group-rows';
import { uniqueMessageKeys } from './message-keys';
import { RowGroup } from './RowGroup';
import { Rows, type RowsProps } from './Rows';
import { onResize, TurnRows } from './TurnRows';

/** As many as fill a large screen; the others draw themselves as they come near. */
const ROWS_AT_ONCE = 30;

export interface MessageListProps {
  messages: readonly SessionMessage[];
  isRunning: boolean;
  /** Key of the prompt whose turn gets a runway at the bottom of the view. */
  bottomRunwayKey?: string | null;
  permissionRequests: readonly PermissionRequest[];
  onPermissionResult?: (toolUseId: string, result: PermissionResult) => void;
  /** The scroll area that holds the list. */
  scrollContainerRef: RefObject<HTMLElement | null>;
  onContentHeightChange?: (height: number) => void;
  /** Asks for the newest message to be kept in view. */
  requestBottomPin?: () => void;
}

/** The transcript of one session, a row for each message. */
export const MessageList = memo(function MessageList(props: MessageListProps) {
  return props.messages.length ? <RowGroups {...props} /> : null;
});

function RowGroups(props: MessageListProps) {
  const { messages, isRunning, permissionRequests, onPermissionResult, scrollContainerRef } = props;
  const list = useRef<HTMLDivElement>(null);
  const keys = useMemo(() => uniqueMessageKeys(messages), [messages]);
  const { turnKeys, currentTurn } = useTurns(props.bottomRunwayKey);
  const [groupStarts] = useState(() => new Set<string>());
  const known = useKnownRows(keys);
  useHeightReports(list, props);

  const rowsOf = ({ from, to }: RowSpan): RowsProps => {
    const within = (position: number) => Math.min(Math.max(position - from, 0), to - from);
    // The reader comes from below: to the end of an older page, and at first to the end of all.
    const seenUntil = from < known.from ? known.from : keys.length;
    return {
      messages: messages.slice(from, to),
      keys: keys.slice(from, to),
      isEnd: to === keys.length,
      isRunning: isRunning && to === keys.length,
      firstNew: within(known.to),
      firstDrawn: within(seenUntil - ROWS_AT_ONCE),
      permissionRequests,
      onPermissionResult,
    };
  };
  return (
    <div ref={list}>
      {groupRows(keys, turnKeys, groupStarts).map((group) =>
        group.isTurn ? (
          <TurnRows
            key={group.key}
            isCurrent={group.key === currentTurn}
            isRunning={isRunning}
            scrollContainerRef={scrollContainerRef}
          >
            <Rows {...rowsOf(group)} firstDrawn={0} />
          </TurnRows>
        ) : (
          <RowGroup key={group.key} {...rowsOf(group)} scrollContainerRef={scrollContainerRef} />
        ),
      )}
    </div>
  );
}

/** The prompts whose turns had a runway while the list was shown, and the one that has it now. */
function useTurns(runwayKey: string | null | undefined) {
  const [turns, setTurns] = useState({ turnKeys: new Set<string>() as ReadonlySet<string>, currentTurn: '' });
  if (!runwayKey || turns.currentTurn === runwayKey) return turns;
  const next = { turnKeys: new Set([...turns.turnKeys, runwayKey]), currentTurn: runwayKey };
  setTurns(next);
  return next;
}

type RowSpan = Pick<RowGroupRange, 'from' | 'to'>;

/** The rows that were there at the last drawing. Older pages come before them, new messages behind. */
function useKnownRows(keys: readonly string[]): RowSpan {
  const drawn = useRef(keys);
  useEffect(() => {
    drawn.current = keys;
  });
  const before = drawn.current;
  const from = Math.max(0, keys.indexOf(before[0]!));
  if (keys.length <= before.length) return { from, to: keys.length };
  const last = keys.lastIndexOf(before.at(-1)!);
  return { from, to: last < 0 ? before.length : last + 1 };
}

function useHeightReports(list: RefObject<HTMLElement | null>, props: MessageListProps): void {
  const report = useEffectEvent((height: number) => {
    props.requestBottomPin?.();
    props.onContentHeightChange?.(Math.ceil(height));
  });
  useLayoutEffect(() => onResize(list.current!, report), [list]);
}
