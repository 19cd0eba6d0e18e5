import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';

interface RowWindowProps<Item> {
  items: Item[];
  keyOf: (item: Item) => string;
  /** Every row has the same height, in pixels. */
  rowHeight: number;
  label: string;
  /** The list goes back to its top when this changes. */
  topKey?: string;
  /** The row that comes into sight when another one takes its part. */
  currentKey?: string | null;
  /** Only one row takes part in the order of Tab; the arrow keys lead to the others. */
  children: (item: Item, isTabStop: boolean) => ReactNode;
}

const SPARE_ROWS = 12;

/** A scrolling list that draws only the rows in sight, so that thousands cost as much as a few. */
export function RowWindow<Item>(props: RowWindowProps<Item>) {
  const { items, keyOf, rowHeight, label, topKey, currentKey, children } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const [first, setFirst] = useState(0);
  const [shownCount, setShownCount] = useState<number | null>(null);
  const [focusedKey, setFocusedKey] = useState<string | null>(null);
  const focusedIndex = useRef(0);
  const isKeyboardHere = useRef(false);
  /** The place that the keyboard goes to once its row is drawn. */
  const wanted = useRef(0);

  useLayoutEffect(() => {
    const element = scroller.current!;
    const observer = new ResizeObserver(() => setShownCount(Math.ceil(element.clientHeight / rowHeight)));
    observer.observe(element);
    return () => observer.disconnect();
  }, [rowHeight]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key's change is what moves the list
  useLayoutEffect(() => {
    scroller.current!.scrollTop = 0;
  }, [topKey]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a list that only changes its order stays where it is
  useLayoutEffect(() => {
    const element = scroller.current!;
    const top = items.findIndex((item) => keyOf(item) === currentKey) * rowHeight;
    const isInSight = top >= element.scrollTop && top + rowHeight <= element.scrollTop + element.clientHeight;
    if (top >= 0 && !isInSight) element.scrollTop = top - (element.clientHeight - rowHeight) / 2;
  }, [currentKey]);

  // Who takes a row away by keyboard goes on with the next one, not from the top of the page.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another list can lack the row
  useLayoutEffect(() => {
    const index = items.findIndex((item) => keyOf(item) === focusedKey);
    if (index >= 0) focusedIndex.current = index;
    else if (isKeyboardHere.current && document.activeElement === document.body) {
      const place = Math.min(focusedIndex.current + 1, items.length);
      scroller.current!.querySelector<HTMLElement>(`[aria-posinset="${place}"] button`)?.focus();
    }
  }, [items, focusedKey]);

  const goToWanted = () => {
    const row = scroller.current!.querySelector<HTMLElement>(`[aria-posinset="${wanted.current}"] button`);
    if (!row) return;
    wanted.current = 0;
    row.focus();
  };
  useLayoutEffect(goToWanted);
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // The keys of a row's menu are heard here too, though it stands elsewhere.
    const isInList = event.currentTarget.contains(event.target as Element);
    const target = isInList && { Home: 1, End: items.length }[event.key];
    if (!target) return moveFocus(event);
    event.preventDefault();
    wanted.current = target;
    scroller.current!.scrollTop = (target - 1) * rowHeight;
    goToWanted();
  };

  // In steps, so that most scroll events draw nothing anew.
  const follow = () => setFirst(Math.floor(scroller.current!.scrollTop / rowHeight / SPARE_ROWS) * SPARE_ROWS);
  const from = Math.max(0, first - SPARE_ROWS);
  // Spare rows come after the first paint, which then has no more to wait for than what it shows.
  const end = shownCount === null ? Math.ceil(innerHeight / rowHeight) : first + shownCount + 2 * SPARE_ROWS;
  const shown = items.slice(from, end);
  const shownKeys = shown.map(keyOf);
  const tabStop = [focusedKey, currentKey, shownKeys[first - from]].find((key) => key && shownKeys.includes(key));

  return (
    <div
      ref={scroller}
      onScroll={follow}
      className="min-h-0 flex-1 low:min-h-low-view overflow-y-auto overscroll-contain low:overscroll-auto"
    >
      <ul aria-label={label} onKeyDown={onKeyDown} className="relative" style={{ height: items.length * rowHeight }}>
        {shown.map((item, index) => (
          <li
            key={shownKeys[index]}
            onFocus={({ currentTarget, target }) => {
              setFocusedKey(shownKeys[index] ?? null);
              // A menu of the row that closes takes the focus for a moment without showing it.
              if (target.matches(':focus-visible')) isKeyboardHere.current = true;
              else if (currentTarget.contains(target)) isKeyboardHere.current = false;
            }}
            aria-setsize={items.length}
            aria-posinset={from + index + 1}
            className="absolute inset-x-0"
            style={{ top: (from + index) * rowHeight, height: rowHeight }}
          >
            {children(item, shownKeys[index] === tabStop)}
          </li>
        ))}
      </ul>
    </div>
  );
}

/** Up and down lead from row to row. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const row = (event.target as HTMLElement).closest('li');
  const neighbour =
    event.key === 'ArrowDown' ? row?.nextElementSibling : event.key === 'ArrowUp' ? row?.previousElementSibling : null;
  const target = neighbour?.querySelector('button');
  if (!target) return;
  event.preventDefault();
  target.focus();
}
