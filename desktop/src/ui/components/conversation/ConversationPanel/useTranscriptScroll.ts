import {
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type WheelEvent,
} from 'react';
import { ReadingPlaceHolder } from './reading-place';
import { BOTTOM_PIN_THRESHOLD_PX, TranscriptScroll } from './transcript-scroll';

interface TranscriptScrollInput {
  messages: readonly object[];
  /** The user has just sent the last one from here. */
  isOwnLast: boolean;
  /** The last one is still being written. */
  isRunning: boolean;
  isHistoryLoading: boolean;
  /** An older page that failed waits for the reader. */
  hasHistoryError: boolean;
  /** False where there is no older page, or one is on its way. Keeps its identity. */
  requestOlder: () => boolean;
  scroller: RefObject<HTMLDivElement | null>;
  content: RefObject<HTMLDivElement | null>;
}

const isFold = (target: EventTarget) =>
  target instanceof Element && target.closest('[aria-expanded], summary') !== null;
const KEYS_UP = ['ArrowUp', 'PageUp', 'Home'];

/** Keeps one conversation's messages in their place and asks for older pages as the reader comes to them. */
export function useTranscriptScroll(input: TranscriptScrollInput) {
  const { messages, isOwnLast, isRunning, isHistoryLoading, requestOlder, scroller, content } = input;
  const [scroll] = useState(() => new TranscriptScroll(() => scroller.current));
  const [place] = useState(() => new ReadingPlaceHolder(() => scroller.current));
  const running = useRef(isRunning);
  running.current = isRunning;
  const hasFailed = useRef(false);
  hasFailed.current = input.hasHistoryError;

  const askForOlder = useCallback(() => {
    if (!scroller.current || !requestOlder()) return;
    scroll.awaitsOlderPage = true;
    place.begin();
  }, [requestOlder, scroll, place, scroller]);

  /**
   * A view that doesn't scroll, or that the reader has brought to its top before a page was there, tells of no further
   * scrolling and would never reach its older pages. One that failed waits for the reader.
   */
  const fillView = useCallback(() => {
    const view = scroller.current;
    if (!view) return;
    const isFilled = view.scrollHeight - view.clientHeight > BOTTOM_PIN_THRESHOLD_PX;
    if (isFilled && !scroll.isAtTop()) return;
    if (!hasFailed.current) askForOlder();
  }, [askForOlder, scroller, scroll]);

  useLayoutEffect(() => {
    if (!isHistoryLoading) place.end();
    scroll.onMessages({ count: messages.length, isRunning: running.current, isOwnPrompt: isOwnLast, isHistoryLoading });
  }, [messages, isOwnLast, isHistoryLoading, scroll, place]);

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
    // A window that gets another size scrolls its views before their observers hear of it, as if a reader did.
    window.addEventListener('resize', scroll.pinNow);
    return () => {
      window.removeEventListener('resize', scroll.pinNow);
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

  const readerMovesUp = () => {
    scroll.readerMoves();
    // At the very top no scrolling follows that would ask for the older page.
    scroll.onScroll();
    fillView();
  };

  /** For the element that scrolls. */
  const scrollHandlers = {
    onScroll,
    onScrollEnd: () => scroll.onScrollEnd(),
    onWheel: (event: WheelEvent) => event.deltaY < 0 && readerMovesUp(),
    onKeyDown: (event: KeyboardEvent) => KEYS_UP.includes(event.key) && readerMovesUp(),
    onClick: (event: MouseEvent<HTMLElement>) => isFold(event.target) && scroll.readerUnfolds(),
    onPointerDown: (event: PointerEvent) => event.target === event.currentTarget && scroll.readerMoves(),
  };
  /** The reader's own message leads to the end from wherever they are. */
  const isAtEnd = scroll.pinned || isOwnLast;
  return { scroll, isAtEnd, scrollHandlers, onListHeight, askForOlder };
}
