/*
 * Drives TranscriptScroll without a browser: a plain object plays the scrolling element and a fake
 * clock decides when frames run and grace periods end. Each test changes the area's height or
 * position, reports it through the same methods the panel's hook calls, and then reads the
 * distance to the end or the pinned flag. The cases build on each other within a test, so their
 * order matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type MessageChange, TranscriptScroll } from './transcript-scroll';

const VIEW_PX = 500;

class Area {
  clientHeight = VIEW_PX;
  scrollTop = 0;
  behaviors: unknown[] = [];
  constructor(public scrollHeight: number) {}
  /**
   * Stops at the last possible position as a browser does: asked for 5000 in a 5000 px area with a
   * 500 px view, it lands on 4500. It jumps there at once even when the behavior is smooth. An
   * arrow function, so that a test can take it off and put it back.
   */
  scrollTo = (({ top, behavior }: ScrollToOptions) => {
    this.scrollTop = Math.min(top!, this.scrollHeight - this.clientHeight);
    this.behaviors.push(behavior);
  }) as HTMLElement['scrollTo'];
  get toEnd() {
    return this.scrollHeight - this.scrollTop - this.clientHeight;
  }
}

let area: Area;
let scroll: TranscriptScroll;
const show = (change: Partial<MessageChange>) =>
  scroll.onMessages({ count: 10, isRunning: false, isOwnPrompt: false, isHistoryLoading: false, ...change });
/** The reader puts the view at a distance from its end, after the panel's own scrolling has calmed down. */
const moveTo = (distance: number, waitMs = 1000) => {
  // The default wait outlasts both the 200 ms grace after the panel's own scroll and the 1000 ms
  // of a glide, so the move counts as the reader's.
  vi.advanceTimersByTime(waitMs);
  area.scrollTop = area.scrollHeight - area.clientHeight - distance;
  return scroll.onScroll();
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame', 'setTimeout'] });
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  area = new Area(5000);
  scroll = new TranscriptScroll(() => area);
  // The first messages scroll to the end, so each test starts pinned at a scrollTop of 4500.
  show({});
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a session opens at its end, and follows until the reader scrolls away', () => {
  expect(area.toEnd).toBe(0);
  // Just one entry, since the clock hasn't moved and the follow-up frames of the first scroll
  // haven't run.
  expect(area.behaviors).toEqual(['instant']);
  const cases: [distance: number, pinned: boolean][] = [
    [80, true],
    [300, false],
    [60, true],
    [404, false],
    [80, true],
  ];
  for (const [distance, pinned] of cases) {
    moveTo(distance);
    expect(scroll.pinned, `${distance} px`).toBe(pinned);
  }
  // The distance grows from 80 to 180 px while scrollTop stays. Without a move up, only more than
  // 400 px would unpin.
  area.scrollHeight += 100;
  scroll.onScroll();
  expect(scroll.pinned).toBe(true);
  moveTo(176);
  expect(scroll.pinned, 'up by 4 px').toBe(true);
  // From 176 to 181 px the view goes up by 5, just over the 4 px that are tolerated.
  moveTo(181);
  expect(scroll.pinned, 'up by 5 px').toBe(false);
});

test('a streaming answer keeps its end in view, but not against the reader', () => {
  const grow = () => {
    area.scrollHeight += 20;
    scroll.pinNow();
  };
  grow();
  expect(area.toEnd).toBe(0);
  moveTo(120, 50);
  expect(scroll.pinned, 'right after the panel has scrolled').toBe(true);
  grow();
  expect(area.toEnd).toBe(0);

  scroll.readerMoves();
  // The content grows by 20 px and the distance by 30, so each step is a move up of 10 px. The
  // view unpins at 90, the first distance beyond 80.
  for (let distance = 30; distance <= 120; distance += 30) {
    grow();
    moveTo(distance, 16);
  }
  expect(scroll.pinned).toBe(false);
  grow();
  expect(area.toEnd).toBe(140);
});

test('what the reader unfolds stays in view', () => {
  const unfold = (px: number) => {
    scroll.readerUnfolds();
    area.scrollHeight += px;
    scroll.pinNow();
    vi.advanceTimersByTime(1000);
    scroll.pinNow();
    return area.toEnd;
  };
  // The frame after unfolding measures anew: 80 px is still within the threshold and stays pinned,
  // 500 px is not.
  expect([unfold(80), unfold(500)]).toEqual([0, 500]);
});

test('a new message is glided to, the user’s own from wherever they are', () => {
  moveTo(2000);
  area.scrollHeight += 50;
  show({ count: 11 });
  expect(area.toEnd).toBe(2050);
  show({ count: 12, isOwnPrompt: true });
  expect(area.toEnd).toBe(0);
  expect(area.behaviors.at(-1)).toBe('smooth');

  // While a turn runs, a message that grows is left to the reports of its size.
  const before = area.behaviors.length;
  show({ count: 12, isRunning: true });
  expect(area.behaviors).toHaveLength(before);

  // On a busy computer it takes long, and the end has moved on when it is over.
  moveTo(2000);
  const { scrollTo } = area;
  // Keeps the glide from arriving, so that the moves below can play its slow progress.
  area.scrollTo = () => {};
  show({ count: 13, isOwnPrompt: true });
  area.scrollTo = scrollTo;
  // Three steps of 900 ms outlast the 1000 ms limit, but each move down extends it. Otherwise the
  // step at 1000 px would count as the reader's and unpin.
  for (const distance of [1500, 1000, 500]) moveTo(distance, 900);
  scroll.onScrollEnd();
  expect(area.toEnd).toBe(0);
});

test('older pages are asked for near the top, and nothing scrolls until they have come', () => {
  expect(moveTo(area.scrollHeight - VIEW_PX - 121)).toBe(false);
  expect(moveTo(area.scrollHeight - VIEW_PX - 120)).toBe(true);
  scroll.awaitsOlderPage = true;
  // Pinned by hand to show that waiting for the page is enough to hold the view still.
  scroll.pinned = true;
  const { scrollTop } = area;
  show({ count: 11, isHistoryLoading: true });
  scroll.pinNow();
  show({ count: 200 });
  expect(area.scrollTop).toBe(scrollTop);
  expect(scroll.awaitsOlderPage).toBe(false);

  // What the user writes meanwhile leads to the end all the same.
  moveTo(2000);
  scroll.awaitsOlderPage = true;
  show({ count: 201, isOwnPrompt: true, isHistoryLoading: true });
  expect(area.toEnd).toBe(0);
});
