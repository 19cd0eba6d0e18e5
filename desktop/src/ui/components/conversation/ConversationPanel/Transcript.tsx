/*
 * Shows one session's messages in a scrolling area and ties together the store, the scrolling and
 * the permission answers. Messages come from the session's record, lose the prompts that still
 * wait, and then go both to useTranscriptScroll and to MessageList. The hook gets the two elements
 * by ref and gives back handlers for the area and a callback for the list's height. Answers to
 * permission requests leave through sendEvent.
 */
import { useCallback, useMemo, useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { ClientEvent, PermissionResult, SessionMessage } from '../../../../shared/types';
import { isLocalPromptPlaceholder, type PermissionRequest, useAppStore } from '../../../store/useAppStore';
import { waitingPrompts, withoutWaitingPrompts } from '../../PromptInput/waiting-prompts';
import { Button } from '../../shared/Button';
import { SpinnerLine } from '../../shared/Spinner';
import { bottomRunwayKey, MessageList } from '../MessageList';
import { EmptyTranscript } from './EmptyTranscript';
import { requestOlderPage } from './older-page';
import { useTranscriptScroll } from './useTranscriptScroll';

interface TranscriptProps {
  sessionId: string;
  sendEvent: (event: ClientEvent) => void;
}

/**
 * Shared by all renders on purpose: a fresh empty array in the selector would differ on every
 * call, so the shallow comparison would never find the result unchanged.
 */
const NO_MESSAGES: SessionMessage[] = [];
const NO_REQUESTS: PermissionRequest[] = [];

/** What was said and done in one session. Each session has its own, so that it opens at its newest message. */
export function Transcript({ sessionId, sendEvent }: TranscriptProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const { messages, permissionRequests, isRunning, hasQueue, isHistoryLoading, isHydrated, hasHistoryError } =
    useAppStore(
      useShallow(({ sessions }) => {
        // The record may be missing, so every field below has a default. An error counts as soon
        // as it isn't undefined, even if its text is empty.
        const record = sessions[sessionId];
        return {
          messages: record?.messages ?? NO_MESSAGES,
          permissionRequests: record?.permissionRequests ?? NO_REQUESTS,
          isRunning: record?.status === 'running',
          hasQueue: Boolean(record?.queuedPrompts.length),
          isHistoryLoading: record?.historyLoading ?? false,
          isHydrated: record?.hydrated ?? false,
          hasHistoryError: record?.historyError !== undefined,
        };
      }),
    );
  // Compared item by item, so that a new array with the same prompts doesn't set off the memo
  // below.
  const waiting = useAppStore(useShallow(({ sessions }) => waitingPrompts(sessions[sessionId])));
  // From here on shown is used and not messages, so that the scrolling, the runway and the list
  // agree on what is last. It can be empty although messages isn't, and then EmptyTranscript
  // appears.
  const shown = useMemo(() => withoutWaitingPrompts(messages, waiting), [messages, waiting]);
  // Undefined for an empty list, which makes isOwnLast false. That is true only for a prompt that
  // still has its local placeholder id.
  const last = shown.at(-1);
  // The callback for older messages depends on the session alone, so it keeps its identity while
  // messages stream in.
  const { scroll, isAtEnd, scrollHandlers, onListHeight, askForOlder } = useTranscriptScroll({
    messages: shown,
    isOwnLast: last?.type === 'user_prompt' && isLocalPromptPlaceholder(last.uuid),
    isRunning,
    isHistoryLoading,
    hasHistoryError,
    requestOlder: useCallback(() => requestOlderPage(sessionId), [sessionId]),
    scroller,
    content,
  });
  // A runway is given only to a reader who is at the end while something runs or is queued. At the
  // end with one queued prompt there is one; after scrolling up there is none, even during a run.
  const hasRunway = isAtEnd && (isRunning || hasQueue);

  // Binds the session here, so the list has to name only the tool use and the result. The callback
  // stays the same between renders unless the session or sendEvent changes.
  const onPermissionResult = useCallback(
    (toolUseId: string, result: PermissionResult) =>
      sendEvent({ type: 'permission.response', payload: { sessionId, toolUseId, result } }),
    [sessionId, sendEvent],
  );

  // The notices about older messages stand only above existing ones; for an empty transcript
  // EmptyTranscript reports loading and failure itself. The spinner sits in a sticky box of no
  // height, so the messages don't shift when it comes and goes. The offer to try again is hidden
  // during loading, so the two never show together.
  return (
    <section
      ref={scroller}
      aria-label="Transcript"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard.
      tabIndex={0}
      {...scrollHandlers}
      className="relative min-h-0 flex-1 low:min-h-low-view overflow-y-auto pb-9 outline-offset-[-2px]"
    >
      <div ref={content} className="mx-auto min-h-full w-full max-w-[50rem] px-4 pt-5">
        {shown.length === 0 ? (
          <EmptyTranscript sessionId={sessionId} />
        ) : (
          <>
            {/* While a new session's first page is on its way nothing is older. */}
            {isHistoryLoading && isHydrated && (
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
