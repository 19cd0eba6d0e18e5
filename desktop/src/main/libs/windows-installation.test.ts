/*
 * Checks against real files when a start of the app counts as falling into an installation. Each
 * test gets a temporary folder of its own, which plays the parent of the installation folder and
 * is removed afterwards.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { isWindowsInstallationInProgress } from './windows-installation';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kavu-install-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test('only a packaged start on Windows heeds the marker beside the installation folder', () => {
  const executable = join(folder, 'Kavu', 'Kavu.exe');
  expect(isWindowsInstallationInProgress('win32', true, executable)).toBe(false);
  writeFileSync(join(folder, 'Kavu.installing'), '');
  expect(isWindowsInstallationInProgress('win32', true, executable)).toBe(true);
  expect(isWindowsInstallationInProgress('win32', false, executable)).toBe(false);
  expect(isWindowsInstallationInProgress('darwin', true, executable)).toBe(false);
});

test('a marker that cannot be examined counts', () => {
  // A plain file stands where the path needs a folder, so on POSIX systems the lookup fails with
  // ENOTDIR and not with ENOENT.
  writeFileSync(join(folder, 'file'), '');
  expect(isWindowsInstallationInProgress('win32', true, join(folder, 'file', 'Kavu', 'Kavu.exe'))).toBe(true);
});
