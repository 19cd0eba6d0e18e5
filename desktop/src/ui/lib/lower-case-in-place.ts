/** Done in the field itself: a value that differs from what was typed would move the caret to the end. */
export function lowerCaseInPlace(field: HTMLInputElement): string {
  const { selectionStart, selectionEnd, value } = field;
  if (value !== value.toLowerCase()) {
    field.value = value.toLowerCase();
    field.setSelectionRange(selectionStart, selectionEnd);
  }
  return field.value;
}
