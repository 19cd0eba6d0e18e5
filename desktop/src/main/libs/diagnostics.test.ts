import { beforeEach, expect, test, vi } from 'vitest';
import type { PageFailure, WindowPage } from '../../platform/types';
import { installWindowDiagnostics, reportDiagnostic, setDiagnosticReporter } from './diagnostics';

vi.mock('../../platform', () => ({ fileLog: { error: () => {} } }));

const report = vi.fn();
beforeEach(() => {
  report.mockReset();
  setDiagnosticReporter(report);
});

test('only known fields leave, and nested ones are vetted again', () => {
  const occurredAt = '2026-01-02T03:04:05.006Z';
  const details = {
    message: 'private',
    status: 502,
    name: 'Error',
    code: undefined,
    network_causes: [{ code: 'ECONNRESET', address: '10.0.0.1' }, 'x'],
    dns_probe: { lookup: 'ok', resolve4: 'ESECRET', elapsed_ms: 12, host: 'private' },
  };
  reportDiagnostic('api_request_failed', details, occurredAt);
  expect(report.mock.calls).toEqual([
    [
      'api_request_failed',
      {
        name: 'Error',
        status: 502,
        network_causes: [{ code: 'ECONNRESET' }],
        dns_probe: { lookup: 'ok', resolve4: 'other', elapsed_ms: 12 },
      },
      undefined,
      occurredAt,
    ],
  ]);
  report.mockImplementation(() => {
    throw new Error('full');
  });
  expect(() => reportDiagnostic('handled_error', {})).not.toThrow();
});

test.each<[string, PageFailure, unknown[] | undefined]>([
  [
    'a failed load',
    { kind: 'load-failed', errorCode: -6, isMainFrame: true },
    ['page_load_failed', { error_code: -6 }],
  ],
  ['a load that another one replaced', { kind: 'load-failed', errorCode: -3, isMainFrame: true }, undefined],
  ['a failed frame', { kind: 'load-failed', errorCode: -6, isMainFrame: false }, undefined],
  [
    'a crashed page',
    { kind: 'process-gone', reason: 'oom', exitCode: 9 },
    ['renderer_exited', { reason: 'oom', exit_code: 9 }],
  ],
  ['a page that ended in order', { kind: 'process-gone', reason: 'clean-exit', exitCode: 0 }, undefined],
])('%s', (_, failure, reported) => {
  let fail = (_failure: PageFailure) => {};
  installWindowDiagnostics({
    onFailure: (listener: typeof fail) => {
      fail = listener;
    },
  } as unknown as WindowPage);
  fail(failure);
  expect(report.mock.lastCall?.slice(0, 2)).toEqual(reported);
});
