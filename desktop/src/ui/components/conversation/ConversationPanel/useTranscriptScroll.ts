import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { DESKTOP_HISTORY_PAGE_SIZE } from '../../../../shared/constants';
import type { SessionMessage } from '../../../../shared/types';
import { desktopBridge } from '../../../services/desktop-bridge';
import { isLocalPromptPlaceholder, useAppStore } from '../../../store/useAppStore';
import { ReadingPlaceHolder } from './reading-place';
import { BOTTOM_PIN_THRESHOLD_PX, TranscriptScroll } from './transcript-scroll';

interface TranscriptScrollInput {
  sessionId: string;
  messages: readonly SessionMessage[];
  isRunning: boolean;
  isHistoryLoading: boolean;
  scroller: RefObject<HTMLDivElement | null>;
  content: RefObject<HTMLDivElement | null>;
}

/** Keeps one session's transcript in its place and asks for older pages as the reader comes to them. */
export function useTranscriptScroll(input: TranscriptScrollInput) {
  const { sessionId, messages, isRunning, isHistoryLoading, scroller, content } = input;
  const [scroll] = useState(() => new TranscriptScroll(() => scroller.current));
  const [place] = useState(() => new ReadingPlaceHolder(() => scroller.current));
  const running = useRef(isRunning);
  running.current = isRunning;
  const last = messages.at(-1);
  const isOwnPrompt = last?.type === 'user_prompt' && isLocalPromptPlaceholder(last.uuid);

  const askForOlder = useCallback(() => {
    if (!scroller.current || !requestOlderPage(sessionId)) return;
    scroll.awaitsOlderPage = true;
    place.begin();
  }, [sessionId, scroll, place, scroller]);

  /**
   * A view that doesn't scroll, or that the reader has brought to its top before a page was there, tells of no further
   * scrolling and would never reach its older pages. One that failed waits for the reader.
   */
  const fillView = useCallback(() => {
    const view = scroller.current;
    if (!view) return;
    const isFilled = view.scrollHeight - view.clientHeight > BOTTOM_PIN_THRESHOLD_PX;
    if (isFilled && !scroll.isAtTop()) return;
    if (!useAppStore.getState().sessions[sessionId]?.historyError) askForOlder();
  }, [sessionId, askForOlder, scroller, scroll]);

  useLayoutEffect(() => {
    if (!isHistoryLoading) place.end();
    scroll.onMessages({ count: messages.length, isRunning: running.current, isOwnPrompt, isHistoryLoading });
  }, [messages, isOwnPrompt, isHistoryLoading, scroll, place]);

  // Its height tells of most changes, but an older page may hold nothing that is shown.
  useEffect(() => {
    if (!isHistoryLoading) fillView();
  }, [isHistoryLoading, fillView]);

  useEffect(() => {
    const observer = new ResizeObserver((entries) => {
      if (entries.some(({ target }) => target === scroller.current)) scroll.pinNow();
      scroll.onResize(running.current);
      place.follow();
      fillView();
    });
    for (const { current } of [scroller, content]) if (current) observer.observe(current);
    return () => {
      observer.disconnect();
      scroll.dispose();
    };
  }, [scroll, place, scroller, content, fillView]);

  const onScroll = useCallback(() => {
    const isNearTop = scroll.onScroll();
    place.follow();
    if (isNearTop) askForOlder();
  }, [scroll, place, askForOlder]);

  /** The list's own height; that of the area around it may stay the same. */
  const onListHeight = useCallback(() => {
    scroll.pinSoon();
    fillView();
  }, [scroll, fillView]);

  /** The reader's own prompt leads to the end from wherever they are. */
  const isAtEnd = scroll.pinned || isOwnPrompt;
  return { scroll, isAtEnd, onScroll, onListHeight, askForOlder };
}

/** False where there is no older page, or one is on its way. */
function requestOlderPage(sessionId: string): boolean {
  const { sessions, setHistoryLoading, retryFailedHistory } = useAppStore.getState();
  const { hydrated, historyLoading, historyError, hasMoreHistory, nextBeforeSeq } = sessions[sessionId] ?? {};
  if (historyLoading) return false;
  if (!hydrated && historyError) {
    // Only what was said since is shown: all that came before is still to be loaded.
    retryFailedHistory(sessionId);
    return true;
  }
  if (!hydrated || !hasMoreHistory || nextBeforeSeq == null) return false;
  setHistoryLoading(sessionId, true);
  desktopBridge()?.sendClientEvent?.({
    type: 'session.history',
    payload: { sessionId, beforeSeq: nextBeforeSeq, limit: DESKTOP_HISTORY_PAGE_SIZE },
  });
  return true;
}
