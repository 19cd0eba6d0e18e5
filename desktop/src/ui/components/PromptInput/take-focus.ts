/** Puts the caret at the end of a text field, unless the user is at work in another field, a menu or a dialog. */
export function takeFocus(field: HTMLTextAreaElement | null): void {
  const busy = 'input, textarea, select, [contenteditable], [role="menu"] *, [role="dialog"] *';
  if (!field || document.activeElement?.matches(busy)) return;
  field.focus({ preventScroll: true });
  field.setSelectionRange(field.value.length, field.value.length);
}
