import {
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  useCallback,
  useMemo,
  useRef,
  type WheelEvent,
} from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { ClientEvent, PermissionResult, SessionMessage } from '../../../../shared/types';
import { type PermissionRequest, useAppStore } from '../../../store/useAppStore';
import { waitingPrompts, withoutWaitingPrompts } from '../../PromptInput/waiting-prompts';
import { Button } from '../../shared/Button';
import { SpinnerLine } from '../../shared/Spinner';
import { bottomRunwayKey, MessageList } from '../MessageList';
import { EmptyTranscript } from './EmptyTranscript';
import { useTranscriptScroll } from './useTranscriptScroll';

interface TranscriptProps {
  sessionId: string;
  sendEvent: (event: ClientEvent) => void;
}

const NO_MESSAGES: SessionMessage[] = [];
const NO_REQUESTS: PermissionRequest[] = [];
const isFold = (target: EventTarget) =>
  target instanceof Element && target.closest('[aria-expanded], summary') !== null;
const KEYS_UP = ['ArrowUp', 'PageUp', 'Home'];

/** What was said and done in one session. Each session has its own, so that it opens at its newest message. */
export function Transcript({ sessionId, sendEvent }: TranscriptProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const { messages, permissionRequests, isRunning, hasQueue, isHistoryLoading, hasHistoryError } = useAppStore(
    useShallow(({ sessions }) => {
      const record = sessions[sessionId];
      return {
        messages: record?.messages ?? NO_MESSAGES,
        permissionRequests: record?.permissionRequests ?? NO_REQUESTS,
        isRunning: record?.status === 'running',
        hasQueue: Boolean(record?.queuedPrompts.length),
        isHistoryLoading: record?.historyLoading ?? false,
        hasHistoryError: record?.historyError !== undefined,
      };
    }),
  );
  const waiting = useAppStore(useShallow(({ sessions }) => waitingPrompts(sessions[sessionId])));
  const shown = useMemo(() => withoutWaitingPrompts(messages, waiting), [messages, waiting]);
  const { scroll, isAtEnd, onScroll, onListHeight, askForOlder } = useTranscriptScroll({
    sessionId,
    messages: shown,
    isRunning,
    isHistoryLoading,
    scroller,
    content,
  });
  const hasRunway = isAtEnd && (isRunning || hasQueue);

  const onPermissionResult = useCallback(
    (toolUseId: string, result: PermissionResult) =>
      sendEvent({ type: 'permission.response', payload: { sessionId, toolUseId, result } }),
    [sessionId, sendEvent],
  );

  return (
    <section
      ref={scroller}
      aria-label="Transcript"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard.
      tabIndex={0}
      onScroll={onScroll}
      onScrollEnd={() => scroll.onScrollEnd()}
      onWheel={(event: WheelEvent) => event.deltaY < 0 && scroll.readerMoves()}
      onKeyDown={(event: KeyboardEvent) => KEYS_UP.includes(event.key) && scroll.readerMoves()}
      onClick={(event: MouseEvent<HTMLElement>) => isFold(event.target) && scroll.readerUnfolds()}
      onPointerDown={(event: PointerEvent) => event.target === event.currentTarget && scroll.readerMoves()}
      className="relative min-h-0 flex-1 low:min-h-low-view overflow-y-auto pb-9 outline-offset-[-2px]"
    >
      <div ref={content} className="mx-auto min-h-full w-full max-w-[50rem] px-4 pt-5">
        {shown.length === 0 ? (
          <EmptyTranscript sessionId={sessionId} />
        ) : (
          <>
            {isHistoryLoading && (
              <div className="sticky top-0 z-10 flex h-0 justify-center">
                <SpinnerLine
                  text="Loading older messages..."
                  className="h-7 rounded-full bg-raised px-3 shadow-float"
                />
              </div>
            )}
            {hasHistoryError && !isHistoryLoading && (
              <p className="pb-3 text-center text-ink-500">
                Older messages could not be loaded.{' '}
                <Button variant="link" size="none" onClick={askForOlder}>
                  Try again
                </Button>
              </p>
            )}
            <MessageList
              messages={shown}
              isRunning={isRunning}
              bottomRunwayKey={hasRunway ? bottomRunwayKey(shown) : undefined}
              permissionRequests={permissionRequests}
              onPermissionResult={onPermissionResult}
              scrollContainerRef={scroller}
              onContentHeightChange={onListHeight}
              requestBottomPin={scroll.pinNow}
            />
          </>
        )}
      </div>
    </section>
  );
}
