import { type RefObject, useEffect, useLayoutEffect } from 'react';

/**
 * Keeps the caret where the user writes: it comes to the field when something new is opened, and when they begin to
 * type after a click into the page or on one of its buttons.
 */
export function useWritingFocus(field: RefObject<HTMLTextAreaElement | null>, openedId: string | null): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each one that opens is to be written to.
  useLayoutEffect(() => takeFocus(field.current), [field, openedId]);

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const isText = event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey && !event.altKey;
      if (isText && (event.target as Element).matches('body, section, main button')) takeFocus(field.current);
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, [field]);
}

/** Not while the user is at work in another field, a menu or a dialog. */
function takeFocus(field: HTMLTextAreaElement | null): void {
  const busy = 'input, textarea, select, [contenteditable], [role="menu"] *, [role="dialog"] *';
  if (!field || document.activeElement?.matches(busy)) return;
  field.focus({ preventScroll: true });
  field.setSelectionRange(field.value.length, field.value.length);
}
