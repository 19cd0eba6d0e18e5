/*
 * Checks what `openExternal` opens, only shows in its folder, or refuses. The platform's calls are
 * replaced by ones that add a line to `opened`, while the files are real ones in a temporary
 * folder that also serves as the home folder.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';

const { opened, home } = vi.hoisted(() => ({ opened: [] as string[], home: { path: '' } }));

vi.mock('../../platform', () => ({
  system: {
    openAddress: async (url: string) => void opened.push(`address ${url}`),
    openPath: async (path: string) => void opened.push(`open ${path}`),
    showInFolder: async (path: string) => void opened.push(`show ${path}`),
  },
}));
vi.mock('./system-info', () => ({ getHomePath: () => home.path }));

import { openExternal } from './open-external';

const folder = mkdtempSync(join(tmpdir(), 'kavu-open-'));
home.path = folder;
const file = (name: string, content = 'text', mode = 0o644) => {
  const path = join(folder, name);
  writeFileSync(path, content);
  // Set separately, because the umask would otherwise alter the mode.
  chmodSync(path, mode);
  return path;
};

beforeEach(() => void opened.splice(0));
afterAll(() => rmSync(folder, { recursive: true }));

test.each(['https://kavu.example/a', 'HTTP://kavu.example', 'mailto:a@b.c'])('%s opens as an address', async (url) => {
  await openExternal(url);
  expect(opened).toEqual([`address ${url}`]);
});

// A `file:` address is refused although a plain path to a document opens. Network shares are
// refused in both spellings, and so is a blank text.
test.each([
  'file:///etc/passwd',
  'javascript:alert(1)',
  'ms-settings:x',
  'smb://host/x',
  '\\\\host\\share\\a.txt',
  '//host/share',
  ' ',
])('%s is refused', async (url) => {
  await expect(openExternal(url)).rejects.toThrow();
  expect(opened).toEqual([]);
});

test('documents and folders open, also from the home folder', async () => {
  const invoice = file('Invoice.pdf');
  // The execute bit alone does not stop a text file; `run` and `notes.v2` below carry it too and
  // are only shown.
  const shared = file('from-usb.txt', 'every file there is executable', 0o755);
  // A folder opens even when its name ends like a script's, unlike `Game.app` in the next test.
  mkdirSync(join(folder, 'next.js'));
  for (const path of [invoice, shared, '~/Invoice.pdf', '~', join(folder, 'next.js')]) await openExternal(path);
  const paths = [invoice, shared, invoice, folder, join(folder, 'next.js')];
  // Trailing slashes are ignored, so either form of the home folder passes.
  expect(opened.map((path) => path.replace(/\/$/, ''))).toEqual(paths.map((path) => `open ${path}`));
});

test('what could run is only shown', async () => {
  mkdirSync(join(folder, 'Game.app'));
  const script = file('run', 'echo', 0o755);
  // The link's own name looks like a document, so this passes only if its target is examined.
  symlinkSync(script, join(folder, 'Letter.pdf'));
  // A harmless ending on something that is not a regular file.
  symlinkSync('/dev/null', join(folder, 'endless.txt'));
  // The endings also cover capitals after a second extension and a trailing space.
  const programs = [
    file('Invoice.pdf.EXE'),
    file('setup.msi '),
    file('tool.sh'),
    file('start.desktop'),
    file('notes.v2', '#!/bin/sh', 0o755),
    script,
    join(folder, 'Letter.pdf'),
    join(folder, 'Game.app'),
    join(folder, 'endless.txt'),
  ];
  for (const path of programs) await openExternal(`${path}`);
  // The path shown is the one given, so for a link it is the link and not its target.
  expect(opened).toEqual(programs.map((path) => `show ${path}`));
});

test('what does not exist fails with the system’s text', async () => {
  await expect(openExternal(join(folder, 'gone.txt'))).rejects.toThrow('no such file');
});
