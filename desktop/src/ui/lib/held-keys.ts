/** What Enter and Space press. */
const CONTROLS = 'button, summary, a[href], [role^="menuitem"], [role="option"], [role="tab"], [role="button"]';

/**
 * A key that is held down presses once. Else it would go on into whatever has come under it meanwhile: the first entry
 * of the menu that it has opened, or the button of a question that was not read yet.
 */
export function dropHeldPresses(event: KeyboardEvent): void {
  const isPress = event.key === 'Enter' || event.key === ' ';
  if (!event.repeat || !isPress || !(event.target as Element).matches?.(CONTROLS)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}
