/*
 * Checks the page numbers on offer, the short forms of figures, and the exported CSV by exact
 * expected strings. All cases call pure functions with fixed input, so no page is rendered and no
 * service is asked.
 */
import { expect, test } from 'vitest';
import { paginationItems } from '../../shared/pagination-items';
import { csvCell, usageCsv } from './usage-csv';
import { formatCallCost, formatLatency, formatTokenVolume } from './usage-format';

// Each expected row has seven entries, a gap counting as one. Whatever is not a number is read as
// a gap.
test.each([
  [1, 10, '1 2 3 4 5 … 10'],
  [5, 10, '1 … 4 5 6 … 10'],
  [7, 10, '1 … 6 7 8 9 10'],
  [7, 7, '1 2 3 4 5 6 7'],
])('page %i of %i offers %s', (current, count, shown) => {
  const items = paginationItems(current, count);
  expect(items.map((item) => (typeof item === 'number' ? item : '…')).join(' ')).toBe(shown);
});

test('figures keep a readable length', () => {
  // The values sit on both sides of each limit: 999 stays plain and 1000 changes its unit.
  expect([999, 1000, 1_500_000].map(formatTokenVolume)).toEqual(['999', '1.0K', '1.5M']);
  expect([999, 1000].map(formatLatency)).toEqual(['999 ms', '1.0 s']);
  expect([0, 0.00005, 0.25].map(formatCallCost)).toEqual(['$0.0000', '<$0.0001', '$0.2500']);
});

test('an exported text can neither run as a formula nor leave its cell', () => {
  // A leading space does not hide the sign in ' -2', whereas the number -3 gets no apostrophe.
  expect(['=1+1', ' -2', 'say "hi", Ada', -3].map(csvCell)).toEqual([
    '"\'=1+1"',
    '"\' -2"',
    '"say ""hi"", Ada"',
    '"-3"',
  ]);
  // Provider and thread title are left out on purpose, so the row must show their fallbacks.
  const call = {
    call_id: 'c',
    completed_at: '2025-03-05T14:07:09Z',
    model_id: 'maker/large',
    source_type: 'platform',
    input_tokens: 12000,
    cache_read_tokens: 0,
    output_tokens: 5,
    duration_ms: 10,
    cost_usd: 1,
    thread_id: 't',
  };
  // Every row ends in a newline, so splitting one call's export leaves an empty third part.
  const [head, row, end] = usageCsv([call]).split('\n');
  expect(head).toMatch(/^\uFEFF"Date","Model"/);
  expect(row).toContain('"large","—","Credits","12000","0","5","10 ms","$1.0000","Conversation"');
  expect(end).toBe('');
});
