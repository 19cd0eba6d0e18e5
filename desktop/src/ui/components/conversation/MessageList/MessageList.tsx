import {
  memo,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { PermissionResult, SessionMessage } from '../../../../shared/types';
import type { PermissionRequest } from '../../../store/useAppStore/types';
import { MessageRow } from './MessageRow';
import { uniqueMessageKeys } from './message-keys';
import { onResize, TurnRows } from './TurnRows';
import { useShownRows } from './useShownRows';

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
  return props.messages.length ? <Rows {...props} /> : null;
});

function Rows(props: MessageListProps) {
  const { messages, isRunning, permissionRequests, onPermissionResult, scrollContainerRef } = props;
  const list = useRef<HTMLDivElement>(null);
  const keys = useMemo(() => uniqueMessageKeys(messages), [messages]);
  const turnKeys = useTurnKeys(props.bottomRunwayKey);
  const { first, spaceBefore, spaceRef } = useShownRows(messages, keys, scrollContainerRef);
  const firstNew = useFirstNewRow(keys);
  useHeightReports(list, props);

  const history: ReactNode[] = [];
  const turns: { key: string; rows: ReactNode[] }[] = [];
  for (let position = first; position < keys.length; position += 1) {
    const key = keys[position]!;
    if (turnKeys.includes(key)) turns.push({ key, rows: [] });
    (turns.at(-1)?.rows ?? history).push(
      <MessageRow
        key={key}
        messageKey={key}
        message={messages[position]!}
        isLast={position === keys.length - 1}
        isRunning={isRunning}
        permissionRequests={permissionRequests}
        onPermissionResult={onPermissionResult}
        isNew={position >= firstNew}
        isNear={position >= keys.length - ROWS_AT_ONCE}
      />,
    );
  }
  return (
    <div ref={list}>
      {first > 0 && <div ref={spaceRef} aria-hidden="true" style={{ height: spaceBefore }} />}
      {history}
      {turns.map(({ key, rows }) => (
        <TurnRows
          key={key}
          isCurrent={key === turnKeys.at(-1)}
          isRunning={isRunning}
          scrollContainerRef={scrollContainerRef}
        >
          {rows}
        </TurnRows>
      ))}
    </div>
  );
}

/** The prompts whose turns had a runway while the list was shown, the newest last. */
function useTurnKeys(runwayKey: string | null | undefined): readonly string[] {
  const [turnKeys, setTurnKeys] = useState<readonly string[]>([]);
  if (!runwayKey || turnKeys.at(-1) === runwayKey) return turnKeys;
  const next = [...turnKeys.filter((key) => key !== runwayKey), runwayKey];
  setTurnKeys(next);
  return next;
}

/** Where the rows begin that have come since the last drawing. Older pages come in front and are not new. */
function useFirstNewRow(keys: readonly string[]): number {
  const drawn = useRef(keys);
  useEffect(() => {
    drawn.current = keys;
  });
  const before = drawn.current;
  if (keys.length <= before.length) return keys.length;
  const last = keys.lastIndexOf(before.at(-1)!);
  return last < 0 ? before.length : last + 1;
}

function useHeightReports(list: RefObject<HTMLElement | null>, props: MessageListProps): void {
  const report = useEffectEvent((height: number) => {
    props.requestBottomPin?.();
    props.onContentHeightChange?.(Math.ceil(height));
  });
  useLayoutEffect(() => onResize(list.current!, report), [list]);
}
