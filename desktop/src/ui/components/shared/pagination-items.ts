export type PaginationItem = number | 'start-ellipsis' | 'end-ellipsis';

/** The pages to offer: the first, the last and those around the current one. */
export function paginationItems(current: number, count: number): PaginationItem[] {
  const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);
  if (count <= 7) return range(1, count);
  if (current <= 4) return [...range(1, 5), 'end-ellipsis', count];
  if (current >= count - 3) return [1, 'start-ellipsis', ...range(count - 4, count)];
  return [1, 'start-ellipsis', ...range(current - 1, current + 1), 'end-ellipsis', count];
}
