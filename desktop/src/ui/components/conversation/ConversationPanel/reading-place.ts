/** What the reader has at the top of the view, and where in the transcript it stood. */
interface ReadingPlace {
  /** From the innermost element up to its row: a text that is drawn anew may have lost the inner ones. */
  elements: { element: Element; position: number }[];
}

const STEP_PX = 12;

/**
 * Keeps what is being read where it is while an older page comes in front of it. At all other times the browser's own
 * anchoring does so; at the very top it does nothing.
 */
export class ReadingPlaceHolder {
  private place: ReadingPlace | null = null;

  constructor(private readonly scroller: () => HTMLElement | null) {}

  /** An older page is on its way. */
  begin(): void {
    const view = this.scroller();
    if (!view) return;
    // Both together would move the view twice.
    view.style.overflowAnchor = 'none';
    this.place = readingPlace(view);
  }

  /** After each scroll of the reader and each change of height. */
  follow(): void {
    const view = this.scroller();
    if (!this.place || !view) return;
    followGrowth(view, this.place);
    this.place = readingPlace(view);
  }

  /** The page has come, or won't. */
  end(): void {
    if (!this.place) return;
    this.follow();
    this.place = null;
    this.scroller()?.style.removeProperty('overflow-anchor');
  }
}

const originOf = (scroller: HTMLElement): number => scroller.getBoundingClientRect().top - scroller.scrollTop;

/** The first thing that begins within the view. What begins above it may still change its height there. */
function readingPlace(scroller: HTMLElement): ReadingPlace | null {
  const origin = originOf(scroller);
  const { top, bottom, left, width } = scroller.getBoundingClientRect();
  let place: ReadingPlace | null = null;
  for (let y = top + 1; y < bottom; y += STEP_PX) {
    const elements = rowAt(scroller, left + width / 2, y).map((element) => ({
      element,
      position: element.getBoundingClientRect().top - origin,
    }));
    if (elements.length && elements[0]!.position + origin >= top) return { elements };
    if (elements.length) place ??= { elements };
  }
  return place;
}

/** What lies there, from the innermost element up to its row. What floats above the transcript isn't part of it. */
function rowAt(scroller: HTMLElement, x: number, y: number): Element[] {
  const found: Element[] = [];
  let element = document.elementsFromPoint(x, y).find((one) => one.closest('[data-message-key]'));
  while (element && scroller.contains(element)) {
    found.push(element);
    if (element.hasAttribute('data-message-key')) return found;
    element = element.parentElement ?? undefined;
  }
  return [];
}

/** Moves the view as far as what comes before the place has grown; where the reader has scrolled meanwhile stays. */
function followGrowth(scroller: HTMLElement, { elements }: ReadingPlace): void {
  const known = elements.find(({ element }) => element.isConnected);
  if (!known) return;
  const growth = known.element.getBoundingClientRect().top - originOf(scroller) - known.position;
  if (Math.abs(growth) >= 1) scroller.scrollTop += growth;
}
