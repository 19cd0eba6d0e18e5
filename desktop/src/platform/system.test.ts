/*
 * Checks the error that `openAddress` gives when the system's opener fails.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { system } from './system';

it.runIf(process.platform === 'linux')('says in one sentence that nothing opens an address', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kavu-system-'));
  vi.stubEnv('KAVU_USER_DATA', folder);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const opener = join(folder, 'xdg-open');
  // Comes first on the `PATH`, so this script runs in place of a real `xdg-open`. Its own error
  // text must not reach the message, which the pattern matches from start to end.
  writeFileSync(opener, '#!/bin/sh\necho "xdg-open: 882: www-browser: not found" >&2\nexit 3\n');
  chmodSync(opener, 0o755);
  try {
    await expect(system.openAddress('https://kavu.example/')).rejects.toThrow(
      /^No program on this computer could open it\.$/,
    );
  } finally {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  }
});
