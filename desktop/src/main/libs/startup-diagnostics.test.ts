/*
 * Runs the desktop diagnostics against a fake platform whose settings sit in a map and whose data
 * folder is a fresh temporary one for each test. Each start loads the module anew, while settings
 * and files carry over, as between two launches of the application. Two starts without a quit
 * between them therefore play a crash. The tests read the outcome from the queue that the reporter
 * keeps in the settings.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiagnosticRecord } from '../../shared/diagnostic-reporter';

/**
 * Hoisted because the mock factory below runs before ordinary constants of this file exist.
 */
const desk = vi.hoisted(() => ({ folder: '', quit: [] as (() => void)[], settings: new Map<string, unknown>() }));

vi.mock('../../platform', () => ({
  app: {
    version: '1.0.0',
    get userDataFolder() {
      return desk.folder;
    },
    onQuit: (listener: () => void) => desk.quit.push(listener),
  },
  crashReporter: {
    // Start-up has to survive this: the marker check and the dump scan come after it.
    start: () => {
      throw new Error('not here');
    },
    get dumpFolder() {
      return join(desk.folder, 'dumps');
    },
  },
  fileLog: { error: () => {} },
  openSettingsFile: () => ({
    get: (key: string) => desk.settings.get(key),
    set: (key: string, value: unknown) => desk.settings.set(key, structuredClone(value)),
  }),
}));

const marker = () => join(desk.folder, 'diagnostic-session.json');
/**
 * Taken before a start wraps it; two starts in a row put one wrapper around the other, and
 * quitting undoes both.
 */
const logError = console.error;
/** Those of the test runner. */
const ownListeners = new Set<unknown>([
  ...process.listeners('uncaughtException'),
  ...process.listeners('unhandledRejection'),
]);

beforeEach(() => {
  desk.folder = mkdtempSync(join(tmpdir(), 'kavu-diagnostics-'));
  // Nothing listens there: every report stays in the queue.
  vi.stubEnv('CORVESSA_BACKEND_URL', 'http://127.0.0.1:9');
});

afterEach(() => {
  quit();
  vi.unstubAllEnvs();
  desk.settings.clear();
  rmSync(desk.folder, { recursive: true });
});

function quit() {
  // Emptying the list while reading it keeps the quit after each test from running a listener
  // twice.
  for (const listener of desk.quit.splice(0)) listener();
  console.error = logError;
  for (const event of ['uncaughtException', 'unhandledRejection']) {
    for (const listener of process.listeners(event as 'exit')) {
      if (!ownListeners.has(listener)) process.off(event, listener);
    }
  }
  delete (globalThis as { __kavuReportHandledError?: unknown }).__kavuReportHandledError;
}

async function start() {
  // A cached module would still be marked as initialized, and a second start would do nothing.
  vi.resetModules();
  (await import('./startup-diagnostics')).initializeDesktopDiagnostics();
}

const queued = () =>
  ((desk.settings.get('reports') ?? []) as DiagnosticRecord[]).map(({ event, code }) => [event, code]);

test('an end without a quit is reported at the next start, a clean one is not', async () => {
  await start();
  expect(existsSync(marker())).toBe(true);
  await start();
  expect(queued()).toEqual([['previous_session_unclosed', 'UNCLEAN_SHUTDOWN']]);
  quit();
  expect(existsSync(marker())).toBe(false);
  desk.settings.clear();
  await start();
  expect(queued()).toEqual([]);
});

test('a marker that was cut short is replaced, so that the check goes on', async () => {
  writeFileSync(marker(), '{"star');
  await start();
  expect(queued()).toEqual([]);
  expect(JSON.parse(readFileSync(marker(), 'utf8'))).toEqual({ started: expect.any(String) });
});

test('crash dumps are reported once, wherever they move and however many there are', async () => {
  const dump = (folder: string) => {
    mkdirSync(join(desk.folder, 'dumps', folder), { recursive: true });
    // The scan reports each of the 120 names, yet a single queued entry is expected.
    for (let number = 0; number < 120; number++) writeFileSync(join(desk.folder, 'dumps', folder, `${number}.dmp`), '');
  };
  dump('pending');
  await start();
  expect(queued()).toEqual([['native_crash', 'CRASHPAD_DUMP']]);
  quit();
  // The stored dump names stay, since they are what marks the moved files as known.
  desk.settings.delete('reports');
  // The same 120 names now lie in two folders and still count once each.
  dump('completed');
  await start();
  expect(queued()).toEqual([]);
  expect(desk.settings.get('dumps')).toHaveLength(120);
});

test('handled, logged and escaping errors are reported without their texts', async () => {
  await start();
  const { reportHandled } = await import('../../shared/report-handled');
  reportHandled(Object.assign(new Error('secret'), { code: 'EACCES' }), 'desktop/src/main/x:1');
  const escaped = Object.assign(new Error('secret'), { code: 'ELATE' });
  // The newest listener is the one that start added; calling it directly keeps the test runner's
  // own from seeing a rejection.
  process.listeners('unhandledRejection').at(-1)?.(escaped, Promise.resolve());
  expect(queued()).toEqual([
    ['handled_error', 'EACCES'],
    ['main_process_error', 'ELATE'],
  ]);
  expect(JSON.stringify(desk.settings.get('reports'))).not.toContain('secret');
  expect(desk.settings.get('reports')).toMatchObject([{ source: 'desktop/src/main/x:1' }, {}]);
});
