/*
 * Draws a sheet as a table that holds just the cells near the scrolled view. Scrolling or resizing
 * puts the view's place, rounded to steps, into state; from that and the summed column widths
 * follow the columns and rows to draw. Spacer columns and rows take up the room of what is left
 * out, so the scrollbars and the drawn cells stay where they would be in the full table. The first
 * row of the data becomes the sticky header.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { ScrollRegion } from '../../shared/ScrollRegion';
import type { SheetRows } from './workbook';

/**
 * In pixels. Row positions are worked out from it, so a drawn row must not grow; the cells cut
 * their text to one line.
 */
const ROW_HEIGHT = 26;
/** The view is followed in steps, so that most scroll events draw nothing anew. */
const STEP = 400;

/** Only the cells near the view are drawn: a sheet may have a million rows and thousands of columns. */
export function SheetTable({ name, rows }: { name: string; rows: SheetRows }) {
  const { view, area, follow } = useViewArea();
  const widths = useMemo(() => columnWidths(rows), [rows]);
  const numberWidth = String(rows.length).length * 8 + 20;
  /** Where each column begins, and where the last one ends. */
  const lefts = useMemo(() => {
    // One entry more than there are columns: widths of 48 and 94 give 0, 48 and 142.
    const places = [0];
    for (const width of widths) places.push(places.at(-1)! + width);
    return places;
  }, [widths]);

  const firstColumn = Math.max(
    0,
    lefts.findLastIndex((left) => left <= area.left - STEP),
  );
  // -1 means that no column begins so far to the right, and everything up to the last one is
  // drawn.
  const afterColumn = lefts.findIndex((left) => left > area.right + STEP);
  const endColumn = afterColumn < 0 ? widths.length : afterColumn;
  const leftRoom = lefts[firstColumn]!;
  const rightRoom = lefts.at(-1)! - lefts[endColumn]!;
  // Row 0 is the header, so the body starts at 1 or later. A top of 2000 gives (2000 - 400) / 26,
  // rounded down to 61.
  const firstRow = Math.max(1, Math.floor((area.top - STEP) / ROW_HEIGHT));
  const endRow = Math.min(rows.length, Math.ceil((area.bottom + STEP) / ROW_HEIGHT));

  const cells = (row: string[] | undefined, kind: 'th' | 'td') => (
    <>
      {leftRoom > 0 && <td />}
      {widths.slice(firstColumn, endColumn).map((_, index) => {
        const text = row?.[firstColumn + index] ?? '';
        const Cell = text ? kind : 'td';
        return (
          <Cell key={index} title={text} className="truncate border-r border-line px-2">
            {text}
          </Cell>
        );
      })}
      {rightRoom > 0 && <td />}
    </>
  );
  const numberLook = 'sticky left-0 bg-surface-secondary text-right pr-2 font-normal text-ink-500 tabular-nums';
  return (
    <ScrollRegion ref={view} label={name} onScroll={follow} className="min-h-0 flex-1">
      <table
        aria-rowcount={rows.length}
        className="table-fixed border-separate border-spacing-0 text-left text-sm text-ink-800"
        style={{ width: numberWidth + lefts.at(-1)! }}
      >
        <colgroup>
          <col style={{ width: numberWidth }} />
          {leftRoom > 0 && <col style={{ width: leftRoom }} />}
          {widths.slice(firstColumn, endColumn).map((width, index) => (
            <col key={index} style={{ width }} />
          ))}
          {rightRoom > 0 && <col style={{ width: rightRoom }} />}
        </colgroup>
        <thead className="sticky top-0 z-1 bg-surface-secondary">
          <tr style={{ height: ROW_HEIGHT }}>
            <th className={numberLook}>#</th>
            {cells(rows[0], 'th')}
          </tr>
        </thead>
        <tbody>
          <tr style={{ height: (firstRow - 1) * ROW_HEIGHT }} />
          {Array.from({ length: Math.max(0, endRow - firstRow) }, (_, index) => {
            // Numbers count from 1, so index 61 of the data is row 62. As the key, the number lets
            // a row keep its element when the drawn range moves, and the stripes stay with their
            // rows.
            const number = firstRow + index + 1;
            return (
              <tr
                key={number}
                aria-rowindex={number}
                style={{ height: ROW_HEIGHT }}
                className={mergeClassNames(number % 2 && 'bg-surface-secondary/60')}
              >
                <th className={numberLook}>{number}</th>
                {cells(rows[number - 1], 'td')}
              </tr>
            );
          })}
          <tr style={{ height: (rows.length - endRow) * ROW_HEIGHT }} />
        </tbody>
      </table>
    </ScrollRegion>
  );
}

/** Wide enough for most of its texts; the longest are cut. */
function columnWidths(rows: SheetRows): number[] {
  const widths: number[] = [];
  rows.forEach((row) => {
    // A row longer than those before it adds columns, which start at the least width.
    if (row && row.length > widths.length) widths.push(...Array(row.length - widths.length).fill(48));
    row?.forEach((text, index) => {
      // 10 characters give 94; from 26 on the limit of 200 holds.
      widths[index] = Math.max(widths[index]!, Math.min(200, text.length * 7 + 24));
    });
  });
  return widths;
}

function useViewArea() {
  const view = useRef<HTMLElement>(null);
  // A guess for the first drawing, until the view has been measured.
  const [area, setArea] = useState({ left: 0, right: 800, top: 0, bottom: 800 });
  const follow = () => {
    const { scrollLeft, scrollTop, clientWidth, clientHeight } = view.current!;
    const left = Math.floor(scrollLeft / STEP) * STEP;
    const top = Math.floor(scrollTop / STEP) * STEP;
    // The left edge was rounded down by less than a step, and this makes up for it: scrolled to
    // 950 in a view 600 wide, left is 800 and right 1800, past the true edge at 1550.
    const right = left + clientWidth + STEP;
    const bottom = top + clientHeight + STEP;
    // Handing back the same object lets React skip the redraw while the view stays within its
    // step.
    setArea((area) =>
      area.left === left && area.top === top && area.right === right && area.bottom === bottom
        ? area
        : { left, right, top, bottom },
    );
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: `follow` reads nothing that changes
  useLayoutEffect(() => {
    // An observer also reports once when it starts to observe, which gives the first real
    // measurement.
    const observer = new ResizeObserver(follow);
    observer.observe(view.current!);
    return () => observer.disconnect();
  }, []);
  return { view, area, follow };
}
