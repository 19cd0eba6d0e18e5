/** The application's window: an application window of the browser, without its address bar and tabs. */
import { constants } from 'node:os';
import type { Protocol } from 'devtools-protocol';
import { errorText } from '../shared/error-text';
import { reportHandled } from '../shared/report-handled';
import { setAppearance } from './appearance';
import { joinBroadcasts } from './bridge';
import { dialogs } from './dialogs';
import { quit } from './life';
import { listeners } from './listeners';
import { type BrowserPage, browserPage } from './page';
import type { AgentMessage } from './page-messages';
import type { DesktopWindow, WindowOptions } from './types';
import { FIRST_SIZE, takeBrowser } from './window-browser';
import { windowFocused } from './window-focus';

/** After a window was made too small, it is left alone while it still changes. */
const SETTLED_MS = 300;

/**
 * What stays inside the platform code: the page with its full interface, and the answers of its
 * menus, each with the id it belongs to.
 */
interface OpenWindow {
  page: BrowserPage;
  menuClosed: ReturnType<typeof listeners<{ id: number; choice: number | null }>>;
}

/**
 * An entry lives from createWindow to close, so a window that is found here is still open. The map
 * keeps the order of insertion, which openWindow relies on.
 */
const openWindows = new Map<DesktopWindow, OpenWindow>();

/**
 * Without an argument the window opened last is taken. It throws both for a window that is closed
 * and when none is open, so callers never get a dead page.
 */
export function openWindow(window?: DesktopWindow): OpenWindow {
  const open = window ? openWindows.get(window) : [...openWindows.values()].at(-1);
  if (!open) throw new Error('The application window is not available');
  return open;
}

/**
 * Returns at once, while the browser may still be starting. Whatever needs the browser awaits the
 * shared promise `opening`, so the window can be used straight away and its calls take effect
 * later.
 */
export function createWindow(options: WindowOptions): DesktopWindow {
  const opening = takeBrowser();
  const closed = listeners();
  const menuClosed = listeners<{ id: number; choice: number | null }>();
  let isOpen = true;
  let isMinimized = false;
  let bounds = { x: 0, y: 0, width: options.width, height: options.height };
  let growing: NodeJS.Timeout | undefined;

  const page = browserPage({
    attached: opening.then(({ browser, session, targetId }) => ({
      connection: browser.connection,
      session,
      frameId: targetId,
    })),
    bridgeScript: options.bridgeScript,
    onWatch,
  });
  const leaveBroadcasts = joinBroadcasts(page);

  function onWatch(message: Exclude<AgentMessage, { kind: 'open' | 'context-menu' }>): void {
    if (message.kind === 'focus') windowFocused.tell();
    else if (message.kind === 'appearance') setAppearance(message.dark);
    else if (message.kind === 'menu-closed') menuClosed.tell(message);
    else if (message.kind === 'visibility') void readState();
    else {
      // Each change of size starts the wait again, so the minimum is applied only 300 ms after the
      // last one and does not fight somebody who is still dragging. The timer does not keep the
      // process alive.
      bounds = message.bounds;
      clearTimeout(growing);
      growing = setTimeout(keepMinimum, SETTLED_MS);
      growing.unref();
    }
  }

  async function setBounds(wanted: Protocol.Browser.Bounds): Promise<void> {
    try {
      const { browser, targetId } = await opening;
      const { windowId } = await browser.connection.send('Browser.getWindowForTarget', { targetId });
      await browser.connection.send('Browser.setWindowBounds', { windowId, bounds: wanted });
    } catch (error) {
      // Once the window is closed, its connection may be gone too, so a failure then is expected
      // and stays silent.
      if (isOpen) reportHandled(error);
    }
  }

  function keepMinimum(): void {
    // Each side is raised on its own: with a minimum of 900 by 600, a window of 700 by 800 becomes
    // 900 by 800. A size that already fits sends nothing, so the change made here does not lead to
    // another.
    if (isMinimized || (bounds.width >= options.minWidth && bounds.height >= options.minHeight)) return;
    const { minWidth, minHeight } = options;
    void setBounds({ width: Math.max(bounds.width, minWidth), height: Math.max(bounds.height, minHeight) });
  }

  async function readState(): Promise<void> {
    try {
      const { browser, targetId } = await opening;
      const state = await browser.connection.send('Browser.getWindowForTarget', { targetId });
      isMinimized = state.bounds.windowState === 'minimized';
    } catch (error) {
      if (isOpen) reportHandled(error);
    }
  }

  async function bringToFront(): Promise<void> {
    try {
      const { session } = await opening;
      await session.send('Page.bringToFront');
    } catch (error) {
      if (isOpen) reportHandled(error);
    }
  }

  /** Whoever closes the one window wants the application to end, on every system. */
  function close(): void {
    // Several paths lead here: the detached page, the end of the browser and a failed start. The
    // first one wins, so listeners are told once and quit is called once. The flag falls before
    // the listeners run, so they already see the window as destroyed.
    if (!isOpen) return;
    isOpen = false;
    clearTimeout(growing);
    leaveBroadcasts();
    openWindows.delete(window);
    closed.tell();
    quit();
  }

  async function follow(): Promise<void> {
    const { browser, sessionId, targetId } = await opening;
    const { connection, ended } = browser;
    // Both listeners are in place before discovery is switched on, so no event that it brings is
    // missed.
    connection.on('Target.detachedFromTarget', (detached) => {
      if (detached.sessionId === sessionId) close();
    });
    connection.on('Target.targetCrashed', (crash) => {
      if (crash.targetId === targetId) page.processGone(crash.status, crash.errorCode);
    });
    try {
      await connection.send('Target.setDiscoverTargets', { discover: true });
    } catch (error) {
      // Somebody may close the window as soon as it shows.
      if ((await ended).code !== 0) throw error;
      return close();
    }
    const { width, height } = options;
    // The browser was started with 1200 by 800, so only another size needs a call.
    if (width !== FIRST_SIZE.width || height !== FIRST_SIZE.height) void setBounds({ width, height });
    if (options.icon) page.setIcon(options.icon);
    const { code, signal } = await ended;
    // If the page was detached first, close has already run and the exit code no longer counts as
    // a failure. Without an exit code the signal gives the number: SIGKILL is told as 'killed'
    // with 9.
    if (isOpen && code !== 0) {
      const exitCode = code ?? (signal ? constants.signals[signal] : -1);
      page.processGone(signal === 'SIGKILL' ? 'killed' : 'crashed', exitCode);
    }
    // Comes after the crash is told, so listeners for failures hear of it before those for
    // closing.
    close();
  }

  const window: DesktopWindow = {
    page,
    isDestroyed: () => !isOpen,
    isMinimized: () => isMinimized,
    restore() {
      // Set without waiting for the browser, so a second show right afterwards does not restore
      // again.
      isMinimized = false;
      void setBounds({ windowState: 'normal' });
    },
    show() {
      if (isMinimized) window.restore();
      void bringToFront();
    },
    focus: () => void bringToFront(),
    bounds: () => bounds,
    // An application window of the browser has no menu bar, and its title bar is the system's own.
    setMenuBarVisible: () => undefined,
    setTitleBarOverlay: () => undefined,
    onClosed: (listener) => closed.add(listener),
    push: (channel, payload) => page.push(channel, payload),
  };
  // Entered before the browser is there, so openWindow finds the window as soon as createWindow
  // returns.
  openWindows.set(window, { page, menuClosed });

  follow().catch(async (error) => {
    reportHandled(error);
    const message = errorText(error);
    console.error('[window] The window could not be opened:', message);
    // The dialog is awaited before close, because close ends the application and the message would
    // go with it.
    if (isOpen) await dialogs.showError({ title: 'Kavu', message: 'Kavu could not open its window.', detail: message });
    close();
  });
  return window;
}
