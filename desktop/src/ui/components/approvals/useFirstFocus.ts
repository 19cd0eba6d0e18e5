import { type RefObject, useEffect, useRef } from 'react';
import { isLowWindow } from '../../lib/room';

/**
 * Gives the focus to a view's first choice when it comes up, and again after an answer that did not go through: no
 * button could hold it meanwhile. Where both don't fit into the window, what is asked comes first.
 */
export function useFirstFocus(isBusy = false): RefObject<HTMLButtonElement | null> {
  const choice = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (isBusy) return;
    const request = isLowWindow() && choice.current?.closest('section')?.querySelector<HTMLElement>('[tabindex="0"]');
    (request || choice.current)?.focus();
  }, [isBusy]);
  return choice;
}
