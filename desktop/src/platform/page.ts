/**
 * The page inside the window. It can be used at once; what needs the browser waits until that has started.
 * Every load makes a new document with its own message queue; the last one counts.
 */
import { readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import { reportHandled } from '../shared/report-handled';
import { encodeForPage, receiveFromPage } from './bridge';
import type { DevtoolsConnection, DevtoolsSession } from './devtools';
import { keyEvent, modifierBits } from './keys';
import { listeners } from './listeners';
import { netErrorCode } from './net-errors';
import { openOutside } from './open-outside';
import { type PageDocument, pageDocument } from './page-document';
import type { AgentMessage, DrawnMenu } from './page-messages';
import { type AllowedPages, answerRequests, PAUSED_REQUESTS } from './page-requests';
import {
  type BridgeFault,
  bridgePrelude,
  NOTICE,
  type OpenRequest,
  PAGE_BINDING,
  WATCH_BINDING,
  WATCH_WORLD,
  watchScript,
} from './page-scripts';
import { guardWorkers } from './page-workers';
import type { PageContextMenuParams, PageFailure, Sender, StandardCommand, WindowPage } from './types';

/**
 * Serves twice: a crash within this time of the last one counts as repeated, and the reload then
 * waits as long.
 */
const RELOAD_PAUSE_MS = 10_000;

export interface BrowserPage extends WindowPage {
  /**
   * Reaches the document that is open at the moment; without one the message is dropped.
   */
  push(channel: string, payload?: unknown): void;
  /** Draws a menu in the page; what becomes of it comes as a message of the page's watcher. */
  drawMenu(menu: DrawnMenu): Promise<void>;
  runCommand(command: StandardCommand): Promise<void>;
  writeClipboard(text: string): Promise<void>;
  /** The window's icon is its page's; a PNG file. */
  setIcon(path: string): void;
  /** The page's process has ended. It is loaded again, unless it has just been. */
  processGone(reason: string, exitCode: number): void;
}

/**
 * `attached` may still be pending when the page is made. Links to open and context menus are dealt
 * with here, so `onWatch` gets only the other messages of the watcher.
 */
export interface PageParts {
  attached: Promise<{ connection: DevtoolsConnection; session: DevtoolsSession; frameId: string }>;
  bridgeScript: string;
  onWatch: (message: Exclude<AgentMessage, { kind: 'open' | 'context-menu' }>) => void;
}

export function browserPage({ attached, bridgeScript, onWatch }: PageParts): BrowserPage {
  const finishedLoading = listeners();
  const failed = listeners<PageFailure>();
  const contextMenu = listeners<PageContextMenuParams>();
  let current: PageDocument | null = null;
  // The ids of the main frame's two worlds, the page's own and the watcher's. Calls of a binding
  // are accepted only from the matching one.
  let currentContext: number | undefined;
  let watchContext: number | undefined;
  let mainUrl = '';
  // Makes the first crash infinitely long after the last, so it is followed by a reload at once.
  let lastCrash = Number.NEGATIVE_INFINITY;
  // Until a load names its pages, nothing counts as the application's own. Each load replaces the
  // whole object, which is why others are handed a function that reads it and not the object.
  let allowed: AllowedPages = { folder: null, isOwn: () => false };

  // Resolves once the commands are sent, not once they are answered. The two promises are wrapped
  // in an object because a bare one returned from `then` would be waited for.
  const opening = attached.then(({ connection, session, frameId }) => {
    // The empty first page is slow to answer. A load begins meanwhile, and gets its document when all is prepared.
    const intercepted = session.send('Fetch.enable', { patterns: PAUSED_REQUESTS });
    const prepared = Promise.all([
      intercepted,
      guardWorkers(connection, session, () => allowed.folder),
      session.send('Inspector.enable'),
      session.send('Page.enable'),
      session.send('Runtime.addBinding', { name: PAGE_BINDING }),
      session.send('Runtime.addBinding', { name: WATCH_BINDING, executionContextName: WATCH_WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: bridgePrelude(bridgeScript, process.platform) }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: watchScript, worldName: WATCH_WORLD }),
      session.send('Runtime.enable'),
    ]);
    // Still in the same turn as the commands above, so no event they cause can come before its
    // listener.
    listen(session, frameId, prepared);
    return { session, intercepted, prepared };
  });
  const ready = opening.then(async ({ session, prepared }) => {
    await prepared;
    return session;
  });
  // Keeps a failed start from counting as an unhandled rejection while nobody waits for it.
  // Whoever awaits `ready` still gets the error.
  ready.catch(() => undefined);

  function listen(session: DevtoolsSession, frameId: string, prepared: Promise<unknown>): void {
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { isDefault, frameId: frame } = context.auxData as { isDefault: boolean; frameId: string };
      // Frames inside the page have contexts too, and must not replace the main document.
      if (frame !== frameId) return;
      if (isDefault) {
        // Senders made for the former document keep a reference to it, and give null as their
        // address from here on.
        if (current) current.isOpen = false;
        current = pageDocument(session, context.id, context.uniqueId);
        currentContext = context.id;
      } else if (context.name === WATCH_WORLD) watchContext = context.id;
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      // Compared by id, so that the late end of an old context doesn't close the document that has
      // already followed it.
      if (executionContextId === currentContext) leaveDocument();
    });
    session.on('Runtime.executionContextsCleared', leaveDocument);
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === WATCH_BINDING && executionContextId === watchContext) takeWatch(JSON.parse(payload));
      else if (name === PAGE_BINDING && current && executionContextId === currentContext) takeMessage(payload, current);
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      // The browser gives the fragment apart from the address. Moves within the document, below,
      // bring the whole address.
      if (frame.id === frameId) mainUrl = frame.url + (frame.urlFragment ?? '');
    });
    session.on('Page.navigatedWithinDocument', (moved) => {
      if (moved.frameId === frameId) mainUrl = moved.url;
    });
    session.on('Page.loadEventFired', () => {
      // The empty first page fires this event as well, and must not pass for a finished load.
      if (!isOwn(mainUrl)) return;
      // Otherwise the browser's keys would lead back to the empty page from before.
      void session.send('Page.resetNavigationHistory').catch(() => undefined);
      finishedLoading.tell();
    });
    session.on('Page.javascriptDialogOpening', ({ hasBrowserHandler }) => {
      // An unanswered dialog would hold up the page's scripts for good.
      if (!hasBrowserHandler) void session.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => undefined);
    });
    answerRequests(session, frameId, prepared, () => allowed);
  }

  // An address that can't be parsed is not own, where `new URL` alone would throw.
  const isOwn = (url: string) => URL.canParse(url) && allowed.isOwn(new URL(url));

  function leaveDocument(): void {
    if (current) current.isOpen = false;
    current = null;
    currentContext = undefined;
  }

  /** What the lines around the bridge script have to say for themselves. */
  function takeNotice(notice: BridgeFault | OpenRequest): void {
    if (notice.kind === 'open') {
      openOutside(notice.url);
      return;
    }
    // Only strings came through the binding, so an error is built again around the name and stack
    // from the page.
    const error = Object.assign(new Error(notice.message), { name: notice.name, stack: notice.stack });
    failed.tell({ kind: 'bridge-script-failed', error });
  }

  function takeMessage(payload: string, document: PageDocument): void {
    if (payload.startsWith(NOTICE)) {
      takeNotice(JSON.parse(payload.slice(NOTICE.length)));
      return;
    }
    const sender: Sender = {
      pageId: document.id,
      frame: {
        // Read when asked for, not when the message came: a handler that takes its time sees null
        // if the document was left meanwhile.
        get url() {
          return document.isOpen ? mainUrl : null;
        },
      },
      // Bound to the document that sent the message, whereas `push` of the page goes to whichever
      // is current.
      push: (channel, content) => document.send(encodeForPage({ kind: 'push', channel, payload: content })),
    };
    receiveFromPage(payload, sender, document.send).catch((error) => {
      reportHandled(error);
      console.error('[window] A message of the page could not be read:', error);
    });
  }

  function takeWatch(message: AgentMessage): void {
    if (message.kind === 'open') openOutside(message.url);
    else if (message.kind === 'context-menu') contextMenu.tell(message.params);
    else onWatch(message);
  }

  async function navigate(url: string): Promise<void> {
    const { session, intercepted } = await opening;
    // Requests must be intercepted before the load begins, or its document could slip past. The
    // rest of the preparation isn't awaited here, since `answerRequests` holds the paused request
    // until it is done.
    await intercepted;
    // Listens before the navigation is sent, so that a quick load can't finish unheard.
    const loaded = new Promise<void>((resolve) => {
      const forget = finishedLoading.add(() => {
        forget();
        resolve();
      });
    });
    const { errorText } = await session.send('Page.navigate', { url });
    if (!errorText) return loaded;
    // A failure is told to the listeners and also thrown to the caller of the load.
    failed.tell({ kind: 'load-failed', errorCode: netErrorCode(errorText), isMainFrame: true });
    throw new Error(`The page could not be loaded: ${errorText}`);
  }

  const dispatchKey = async (event: Protocol.Input.DispatchKeyEventRequest) => {
    await (await ready).send('Input.dispatchKeyEvent', event);
  };

  return {
    async loadFile(path) {
      const own = pathToFileURL(path);
      // Set before navigating, for the request is judged by it. Only the path is compared, so
      // another query or fragment is still the same file, while the folder around it opens the
      // files that the page asks for.
      allowed = {
        folder: dirname(path),
        isOwn: (url) => url.protocol === 'file:' && url.pathname === own.pathname,
      };
      await navigate(own.href);
    },
    async loadUrl(address) {
      const { origin } = new URL(address);
      allowed = { folder: null, isOwn: (url) => url.origin === origin };
      await navigate(address);
    },
    url: () => mainUrl,
    onFinishedLoading: (listener) => finishedLoading.add(listener),
    onFailure: (listener) => failed.add(listener),
    onContextMenu: (listener) => contextMenu.add(listener),

    push: (channel, payload) => current?.send(encodeForPage({ kind: 'push', channel, payload })),

    async evaluate(expression) {
      const session = await ready;
      // A promise is waited for, and its value comes back as a copy, not as a reference to an
      // object in the page.
      const options = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
      const { result, exceptionDetails } = await session.send('Runtime.evaluate', options);
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value;
    },
    async screenshot(options) {
      const { data } = await (await ready).send('Page.captureScreenshot', { format: 'png', ...options });
      return Buffer.from(data, 'base64');
    },
    async click(x, y) {
      const session = await ready;
      // `button` names the one that changes, `buttons` those held down afterwards: 1 for the left
      // one while pressed, 0 once released.
      const event = { x, y, button: 'left', clickCount: 1 } as const;
      await session.send('Input.dispatchMouseEvent', { ...event, type: 'mousePressed', buttons: 1 });
      await session.send('Input.dispatchMouseEvent', { ...event, type: 'mouseReleased', buttons: 0 });
    },
    async typeText(text) {
      // Goes by code points, so a character made of two UTF-16 units is sent whole. Enter types a
      // carriage return, hence the exchange.
      for (const character of text) await dispatchKey({ type: 'char', text: character === '\n' ? '\r' : character });
    },
    async insertText(text) {
      await (await ready).send('Input.insertText', { text });
    },
    async pressKey(key, modifiers = []) {
      const event = { ...keyEvent(key), modifiers: modifierBits(modifiers) };
      // Only a key with text may go as `keyDown`, which also enters the text; others go as
      // `rawKeyDown`. The release carries no text.
      await dispatchKey({ ...event, type: event.text ? 'keyDown' : 'rawKeyDown' });
      await dispatchKey({ ...event, text: undefined, type: 'keyUp' });
    },

    async drawMenu(menu) {
      // `openMenu` exists only in the watcher's world, so the call must run in that context. The
      // menu travels as JSON, which keeps its null separators.
      await (await ready).send('Runtime.callFunctionOn', {
        functionDeclaration: 'function (menu) { openMenu(menu); }',
        executionContextId: watchContext,
        arguments: [{ value: menu }],
      });
    },
    async runCommand(command) {
      // The key event names no key and only carries the editing command, which acts on whatever
      // has the focus in the page.
      await dispatchKey({ type: 'rawKeyDown', commands: [command] });
      await dispatchKey({ type: 'keyUp' });
    },
    async writeClipboard(text) {
      // The function is sent as source text, so it can use nothing from this module. The user
      // gesture is needed because the browser otherwise refuses a copy by script.
      const { exceptionDetails, result } = await (await ready).send('Runtime.callFunctionOn', {
        functionDeclaration: String(copyText),
        executionContextId: watchContext,
        arguments: [{ value: text }],
        userGesture: true,
        returnByValue: true,
      });
      if (exceptionDetails || !result.value) throw new Error('The text could not be copied');
    },

    setIcon(path) {
      const set = async () => {
        // Read here and sent as a data address, so the page needs no access to the file.
        const address = `data:image/png;base64,${await readFile(path, 'base64')}`;
        await (await ready).send('Runtime.callFunctionOn', {
          functionDeclaration: String(showIcon),
          executionContextId: watchContext,
          arguments: [{ value: address }],
        });
      };
      // Stays registered, because every load makes a new document without the icon. It takes
      // effect with the next load that finishes.
      finishedLoading.add(() => {
        set().catch((error) => reportHandled(error));
      });
    },

    processGone(reason, exitCode) {
      leaveDocument();
      failed.tell({ kind: 'process-gone', reason, exitCode });
      // After crashes at 0, 4 and 20 seconds, the first reloads at once, the second is 4 seconds
      // after the last and waits ten, and the third, 16 seconds later, again reloads at once.
      const isRepeated = Date.now() - lastCrash < RELOAD_PAUSE_MS;
      lastCrash = Date.now();
      void reload(isRepeated ? RELOAD_PAUSE_MS : 0);
    },
  };

  async function reload(pause: number): Promise<void> {
    // Without a reference the timer doesn't keep the process alive when all else has ended.
    await delay(pause, undefined, { ref: false });
    try {
      await (await ready).send('Page.reload');
    } catch (error) {
      reportHandled(error);
    }
  }
}

/** Runs in the page. Copies without touching its focus or selection, and without its scripts hearing of it. */
function copyText(text: string): boolean {
  // Cancelling `beforecopy` enables the command even when nothing is selected. Cancelling `copy`
  // makes the browser take the text set here instead of the selection.
  const allow = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event instanceof ClipboardEvent && event.type === 'copy') event.clipboardData?.setData('text/plain', text);
  };
  for (const name of ['beforecopy', 'copy']) addEventListener(name, allow, true);
  const done = document.execCommand('copy');
  // The command calls its listeners before it returns, so they can go at once and the user's own
  // copying stays as it was.
  for (const name of ['beforecopy', 'copy']) removeEventListener(name, allow, true);
  return done;
}

function showIcon(address: string): void {
  const link = document.createElement('link');
  link.rel = 'icon';
  link.href = address;
  // An icon that the page brings itself is left in place.
  if (!document.querySelector('link[rel~=icon]')) document.head.append(link);
}
