/**
 * Where the transcript stands. It follows the newest message until the reader scrolls away, comes back when they come
 * near the end, and holds still while an older page is put in front of what they read.
 */
export const BOTTOM_PIN_THRESHOLD_PX = 80;
export const UNPIN_DISTANCE_PX = 400;
export const SCROLL_UP_UNPIN_PX = 4;
export const PROGRAMMATIC_SCROLL_GRACE_MS = 200;
export const HISTORY_PAGE_TOP_THRESHOLD_PX = 120;
/** How long after the reader's own wheel, key or drag nothing but the reader moves the view. */
const READER_MS = 200;
/** A smooth scroll that was cut short reports no end. */
const LONGEST_GLIDE_MS = 1000;

export type Scroller = Pick<HTMLElement, 'scrollTop' | 'scrollHeight' | 'clientHeight' | 'scrollTo'>;

export interface MessageChange {
  count: number;
  isRunning: boolean;
  /** The user has just sent the last one from here. */
  isOwnPrompt: boolean;
  /** An older page is still on its way. */
  isHistoryLoading: boolean;
}

const wantsStillness = () => globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches;
const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: Scroller) => scrollHeight - scrollTop - clientHeight;

export class TranscriptScroll {
  pinned = true;
  awaitsOlderPage = false;
  private lastProgrammaticAt = Number.NEGATIVE_INFINITY;
  private lastTop = 0;
  private messageCount = 0;
  private messagesShown = false;
  private readerUntil = Number.NEGATIVE_INFINITY;
  private glideUntil = Number.NEGATIVE_INFINITY;
  private pinFrame: number | undefined;
  private settleFrame: number | undefined;

  constructor(private readonly scroller: () => Scroller | null) {}

  dispose(): void {
    this.dropPinFrame();
    this.dropSettleFrame();
  }

  /** Wheel, key or scrollbar: a streaming answer must not hold the view against the reader. */
  readerMoves(): void {
    this.readerUntil = performance.now() + READER_MS;
    this.glideUntil = Number.NEGATIVE_INFINITY;
  }

  /** They unfold something to read it there, so what it adds doesn't draw the view to its end. */
  readerUnfolds(): void {
    this.readerMoves();
    requestAnimationFrame(() => {
      const view = this.scroller();
      if (view) this.pinned = distanceToEnd(view) <= BOTTOM_PIN_THRESHOLD_PX;
    });
  }

  /** True when the reader has come near the beginning of what is loaded. */
  onScroll(): boolean {
    const view = this.scroller();
    if (!view) return false;
    const now = performance.now();
    const distance = distanceToEnd(view);
    const top = view.scrollTop;
    const isUp = this.lastTop - top > SCROLL_UP_UNPIN_PX;
    const isReader = now < this.readerUntil;
    // On a busy computer a glide takes longer. One that has ended stays so.
    if (top > this.lastTop && this.glideUntil > Number.NEGATIVE_INFINITY) this.glideUntil = now + LONGEST_GLIDE_MS;
    const isOwnMove = now - this.lastProgrammaticAt < PROGRAMMATIC_SCROLL_GRACE_MS || now < this.glideUntil;
    this.lastTop = top;
    if (isReader && isUp) this.readerUntil = now + READER_MS;
    if (distance <= BOTTOM_PIN_THRESHOLD_PX) this.pinned = true;
    if (isOwnMove && !isReader) return false;
    if (distance > BOTTOM_PIN_THRESHOLD_PX && (isUp || distance > UNPIN_DISTANCE_PX)) {
      this.pinned = false;
      this.dropPinFrame();
    }
    return this.isAtTop();
  }

  /** The reader is near the beginning of what is loaded. */
  isAtTop(): boolean {
    const view = this.scroller();
    return view !== null && !this.pinned && view.scrollTop <= HISTORY_PAGE_TOP_THRESHOLD_PX;
  }

  onScrollEnd(): void {
    if (this.glideUntil === Number.NEGATIVE_INFINITY) return;
    this.glideUntil = Number.NEGATIVE_INFINITY;
    this.pinNow();
  }

  onMessages({ count, isRunning, isOwnPrompt, isHistoryLoading }: MessageChange): void {
    const hasGrownInPlace = count === this.messageCount && this.messagesShown && count > 0;
    const isFirst = !this.messagesShown;
    const isNew = count > this.messageCount;
    this.messageCount = count;
    this.messagesShown ||= count > 0;
    // Whoever sends a prompt reads on at the end; the page may take its time.
    if (isOwnPrompt && isNew && isHistoryLoading) this.awaitsOlderPage = false;
    if (this.awaitsOlderPage) {
      this.awaitsOlderPage = isHistoryLoading;
      this.lastTop = this.scroller()?.scrollTop ?? 0;
      return;
    }
    if (isOwnPrompt && isNew) this.pinned = true;
    if (!this.pinned || (isRunning && hasGrownInPlace)) return;
    this.settle(isFirst || (isRunning && !isOwnPrompt) || wantsStillness() ? 'instant' : 'smooth');
  }

  onResize(isRunning: boolean): void {
    if (!this.awaitsOlderPage && this.pinned && !isRunning) this.settle('instant');
  }

  /** At most once a frame. */
  readonly pinSoon = (): void => {
    if (this.awaitsOlderPage || !this.pinned || this.pinFrame !== undefined) return;
    this.pinFrame = requestAnimationFrame(() => {
      this.pinFrame = undefined;
      this.pinNow();
    });
  };

  readonly pinNow = (): void => {
    const now = performance.now();
    if (this.awaitsOlderPage || !this.pinned || now < this.readerUntil || now < this.glideUntil) return;
    this.toEnd('instant');
  };

  /** Rows get their real heights as they come into view, so the end moves once or twice more. */
  private settle(behavior: ScrollBehavior): void {
    const now = performance.now();
    if (now < this.readerUntil || now < this.glideUntil) return;
    this.toEnd(behavior);
    if (behavior === 'smooth') return;
    this.dropSettleFrame();
    this.settleFrame = requestAnimationFrame(() => {
      this.pinNow();
      this.settleFrame = requestAnimationFrame(() => {
        this.settleFrame = undefined;
        this.pinNow();
      });
    });
  }

  private toEnd(behavior: ScrollBehavior): void {
    const view = this.scroller();
    if (!view) return;
    const now = performance.now();
    this.lastProgrammaticAt = now;
    if (behavior === 'smooth' && distanceToEnd(view) > 1) this.glideUntil = now + LONGEST_GLIDE_MS;
    view.scrollTo({ top: view.scrollHeight, behavior });
    this.lastTop = view.scrollTop;
  }

  private dropPinFrame(): void {
    if (this.pinFrame !== undefined) cancelAnimationFrame(this.pinFrame);
    this.pinFrame = undefined;
  }

  private dropSettleFrame(): void {
    if (this.settleFrame !== undefined) cancelAnimationFrame(this.settleFrame);
    this.settleFrame = undefined;
  }
}
