/*
 * Runs the desktop answers against real record files in a temporary home folder, with no bridge
 * and no service behind them. One test leaves a record that names a foreign process, the other
 * looks at access that a different account owns. Both write the preferences they need first, so
 * they share the home folder without building on one another.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';

const home = mkdtempSync(join(tmpdir(), 'kavu-bridge-'));
vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
afterAll(() => rmSync(home, { recursive: true }));

/**
 * Imported late: records.ts works out its paths from the home folder while loading, so the stubs
 * must come first.
 */
const { answerDesktop, disableBridge } = await import('./desktop');
const { preferences, state } = await import('./records');

/**
 * With nothing listening on port 1, the check of the bridge is refused at once. A timeout would
 * count as a slow bridge that still runs.
 */
const owner = { userId: 'ada', backendUrl: 'http://127.0.0.1:1' };
const wanted = { ...owner, enabled: true, paused: false, autoStart: false };

test('after a crash a program that has got the number of the bridge is neither taken for it nor ended', async () => {
  const other = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)']);
  try {
    await once(other, 'spawn');
    preferences.write(wanted);
    state.write({
      ...{ version: 1, user_id: owner.userId, backend_url: owner.backendUrl, status: 'running' },
      ...{ pid: other.pid!, child_pid: other.pid!, control_origin: 'http://127.0.0.1:1', control_secret: 'old' },
    });
    expect(await answerDesktop({ ...owner, action: 'status' })).toMatchObject({ enabled: true, running: false });
    expect(await answerDesktop({ ...owner, action: 'stop' })).toMatchObject({ paused: true, running: false });
    // Both null means that the process still runs.
    expect([other.exitCode, other.signalCode]).toEqual([null, null]);
  } finally {
    other.kill('SIGKILL');
  }
});

test('whoever finds background access taken by another account learns how to end it, and can', async () => {
  preferences.write(wanted);
  const ask = () => answerDesktop({ ...owner, userId: 'bo', action: 'status' });
  expect(await ask()).toMatchObject({ status: 'other-account', error: expect.stringContaining('kavu bridge stop') });
  await disableBridge();
  expect(await ask()).toMatchObject({ status: 'stopped', error: undefined });
});
