import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react';

const FIELD = 'input, textarea, select, [contenteditable]';

/**
 * Keeps the caret where the user writes: it comes to the field when something is opened, be it open already, and when
 * they begin to type after a click into the page or on one of its buttons. Whoever has been writing elsewhere gets there
 * only by a click or Tab of their own: where their field has gone from under their hands, the next letters were meant for
 * it. Gives the way back to the field for when the focus has been lost.
 */
export function useWritingFocus(field: RefObject<HTMLTextAreaElement | null>, openedId: string | null): () => void {
  const isElsewhere = useRef(false);
  const takeFocus = useCallback(() => {
    // Not while the user is at work in another field, a menu or a dialog.
    const busy = `${FIELD}, [role="menu"] *, [role="dialog"] *`;
    const { activeElement, body } = document;
    if (!field.current || activeElement?.matches(busy) || (isElsewhere.current && activeElement === body)) return;
    field.current.focus();
    field.current.setSelectionRange(field.current.value.length, field.current.value.length);
  }, [field]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each one that opens is to be written to.
  useLayoutEffect(takeFocus, [takeFocus, openedId]);

  useEffect(() => {
    const onFocus = ({ target }: FocusEvent) => {
      if ((target as Element).matches(FIELD)) isElsewhere.current = target !== field.current;
    };
    const onPointer = () => {
      isElsewhere.current = false;
    };
    const onClick = ({ target }: MouseEvent) => {
      // The panel's files and tabs keep it: their keys go on from there.
      if ((target as Element).closest('[aria-label="Sidebar"] li [aria-current="true"]')) takeFocus();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Tab') isElsewhere.current = false;
      const isText = event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey && !event.altKey;
      if (!isText || isElsewhere.current) return;
      if ((event.target as Element).matches('body, main, section, main button')) takeFocus();
    };
    document.addEventListener('focusin', onFocus);
    document.addEventListener('pointerdown', onPointer, true);
    document.addEventListener('click', onClick);
    document.addEventListener('keydown', onKeyDown);
    return () => {
      document.removeEventListener('focusin', onFocus);
      document.removeEventListener('pointerdown', onPointer, true);
      document.removeEventListener('click', onClick);
      document.removeEventListener('keydown', onKeyDown);
    };
  }, [field, takeFocus]);

  return takeFocus;
}
