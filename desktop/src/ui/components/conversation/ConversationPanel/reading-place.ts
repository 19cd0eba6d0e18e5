/** The row at the top of the view, and where it stood. */
export interface ReadingPlace {
  row: Element;
  top: number;
}

export function readingPlace(scroller: HTMLElement): ReadingPlace | null {
  const { top, bottom } = scroller.getBoundingClientRect();
  for (const row of scroller.querySelectorAll('[data-message-key]')) {
    const place = row.getBoundingClientRect();
    if (place.height > 0 && place.bottom > top) return place.top < bottom ? { row, top: place.top } : null;
  }
  return null;
}

/** Moves the view so that the row stands where it stood, whatever has come before it. */
export function returnToPlace(scroller: HTMLElement, { row, top }: ReadingPlace): void {
  if (row.isConnected) scroller.scrollTop += row.getBoundingClientRect().top - top;
}
