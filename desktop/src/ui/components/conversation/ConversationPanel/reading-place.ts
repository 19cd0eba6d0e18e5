/** What the reader has at the top of the view, and where in the transcript it stood. */
interface ReadingPlace {
  /** From the innermost element up to its row: a text that is drawn anew may have lost the inner ones. */
  elements: { element: Element; position: number }[];
}

const STEP_PX = 12;
/** Rows that have come in front get their real heights within a few frames. */
const SETTLING_MS = 400;

/**
 * Keeps what is being read where it is while an older page comes in front of it. The browser's own anchoring does so
 * at all other times, but not at the very top, nor when rows get their heights in the same frame as their place.
 */
export class ReadingPlaceHolder {
  private place: ReadingPlace | null = null;
  private settling: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly scroller: () => HTMLElement | null) {}

  /** An older page is on its way. */
  begin(): void {
    this.release();
    // Both together would move the view twice.
    this.scroller()?.style.setProperty('overflow-anchor', 'none');
    this.place = this.find();
  }

  /** It has come, or won't. */
  end(): void {
    if (!this.place || this.settling) return;
    this.follow();
    this.settling = setTimeout(() => this.release(), SETTLING_MS);
  }

  /** After each scroll of the reader and each change of height. */
  readonly follow = (): void => {
    const view = this.scroller();
    if (!this.place || !view) return;
    followGrowth(view, this.place);
    this.place = this.find();
  };

  release(): void {
    clearTimeout(this.settling);
    this.settling = undefined;
    this.place = null;
    this.scroller()?.style.removeProperty('overflow-anchor');
  }

  private find(): ReadingPlace | null {
    const view = this.scroller();
    return view && readingPlace(view);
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
