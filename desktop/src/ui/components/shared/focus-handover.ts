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
const TAB_STOP = `:is(${FOCUSABLE}):not([tabindex="-1"])`;

const firstControl = (place: Element | null | undefined) =>
  place?.matches(FOCUSABLE) ? place : (place?.querySelector(TAB_STOP) ?? place?.querySelector(FOCUSABLE));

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
 * The first heir that can have the focus gets it, or has a control that can; without one it is what is nearest, and where
 * no heir is named it is the page. What somebody writes as their field goes never lands in another one.
 */
export const handFocusTo =
  (heirsOf: (gone: Gone) => (Element | null | undefined)[]): RefCallback<HTMLElement> =>
  (element) => {
    const opener = document.activeElement;
    return () => {
      if (!element || !hadFocus(element)) return;
      const wasWriting = lastFocused?.matches(FIELD);
      const { parentElement: parent, nextElementSibling, previousElementSibling } = element;
      const goNear = wayBackTo(element);
      // The page is as it will be only when all of this change is drawn.
      queueMicrotask(() => {
        const heirs = heirsOf({ opener, parent, neighbours: [nextElementSibling, previousElementSibling] });
        for (const next of heirs.map(firstControl)) {
          if (document.activeElement !== document.body) return;
          if (next instanceof HTMLElement && !(wasWriting && next.matches(FIELD))) next.focus();
        }
        if (document.activeElement !== document.body) return;
        if (heirs.length && !wasWriting) goNear();
        else document.querySelector('main')?.focus();
      });
    };
  };

/** For an entry of a list. */
export const handFocusToNeighbour = handFocusTo(({ neighbours }) => neighbours);

/** For what a control has opened. */
export const handFocusToOpener = handFocusTo(({ opener }) => [opener]);

/** For what makes room for the page itself. */
export const handFocusToPage = handFocusTo(() => []);

/**
 * The way back to a control, for when it is needed: to the control itself, else to what stands in its place by then. Where
 * the page itself has become another one, it is read from its beginning.
 */
export function wayBackTo(control: Element | null): () => void {
  // A menu's entry goes with its menu; the button that opened it stays.
  const menu = control?.closest('[role="menu"]')?.getAttribute('aria-labelledby');
  const target = menu ? document.getElementById(menu) : control;
  const places: Element[] = [];
  for (let place = target?.parentElement; place; place = place.parentElement) places.push(place);
  return () => {
    const near = places.filter((place) => place.isConnected);
    const page = near.findIndex((place) => place.matches('main, aside, header, body') || place.querySelector('h1'));
    const heirs = target?.isConnected ? [target] : near.slice(0, page).map(firstControl);
    const next = heirs.find(Boolean) ?? document.querySelector('main');
    if (next instanceof HTMLElement) next.focus();
  };
}

/** These give the focus back by themselves. */
const LAYER = '[role="dialog"], [role="menu"]';

/**
 * What becomes of the focus where nobody takes care of it: a control that is disabled while its work is done has it again
 * afterwards, and one that goes with its part of the page hands it on. Whoever points at the page needs nothing of it.
 */
export function keepFocus(): void {
  let isPointing = false;
  for (const type of ['pointerdown', 'wheel', 'keydown']) {
    const notice = () => {
      isPointing = type !== 'keydown';
    };
    document.addEventListener(type, notice, { capture: true, passive: true });
  }
  document.addEventListener('focusout', ({ target, relatedTarget }) => {
    const lost = target as Element;
    if (relatedTarget || isPointing) return;
    const goBack = wayBackTo(lost);
    const isOthersCare = lost.closest(LAYER) !== null || lost.matches(FIELD);
    const changes = new MutationObserver(() => look());
    const end = () => {
      changes.disconnect();
      document.removeEventListener('focusin', end);
    };
    const look = () => {
      if (lost.isConnected && lost.matches(':disabled')) return;
      end();
      // Whoever has a way of their own has gone it by then.
      requestAnimationFrame(() => {
        if (document.activeElement === document.body && (lost.isConnected || !isOthersCare)) goBack();
      });
    };
    document.addEventListener('focusin', end);
    requestAnimationFrame(() => {
      // It was left on purpose.
      if (lost.isConnected && !lost.matches(':disabled')) return end();
      changes.observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled'] });
      look();
    });
  });
}
