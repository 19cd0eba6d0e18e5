/** The built application as a process of its own: fresh folders, its real window, driven from outside. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { connect, type Page } from 'puppeteer-core';
import { removeProfile } from '../desktop/src/platform/remove-profile';
import type { DesktopBridge } from '../desktop/src/shared/bridge';
import { type LocalService, startService } from '../service';

const root = join(import.meta.dirname, '..');

/** What the page sees; for scripts that run in it. */
export type PageScope = typeof globalThis & { desktopBridge: DesktopBridge };

export interface Desk {
  /** Holds the home folder and the user data; kept over several starts, removed by its maker. */
  readonly folder: string;
  readonly userData: string;
  readonly home: string;
  /** Applications started here that still run. */
  readonly running: Set<Application>;
  /** Ends what a failed test has left running, and deletes the folder. */
  remove(): Promise<void>;
}

export function createDesk(): Desk {
  const folder = mkdtempSync(join(tmpdir(), 'kavu-desk-'));
  const running = new Set<Application>();
  return {
    running,
    folder,
    userData: join(folder, 'data'),
    home: join(folder, 'home'),
    async remove() {
      await Promise.all([...running].map((application) => application.quit()));
      await removeProfile(folder);
    },
  };
}

export interface Application {
  readonly process: ChildProcess;
  /** The exit code; null when a signal ended it. */
  readonly ended: Promise<number | null>;
  /** All that it has printed. */
  output(): string;
  /** The window's page, once its bridge is there. Fails when the application ends first. */
  page(): Promise<Page>;
  /** Asks it to quit and waits until it has. */
  quit(): Promise<number | null>;
  kill(): Promise<void>;
}

export interface StartOptions {
  backendUrl: string;
  args?: string[];
  environment?: NodeJS.ProcessEnv;
}

export function startApplication(desk: Desk, { backendUrl, args = [], environment }: StartOptions): Application {
  const child = spawn(process.execPath, [join(root, 'dist/main/bootstrap.js'), ...args], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      HOME: desk.home,
      USERPROFILE: desk.home,
      KAVU_USER_DATA: desk.userData,
      KAVU_HEADLESS: '1',
      KAVU_TEST_BROWSER_PORT: '0',
      CORVESSA_BACKEND_URL: backendUrl,
      ...environment,
    },
  });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      output += text;
    });
  }
  const ended = once(child, 'close').then(([code]) => code as number | null);

  const until = async <Value>(look: () => Value | Promise<Value>): Promise<NonNullable<Value>> => {
    for (;;) {
      const found = await look();
      if (found) return found;
      if (!desk.running.has(application)) throw new Error(`The application ended:\n${output}`);
      await delay(20);
    }
  };

  const application: Application = {
    process: child,
    ended,
    output: () => output,
    async page() {
      // Joining in while the window is still being made would halt it.
      const page = await until(async () => {
        const browserURL = browserAddress(desk);
        if (!browserURL || !(await hasPage(browserURL))) return null;
        // It may still be the browser of an earlier run, which is just being ended.
        const pages = await connect({ browserURL, defaultViewport: null })
          .then((browser) => browser.pages())
          .catch(() => []);
        return pages.find((open) => open.url().startsWith('file:'));
      });
      await until(() => page.evaluate(() => 'desktopBridge' in globalThis).catch(() => false));
      return page;
    },
    quit() {
      child.kill('SIGTERM');
      return ended;
    },
    async kill() {
      child.kill('SIGKILL');
      await ended;
    },
  };
  desk.running.add(application);
  void ended.then(() => desk.running.delete(application));
  return application;
}

/** The window of an application that nobody has signed in to, beside a service of its own. */
export async function openWindow(environment?: NodeJS.ProcessEnv) {
  const service = await startService({ quiet: true, pace: 0 });
  const desk = createDesk();
  const page = await startApplication(desk, { backendUrl: service.url, environment }).page();
  const close = async () => {
    await desk.remove();
    await service.close();
  };
  return { service, desk, page, close };
}

/** Signs in to an account of the service by e-mail code, as the sign-in screen does. */
export async function signIn(page: Page, { control }: LocalService, email: string): Promise<void> {
  await page.evaluate((to) => (globalThis as PageScope).desktopBridge.auth.sendEmailCode(to), email);
  const result = await page.evaluate(
    (...answer) => (globalThis as PageScope).desktopBridge.auth.verifyEmailCode(...answer),
    email,
    control.lastCode(email) ?? '',
  );
  if (!result.success) throw new Error(`Cannot sign in: ${result.error}`);
  // From now on nothing that happens elsewhere is missed.
  const account = control.accounts().find((one) => one.email === email);
  await control.streamOpened(account?.userId ?? '');
}

/** Presses a button by its accessible name. */
export const press = (page: Page, name: string): Promise<void> =>
  page.locator(`::-p-aria([name="${name}"][role="button"])`).click();

/** Writes a first prompt on the start card, which has the focus, and sends it once an agent and a folder are chosen. */
export async function startSession(page: Page, prompt: string): Promise<void> {
  await page.waitForFunction(() => document.activeElement instanceof HTMLTextAreaElement);
  await page.keyboard.type(prompt);
  await press(page, 'Send: Start');
}

/** The window's browser writes down its port; the file may still be an earlier one's. */
function browserAddress({ userData }: Desk): string | null {
  const file = join(userData, 'window', 'DevToolsActivePort');
  return existsSync(file) ? `http://127.0.0.1:${readFileSync(file, 'utf8').split('\n')[0]}` : null;
}

async function hasPage(address: string | null): Promise<boolean> {
  const reply = address && (await fetch(`${address}/json/list`).catch(() => null));
  if (!reply) return false;
  return ((await reply.json()) as { url: string }[]).some(({ url }) => url.startsWith('file:'));
}
