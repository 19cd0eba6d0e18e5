import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import type { LocalAgentTranscriptItem } from '../../conversation/tools/local-agent';

const MARGIN_PX = 8;

const endOf = (view: Element): number => view.scrollHeight - view.clientHeight;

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
  /** Where the view was left, and how far down it could go. */
  const left = useRef({ layout: '', request: '', top: 0, end: 0 });

  const keepUp = useCallback(() => {
    const view = isPane ? area.current : area.current?.closest('[data-local-agents]');
    if (!area.current || !view) return;
    const element = area.current.querySelector<HTMLElement>('[data-open-permission]');
    const request = element?.dataset.openPermission ?? '';

    const { top, end } = left.current;
    const isNew = left.current.layout !== layout || (request && request !== left.current.request);
    const wasAtEnd = view.scrollTop >= Math.min(end, endOf(view)) - MARGIN_PX;
    if (isNew || wasAtEnd || Math.abs(view.scrollTop - top) <= 1) {
      view.scrollTop = element ? placeOf(element, view, isPane) : view.scrollHeight;
      left.current.top = view.scrollTop;
    }
    Object.assign(left.current, { layout, request, end: endOf(view) });
  }, [area, isPane, layout]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the items are read from the page.
  useLayoutEffect(keepUp, [keepUp, items]);

  // Text wraps anew when the panel's width changes.
  useEffect(() => {
    const observer = new ResizeObserver(keepUp);
    if (area.current) observer.observe(area.current);
    return () => observer.disconnect();
  }, [area, keepUp]);
}

/** A low pane shows the request from its beginning, a high list shows it in the middle. */
function placeOf(element: Element, view: Element, isPane: boolean): number {
  const place = element.getBoundingClientRect();
  const frame = view.getBoundingClientRect();
  const margin = isPane ? MARGIN_PX : Math.max((frame.height - place.height) / 2, MARGIN_PX);
  return Math.max(view.scrollTop + place.top - frame.top - margin, 0);
}
