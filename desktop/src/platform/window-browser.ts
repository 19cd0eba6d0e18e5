/** The browser that shows the application's window. It starts early and is taken over when the window is made. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { reportHandled } from '../shared/report-handled';
import { type Browser, launchBrowser } from './browser';
import type { DevtoolsSession } from './devtools';
import { isPackaged, userDataFolder } from './folders';
import { closeAtEnd } from './life';
import { openOutside } from './open-outside';

/** Shown until the page itself is there: nothing but its ground, in the system's appearance. */
const SPLASH =
  '<!doctype html><title>Kavu</title><style>:root{color-scheme:light dark;background:light-dark(#FAF9F6,#21211F)}</style>';

/** A file like the page, which can then be drawn by the process that has drawn this. */
function writeSplash(folder: string): string {
  const path = join(folder, 'splash.html');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(path, SPLASH);
  return pathToFileURL(path).href;
}

/** The browser starts before anybody has said how large the window is to be. */
export const FIRST_SIZE = { width: 1200, height: 800 };

export interface WindowBrowser {
  browser: Browser;
  session: DevtoolsSession;
  sessionId: string;
  targetId: string;
}

let prepared: Promise<WindowBrowser> | null = null;

export function prepareBrowser(): void {
  prepared ??= start();
  prepared.catch(() => undefined);
}

export function takeBrowser(): Promise<WindowBrowser> {
  const taken = prepared ?? start();
  prepared = null;
  return taken;
}

const hasDisplay = () => process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

async function start(): Promise<WindowBrowser> {
  const isUnseen = process.env.KAVU_HEADLESS === '1';
  const headless = isUnseen || !hasDisplay();
  if (headless && !isUnseen) console.log('There is no display, so the window runs unseen.');
  const testPort = isPackaged ? undefined : process.env.KAVU_TEST_BROWSER_PORT;
  let page!: ReturnType<typeof mainPage>;
  const profile = join(userDataFolder(), 'window');
  const launching = launchBrowser({
    profile,
    headless,
    args: [
      `--app=${writeSplash(profile)}`,
      '--class=Kavu',
      `--window-size=${FIRST_SIZE.width},${FIRST_SIZE.height}`,
      '--allow-file-access-from-files',
      ...(testPort ? [`--remote-debugging-port=${testPort}`] : []),
    ],
    greet(starting) {
      page = mainPage(starting);
      page.catch(() => undefined);
      return followPages(starting);
    },
  });
  const forget = closeAtEnd(async () => (await launching).close());
  launching.then(({ ended }) => ended).then(forget, forget);

  const browser = await launching;
  return { browser, ...(await page) };
}

const followPages = ({ connection }: Browser) =>
  connection.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }, { exclude: true }],
  });

/** The first page is the window's. Every other one is a new window that a page or a key asked for. */
function mainPage({ connection, ended }: Browser): Promise<Omit<WindowBrowser, 'browser'>> {
  return new Promise((resolve, reject) => {
    let isFirst = true;
    connection.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const session = connection.session(sessionId);
      const isMain = isFirst;
      isFirst = false;
      if (isMain) resolve({ session, sessionId, targetId: targetInfo.targetId });
      else if (!targetInfo.url.startsWith('devtools://')) {
        void sendOutside(session, () => connection.send('Target.closeTarget', { targetId: targetInfo.targetId }));
      }
      void session.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
    });
    void ended.then(() => reject(new Error('The browser ended before its window opened')));
  });
}

/** A new window waits before its first request; that one names the address, and is never sent. */
async function sendOutside(session: DevtoolsSession, closeTarget: () => Promise<unknown>): Promise<void> {
  const close = () => void closeTarget().catch(() => undefined);
  session.on('Fetch.requestPaused', ({ request }) => {
    openOutside(request.url);
    close();
  });
  try {
    await session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
  } catch (error) {
    reportHandled(error);
  }
  // An empty window, or one of the browser's own pages, asks for nothing.
  setTimeout(close, 1000).unref();
}
