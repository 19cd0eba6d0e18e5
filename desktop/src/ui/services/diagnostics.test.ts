import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { reportHandled } from '../../shared/report-handled';
import type { UiDiagnosticReport } from '../../shared/types';
import { overrideBridge } from './desktop-bridge';
import { installErrorReporting, reportUiError } from './diagnostics';

const reports: UiDiagnosticReport[] = [];
const written = vi.fn();
const page = new EventTarget();
const undo: (() => void)[] = [];

beforeEach(() => {
  reports.length = 0;
  vi.stubGlobal('window', page);
  // Must come before `installErrorReporting`, which keeps the `console.error` it finds and passes
  // every call on to it.
  vi.spyOn(console, 'error').mockImplementation(written);
  undo.push(overrideBridge({ reportDiagnostic: async (report) => void reports.push(report) }), installErrorReporting());
});
afterEach(() => {
  // Undone in reverse, so the hooks go before the bridge they report to; `splice(0)` also empties
  // the list for the next test.
  for (const step of undo.splice(0).reverse()) step();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('one fault is one report, without its text', () => {
  const error = Object.assign(new TypeError('Ada owes 3'), { status: 503 });
  reportHandled(error, 'desktop/src/ui/store/x:1');
  console.error('[x] failed:', error);
  expect(reports).toMatchObject([
    { event: 'handled_error', name: 'TypeError', source: 'desktop/src/ui/store/x:1', status: 503 },
  ]);
  expect(JSON.stringify(reports)).not.toContain('Ada');
  expect(written).toHaveBeenCalledWith('[x] failed:', error);
});

test('a failed render is also what the console says of it; what nobody caught is told as such', () => {
  // Status 99 lies outside 100 to 599 and is left out of the report.
  const error = Object.assign(new Error('x'), { status: 99 });
  error.stack = 'Error: x';
  reportUiError('react_error', error);
  // The same error counts again, because `react_error` and `console_error` are remembered as
  // different kinds.
  console.error(error);
  page.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: 'text' }));
  expect(reports.map(({ event }) => event)).toEqual(['react_error', 'console_error', 'unhandled_rejection']);
  expect(reports[0]!.status).toBeUndefined();
  // An error that came without a stack is placed where it was reported.
  expect(reports[0]!.frames?.length).toBeGreaterThan(0);
});
