import { type RefObject, useEffect, useRef } from 'react';

/**
 * Gives the focus to a view's first choice when it comes up, and again after an answer that did not go through: no
 * button could hold it meanwhile.
 */
export function useFirstFocus(isBusy = false): RefObject<HTMLButtonElement | null> {
  const choice = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (!isBusy) choice.current?.focus();
  }, [isBusy]);
  return choice;
}
