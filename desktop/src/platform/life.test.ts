/*
 * Tests the start and the end of the application with real processes. The fixture is built once,
 * then each test starts it with a user data folder of its own and follows it by what it prints and
 * by its exit code. Every started process is remembered, so that the clean-up can kill what a
 * failed test left behind. On Linux the process list also shows whether a browser has outlived its
 * application.
 */
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { removeProfile } from './remove-profile';

const root = fileURLToPath(new URL('../../..', import.meta.url));
/** Inside the project, where the program finds its packages; two runs at once do not share it. */
const output = join(root, `dist/life-test-${process.pid}`);
const folder = mkdtempSync(join(tmpdir(), 'kavu-life-'));
const programs: ChildProcessWithoutNullStreams[] = [];
/** On a busy machine a browser takes longer than ten seconds to start, and each test starts several in turn. */
const START_MS = 30_000;
vi.setConfig({ testTimeout: 120_000 });

beforeAll(async () => {
  const entry = fileURLToPath(new URL('./life.fixture.ts', import.meta.url));
  // Plain Node runs the fixture, so its TypeScript has to be bundled first.
  await build({
    configFile: false,
    root,
    logLevel: 'error',
    build: { ssr: entry, outDir: output, emptyOutDir: true, target: 'node20' },
  });
  writeFileSync(join(folder, 'index.html'), '<title>Test</title>');
});

afterAll(async () => {
  // The processes go first, since they may still write into the folders that are removed next.
  for (const program of programs) program.kill('SIGKILL');
  rmSync(output, { recursive: true, force: true });
  await removeProfile(folder);
});

/**
 * Starts with the same data name share one user data folder and so compete for the same place.
 */
function start(data: string, ...args: string[]) {
  const env = {
    ...process.env,
    KAVU_USER_DATA: join(folder, data),
    KAVU_HEADLESS: '1',
    KAVU_TEST_PAGE: join(folder, 'index.html'),
  };
  const program = spawn(process.execPath, [join(output, 'life.fixture.js'), ...args], { env });
  programs.push(program);
  let printed = '';
  for (const stream of [program.stdout, program.stderr]) {
    stream.on('data', (text) => {
      printed += text;
    });
  }
  // 'close' comes after both streams have ended, so the output is complete by then. The code is
  // null when a signal ended the process.
  const ended = new Promise<number | null>((resolve) => program.on('close', resolve));
  // Searches all that was printed since the start, so a text that came before the call counts too.
  const says = (text: string) => vi.waitFor(() => expect(printed).toContain(text), { timeout: START_MS });
  return { program, ended, says, output: () => printed };
}

/** Command lines of all processes that work with this user data. */
function processesOf(data: string): string[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map((id) => {
      try {
        return readFileSync(`/proc/${id}/cmdline`, 'utf8');
      } catch {
        // A process can end between the listing and the reading; the empty line is filtered out
        // below.
        return '';
      }
    })
    .filter((line) => line.includes(join(folder, data)));
}

it('hands a second start to the first, holds a quit back once and leaves nothing running', async () => {
  const first = start('one');
  await first.says('ready');
  const second = start('one', 'kavu://sessions');
  expect(await second.ended).toBe(0);
  // The exact match also shows that the refused start never reached 'ready'.
  expect(second.output()).toBe('refused\n');
  await first.says('second kavu://sessions');

  first.program.kill('SIGTERM');
  // Started without waiting for the first to end, so that it meets the quit under way.
  const third = start('one');
  expect(await first.ended).toBe(0);
  // The fixture refuses the first request and asks again after 20 ms, so a single signal is enough
  // for both lines.
  expect(first.output()).toMatch(/held\nquit\n$/);
  // A start during the quit waits for its end and takes the place.
  await third.says('ready');
  third.program.kill('SIGTERM');
  expect(await third.ended).toBe(0);
  if (process.platform === 'linux') expect(processesOf('one')).toEqual([]);
});

it('starts again after it was killed at any moment, and its browser goes with it', async () => {
  // The moments in milliseconds spread over the start, so that the kill meets it at different
  // stages. SIGKILL leaves the program no chance to put anything away.
  for (const moment of [0, 60, 120, 240, 480]) {
    const program = start('two');
    await delay(moment);
    program.program.kill('SIGKILL');
    await program.ended;
  }
  const last = start('two');
  await last.says('ready');
  last.program.kill('SIGKILL');
  // The browser may need a moment to notice the end, hence the repeated look.
  if (process.platform === 'linux') await vi.waitFor(() => expect(processesOf('two')).toEqual([]), { timeout: 15_000 });
});

it.skipIf(process.platform === 'win32')(
  "starts again after a crash when the computer's name has changed, or the user's own browser has the old number",
  async () => {
    // Browsers know each other by this name.
    const ownBrowser = join(folder, 'chrome');
    // A copy of Node under a browser's name stands for the user's own browser and does nothing but
    // stay alive.
    copyFileSync(process.execPath, ownBrowser);
    const own = spawn(ownBrowser, ['-e', 'setInterval(() => {}, 1000)']);
    programs.push(own);
    const profile = join(folder, 'three', 'window');
    mkdirSync(profile, { recursive: true });
    // The first lock names another computer, the second this one with the number of a living
    // process that does not use the profile. Neither may keep the application from starting.
    for (const left of ['name-from-before-1', `${hostname()}-${own.pid}`]) {
      // This throws if a lock is still there, so the second round also needs the first to have
      // left none.
      symlinkSync(left, join(profile, 'SingletonLock'));
      const program = start('three');
      await program.says('ready');
      program.program.kill('SIGTERM');
      expect(await program.ended).toBe(0);
    }
    // Both values are null only while the process runs: it was not taken for a leftover and
    // killed.
    expect(own.exitCode ?? own.signalCode).toBeNull();
  },
);
