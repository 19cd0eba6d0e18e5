import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import type { LocalAgentTranscriptItem } from '../../conversation/tools/local-agent';

const MARGIN_PX = 8;

/**
 * Keeps the newest of a transcript in sight, or the request that waits for an answer. A reader who has scrolled away
 * is left there until a new request comes. Several transcripts scroll by themselves, one alone with its list.
 */
export function useTranscriptScroll(
  area: RefObject<HTMLElement | null>,
  items: readonly LocalAgentTranscriptItem[],
  { focused, cardCount }: { focused: boolean; cardCount: number },
): void {
  const isPane = cardCount > 1;
  const layout = `${focused} ${cardCount}`;
  /** What was last brought into sight, and where. */
  const shown = useRef({ layout: '', request: '', top: 0, isLeft: false });

  const findView = useCallback(
    () => (isPane ? area.current : (area.current?.closest<HTMLElement>('[data-local-agents]') ?? null)),
    [area, isPane],
  );

  const keepUp = useCallback(() => {
    const view = findView();
    if (!view) return;
    const element = area.current?.querySelector<HTMLElement>('[data-open-permission]');
    const request = element?.dataset.openPermission ?? '';
    const isNew = shown.current.layout !== layout || (request && request !== shown.current.request);
    const isLeft = shown.current.isLeft && !isNew;
    if (!isLeft) view.scrollTop = element ? placeOf(element, view, isPane) : view.scrollHeight;
    shown.current = { layout, request, top: isLeft ? shown.current.top : view.scrollTop, isLeft };
  }, [area, findView, isPane, layout]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the items are read from the page.
  useLayoutEffect(keepUp, [keepUp, items]);

  useEffect(() => {
    const view = findView();
    if (!view || !area.current) return;
    const onScroll = () => {
      const isAtEnd = view.scrollTop >= view.scrollHeight - view.clientHeight - MARGIN_PX;
      shown.current.isLeft = !isAtEnd && Math.abs(view.scrollTop - shown.current.top) > 1;
      // The browser holds still what is being read, but would also hold what should move on.
      view.style.overflowAnchor = shown.current.isLeft ? 'auto' : 'none';
    };
    onScroll();
    view.addEventListener('scroll', onScroll);
    // Text wraps anew when the panel's width changes.
    const observer = new ResizeObserver(keepUp);
    observer.observe(area.current);
    return () => {
      view.removeEventListener('scroll', onScroll);
      view.style.overflowAnchor = '';
      observer.disconnect();
    };
  }, [area, findView, keepUp]);
}

/** A low pane shows the request from its beginning, a high list shows it in the middle. */
function placeOf(element: Element, view: Element, isPane: boolean): number {
  const place = element.getBoundingClientRect();
  const frame = view.getBoundingClientRect();
  const margin = isPane ? MARGIN_PX : Math.max((frame.height - place.height) / 2, MARGIN_PX);
  return Math.max(view.scrollTop + place.top - frame.top - margin, 0);
}
