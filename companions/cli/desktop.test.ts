import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';

test('after a crash a program that has got the number of the bridge is neither taken for it nor ended', async () => {
  const home = mkdtempSync(join(tmpdir(), 'kavu-bridge-'));
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
  const { answerDesktop } = await import('./desktop');
  const { preferences, state } = await import('./records');
  const other = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)']);
  try {
    await once(other, 'spawn');
    const owner = { userId: 'ada', backendUrl: 'http://127.0.0.1:1' };
    preferences.write({ ...owner, enabled: true, paused: false, autoStart: false });
    state.write({
      ...{ version: 1, user_id: owner.userId, backend_url: owner.backendUrl, status: 'running' },
      ...{ pid: other.pid!, child_pid: other.pid!, control_origin: 'http://127.0.0.1:1', control_secret: 'old' },
    });
    expect(await answerDesktop({ ...owner, action: 'status' })).toMatchObject({ enabled: true, running: false });
    expect(await answerDesktop({ ...owner, action: 'stop' })).toMatchObject({ paused: true, running: false });
    expect([other.exitCode, other.signalCode]).toEqual([null, null]);
  } finally {
    other.kill('SIGKILL');
    rmSync(home, { recursive: true });
  }
});
