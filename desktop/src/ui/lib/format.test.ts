import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  fileExtension,
  formatCompactAge,
  formatFileSize,
  formatMachineLabel,
  formatRelativeTime,
  formatTimeAgo,
  shortPathLabel,
} from './format';

const NOW = Date.UTC(2024, 4, 20, 12);
beforeEach(() => vi.useFakeTimers({ now: NOW }));
afterEach(() => vi.useRealTimers());

test.each([
  [fileExtension, ['Makefile', ''], ['a.tar.GZ', 'gz']],
  [formatFileSize, [1023, '1023 B'], [1536, '2 KB'], [1.5 * 1024 * 1024, '1.5 MB']],
  [
    formatMachineLabel,
    [' ', 'Unknown'],
    ['my-studio-3FA9', 'my-studio (3FA9)'],
    ['laptop-abc', 'laptop-abc'],
    ['-abcd', '-abcd'],
  ],
  [shortPathLabel, ['C:\\Users\\me\\proj', '…/me/proj'], ['/', '/'], ['/srv', 'srv'], ['', undefined]],
] as [(value: never) => unknown, ...[unknown, unknown][]][])('%o', (format, ...cases) => {
  for (const [value, text] of cases) expect(format(value as never)).toBe(text);
});

test.each([
  [-30, 'now', 'just now', 'just now'],
  [59, 'now', 'just now', 'just now'],
  [90, '1m', '1m ago', '1m'],
  [59 * 60, '59m', '59m ago', '59m'],
  [25 * 3600, '1d', '1d ago', '1d'],
  // The date in the reader's own language and time zone.
  [7 * 86_400, '7d', '7d ago', expect.stringMatching(/1[234]/)],
])('%i seconds ago', (seconds, compact, ago, relative) => {
  const time = NOW - seconds * 1000;
  expect([formatCompactAge(time), formatTimeAgo(time)]).toEqual([compact, ago]);
  expect(formatRelativeTime(new Date(time).toISOString(), { shortDate: true })).toEqual(relative);
});
