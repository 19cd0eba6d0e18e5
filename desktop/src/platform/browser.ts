/**
 * Starts a browser as a child of this process. It is driven over a pipe, and ends by itself as soon as that
 * pipe closes: however this process dies, no browser stays behind.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';
import { reportHandled } from '../shared/report-handled';
import { crashFolder } from './crash-reporter';
import { connectDevtools, type DevtoolsConnection } from './devtools';
import { findBrowser } from './find-browser';
import { processes } from './processes';

const CLOSING_LIMIT_MS = 3000;
const ORPHAN_LIMIT_MS = 5000;
const ATTEMPTS = 3;

const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-component-extensions-with-background-pages',
  '--disable-sync',
  '--disable-search-engine-choice-screen',
  '--hide-crash-restore-bubble',
  '--metrics-recording-only',
  '--no-pings',
  // The spare process would take its share of the start for a site that is never opened.
  '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication,GlobalMediaControls,SpareRendererForSitePerProcess',
  // The profile holds no secrets, so the browser need not ask for the credential store.
  '--password-store=basic',
  '--use-mock-keychain',
  // The window is driven from outside, so every error notes its lines; a script without them is read a second time.
  '--js-flags=--no-enable-lazy-source-positions',
];

/** What a person would be asked or told by a browser, and not by an application. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  browser: { has_seen_welcome_page: true },
};

export interface Browser {
  readonly connection: DevtoolsConnection;
  readonly ended: Promise<{ code: number | null; signal: NodeJS.Signals | null }>;
  /** Closes it in order, or by force when it does not answer. */
  close(): Promise<void>;
}

export interface BrowserOptions {
  profile: string;
  headless: boolean;
  args: string[];
  /** The first command, sent while the browser still starts. Its answer shows that the browser has come up. */
  greet?: (browser: Browser) => Promise<unknown>;
}

export async function launchBrowser(options: BrowserOptions): Promise<Browser> {
  const { greet = ({ connection }) => connection.send('Browser.getVersion') } = options;
  const program = findBrowser();
  for (let attempt = 1; ; attempt++) {
    await freeProfile(options.profile);
    prepareProfile(options.profile);
    const browser = await startBrowser(program, options);
    const answers = await greet(browser).then(
      () => true,
      () => false,
    );
    if (answers) return browser;
    // One that was killed while it started may have taken the profile a moment before, and this one with it.
    if (attempt === ATTEMPTS) throw new Error(`${program} ended at once with code ${(await browser.ended).code}`);
  }
}

async function startBrowser(program: string, { profile, headless, args }: BrowserOptions): Promise<Browser> {
  const child = spawn(
    program,
    [
      '--remote-debugging-pipe',
      `--user-data-dir=${profile}`,
      ...QUIET,
      ...(headless ? ['--headless=new', '--hide-scrollbars=false'] : []),
      // Its own sandbox cannot run as root, and then says so in a bar across the window.
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
      ...args,
    ],
    {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      env: { ...process.env, BREAKPAD_DUMP_LOCATION: crashFolder() },
      // Ctrl+C in a terminal reaches the whole group; the browser closes when the application has put all away.
      detached: process.platform !== 'win32',
    },
  );
  const ended = exitOf(child);
  await once(child, 'spawn');
  const connection = connectDevtools(child.stdio[3] as Writable, child.stdio[4] as Readable);
  return {
    connection,
    ended,
    async close() {
      void connection.send('Browser.close').catch(() => undefined);
      const force = setTimeout(() => child.kill('SIGKILL'), CLOSING_LIMIT_MS);
      await ended;
      clearTimeout(force);
    },
  };
}

function exitOf(child: ChildProcess): Browser['ended'] {
  return new Promise((resolve) => {
    child.once('exit', (code, signal) => resolve({ code, signal }));
    child.once('error', () => resolve({ code: null, signal: null }));
  });
}

function prepareProfile(profile: string): void {
  const preferences = join(profile, 'Default', 'Preferences');
  if (existsSync(preferences)) return;
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 });
  writeFileSync(preferences, JSON.stringify(PREFERENCES));
  writeFileSync(
    join(profile, 'Local State'),
    JSON.stringify({ user_experience_metrics: { reporting_enabled: false } }),
  );
}

/**
 * After this process was killed its browser needs a moment to end, and a new one would hand itself over to it.
 * The application's own lock is ours here, so whatever still holds the profile is such a remainder.
 */
async function freeProfile(profile: string): Promise<void> {
  const deadline = Date.now() + ORPHAN_LIMIT_MS;
  for (let holder = profileHolder(profile); holder; holder = profileHolder(profile)) {
    if (Date.now() > deadline) {
      process.kill(holder, 'SIGKILL');
      return;
    }
    await delay(20);
  }
}

/**
 * The process that the browser's own lock names, while it lives and is that browser. Any other lock is removed: a
 * browser that finds this computer's former name in it does not start, and one that finds the number of the user's own
 * browser there ends that one.
 */
function profileHolder(profile: string): number | null {
  const lock = join(profile, 'SingletonLock');
  try {
    const id = /\d+$/.exec(readlinkSync(lock))?.[0];
    if (id && processes.commandLineOf(Number(id)).includes(profile)) return Number(id);
    rmSync(lock, { force: true });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') reportHandled(error);
  }
  return null;
}
