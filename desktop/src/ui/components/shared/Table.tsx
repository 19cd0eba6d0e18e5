/*
 * Draws rows as a table inside a region that scrolls, and not necessarily all at once.
 * `useShownSoFar` says which rows to render; while these are fewer than `rows`, an element one
 * pixel high stands below the table and carries the hook's `end` ref. The row count given to
 * assistive technology is that of all rows plus the header.
 */
import type { Key, ReactNode } from 'react';
import { mergeClassNames } from './mergeClassNames';
import { ScrollRegion } from './ScrollRegion';
import { useShownSoFar } from './useShownSoFar';

interface Column {
  /** Empty above a column of controls. */
  title: string;
  /** Stands at the right, digit under digit. */
  isNumber?: boolean;
}

interface TableProps<Row> {
  label: string;
  columns: readonly Column[];
  rows: readonly Row[];
  /**
   * Must differ from row to row, since it is the React key.
   */
  keyOf: (row: Row) => Key;
  /** One for each column. */
  cellsOf: (row: Row) => ReactNode[];
  /** Of the table itself: a least width, beyond which it scrolls sideways. */
  className?: string;
}

/** Records in columns. The first one names its row. */
export function Table<Row>({ label, columns, rows, keyOf, cellsOf, className }: TableProps<Row>) {
  // Header and body cells both take their classes from here by column index, so a number column is
  // right-aligned from top to bottom.
  const look = (index: number) =>
    mergeClassNames('px-3 py-2 first:pl-0 last:pr-0', columns[index]?.isNumber && 'text-right tabular-nums');
  const { shown, end } = useShownSoFar(rows);
  return (
    <ScrollRegion label={label}>
      <table
        aria-rowcount={rows.length + 1}
        className={mergeClassNames('w-full text-left text-sm text-ink-700', className)}
      >
        <thead className="text-ink-500">
          <tr>
            {columns.map(({ title }, index) =>
              title ? (
                <th key={title} scope="col" className={`${look(index)} font-medium`}>
                  {title}
                </th>
              ) : (
                <td key="controls" />
              ),
            )}
          </tr>
        </thead>
        <tbody className="divide-y divide-line border-t border-line">
          {shown.map((row) => (
            <tr key={keyOf(row)}>
              {cellsOf(row).map((cell, index) => {
                // Titles serve as keys within a row, so no two columns may share one, and only one
                // may be empty.
                const key = columns[index]?.title;
                // Index 0 is falsy: the first cell becomes the row's header, the others plain
                // cells.
                return index ? (
                  <td key={key} className={look(index)}>
                    {cell}
                  </td>
                ) : (
                  <th key={key} scope="row" className={`${look(index)} font-normal`}>
                    {cell}
                  </th>
                );
              })}
            </tr>
          ))}
        </tbody>
      </table>
      {shown.length < rows.length && <div ref={end} className="h-px" />}
    </ScrollRegion>
  );
}
