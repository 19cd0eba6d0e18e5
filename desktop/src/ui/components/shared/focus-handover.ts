/**
 * For the `ref` of what can be closed or taken away. When such an element goes and had the focus, the focus moves on to
 * where its user goes on. Else it would begin again at the top of the page.
 */
import type { RefCallback } from 'react';

interface Gone {
  /** What had the focus before the element came. */
  opener: Element | null;
  /** Where it stood. */
  parent: Element | null;
  neighbours: (Element | null)[];
}

const FIELD = 'input, textarea';
const FOCUSABLE = 'button:not(:disabled), a[href], input:not(:disabled), textarea, [tabindex="0"]';

const firstControl = (place: Element | null | undefined) =>
  place?.matches(FOCUSABLE) ? place : place?.querySelector(FOCUSABLE);

/** A button that is disabled while its work is done loses the focus before it goes. */
let lastFocused: Element | null = null;
globalThis.document?.addEventListener('focusin', ({ target }) => {
  lastFocused = target as Element;
});

function hadFocus(element: Element): boolean {
  const { activeElement, body } = document;
  return element.contains(activeElement === body ? lastFocused : activeElement);
}

/**
 * The first heir that can have the focus gets it, or has a control that can; without any it is the page. What somebody
 * writes as their field goes never lands in another one.
 */
export const handFocusTo =
  (heirsOf: (gone: Gone) => (Element | null | undefined)[]): RefCallback<HTMLElement> =>
  (element) => {
    const opener = document.activeElement;
    return () => {
      if (!element || !hadFocus(element)) return;
      const wasWriting = lastFocused?.matches(FIELD);
      const { parentElement: parent, nextElementSibling, previousElementSibling } = element;
      // The page is as it will be only when all of this change is drawn.
      queueMicrotask(() => {
        const heirs = heirsOf({ opener, parent, neighbours: [nextElementSibling, previousElementSibling] });
        const page = document.querySelector('main');
        for (const next of [...heirs.map(firstControl), page]) {
          if (document.activeElement !== document.body) return;
          if (next instanceof HTMLElement && !(wasWriting && next.matches(FIELD))) next.focus();
        }
      });
    };
  };

/** For an entry of a list. */
export const handFocusToNeighbour = handFocusTo(({ neighbours }) => neighbours);

/** For what a control has opened. */
export const handFocusToOpener = handFocusTo(({ opener }) => [opener]);

/** For what makes room for the page itself. */
export const handFocusToPage = handFocusTo(() => []);
