/*
 * Tests the record of started programs against real files and a real child process. A temporary
 * folder takes the place of the application's data folder, and each `open()` makes a fresh reader
 * without cached records, as a new run would. The second test follows a program from its start
 * through recognition by command line to its forced end.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';

/**
 * The mock factory is lifted above ordinary statements, so what it uses must be hoisted too. The
 * getter reads the folder late, after it has been created below.
 */
const world = vi.hoisted(() => ({ folder: '' }));
vi.mock('../../platform', async () => ({
  app: {
    get userDataFolder() {
      return world.folder;
    },
  },
  processes: (await import('../../platform/processes')).processes,
}));
world.folder = mkdtempSync(join(tmpdir(), 'kavu-processes-'));
afterAll(() => rmSync(world.folder, { recursive: true }));

const { startChildProgram } = await import('./child-program');
const { isPidAlive, terminatePid } = await import('./process-end');
const { isRecordedProgram, openProcessFile } = await import('./process-file');

const path = join(world.folder, 'test.json');
const open = () =>
  openProcessFile<{ pid: number; accountId: string; cliPath?: string }>({
    name: 'test.json',
    tag: '[test]',
    key: 'accountId',
    isComplete: () => true,
  });

test('what is written down is found by the next run; damage is left out', () => {
  const file = open();
  expect(file.all()).toEqual([]);
  file.set({ pid: 7, accountId: 'a', cliPath: '/a.js' });
  file.set({ pid: 8, accountId: 'b' });
  file.delete('a');
  const [good] = open().all();
  expect(good).toEqual({ pid: 8, accountId: 'b' });

  // A `pid` given as text and a null entry are dropped; the third stays, along with its unknown
  // field.
  writeFileSync(path, JSON.stringify([{ pid: '9', accountId: 'c' }, null, { ...good, later: 1 }]));
  expect(open().all()).toEqual([{ ...good, later: 1 }]);
  // The first text parses but is no array, the second doesn't parse. Both make `read` replace the
  // file with an empty list.
  for (const damaged of ['{"pid": 8}', '[{']) {
    writeFileSync(path, damaged);
    expect(open().all()).toEqual([]);
    expect(readFileSync(path, 'utf8')).toBe('[]');
  }
});

test('a program is known by its script and ends even when it ignores the request', async () => {
  const cliPath = join(world.folder, 'a script.mjs');
  writeFileSync(cliPath, 'process.on("SIGTERM", () => {}); console.log("ready"); setInterval(() => {}, 1000);');
  const child = await startChildProgram(
    { command: process.execPath, args: [cliPath], env: process.env },
    { missing: 'missing' },
  );
  // The script prints only after it has installed its SIGTERM handler; a signal sent sooner could
  // end it without SIGKILL.
  await new Promise((resolve) => child.stdout?.once('data', resolve));
  const pid = child.pid!;
  expect(isRecordedProgram({ pid, cliPath }, 'bridge')).toBe(true);
  expect(isRecordedProgram({ pid, cliPath: `${cliPath}.old` }, 'bridge')).toBe(false);
  expect(isRecordedProgram({ pid: process.pid, cliPath }, 'bridge')).toBe(false);
  expect(await terminatePid('[test]', pid, 'a stubborn program', 200)).toBe(true);
  expect(isPidAlive(pid)).toBe(false);
  expect(isRecordedProgram({ pid, cliPath }, 'bridge')).toBe(false);
});

test('a program that does not exist is named in the failure', async () => {
  const start = startChildProgram({ command: '/no/such/program', args: [], env: {} }, { missing: 'No such bridge' });
  await expect(start).rejects.toThrow('No such bridge');
});
