import { once } from 'node:events';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { buildBridgeScript } from '../bridge/build.fixture';
import { removeProfile } from './remove-profile';
import type { DesktopWindow, MenuItem, PageContextMenuParams, PageFailure, Sender } from './types';

const folder = mkdtempSync(join(tmpdir(), 'kavu-window-'));
const ui = join(folder, 'ui');
mkdirSync(ui);
vi.stubEnv('KAVU_USER_DATA', join(folder, 'data'));
vi.stubEnv('KAVU_HEADLESS', '1');

vi.setConfig({ testTimeout: 30_000 });

const quit = vi.hoisted(() => vi.fn());
vi.mock('./life', async (original) => ({ ...(await original<typeof import('./life')>()), quit }));

/** The browser behind the window, to make it fail. */
let behind: ReturnType<typeof import('./window-browser').takeBrowser>;
let isClosedFirst = false;
vi.mock('./window-browser', async (original) => {
  const { takeBrowser, ...others } = await original<typeof import('./window-browser')>();
  return {
    ...others,
    takeBrowser: () => {
      behind = takeBrowser().then(async (taken) => {
        if (isClosedFirst) await taken.browser.close();
        return taken;
      });
      return behind;
    },
  };
});

const { bridge, clipboard, createWindow, dialogs, menus } = await import('./index');
const { system } = await import('./system');

const PAGE = `<!doctype html><title>Test</title><script src="page.js"></script>
  <input id="name" value="hello"><input id="secret" type="password" value="hidden"><input id="mail" type="email" value="a@b.c">
  <a id="out" href="https://example.com/there">out</a><a id="new" href="https://example.com/new" target="_blank">new</a>`;
const WORKER = `onmessage = async ({ data: [path, isNested] }) => {
  if (isNested) {
    const inner = new Worker('worker.js');
    inner.onmessage = ({ data }) => postMessage(data);
    inner.postMessage([path, false]);
  } else postMessage(await fetch(path).then((reply) => reply.text(), () => 'refused'));
}`;
const PAGE_SCRIPT = `
  const frame = document.createElement('iframe');
  document.documentElement.append(frame);
  window.seen = [globalThis, frame.contentWindow]
    .flatMap((scope) => Reflect.ownKeys(scope))
    .filter((name) => /^kavu(Send|Tell)/.test(String(name)));
  frame.remove();`;

let bridgeScript: string;
let window: DesktopWindow;
const run = <Result>(script: string) => window.page.evaluate(script) as Promise<Result>;
const opened = vi.spyOn(system, 'openAddress').mockResolvedValue(undefined);

const openTestWindow = () =>
  createWindow({
    width: 1200,
    height: 800,
    minWidth: 900,
    minHeight: 600,
    backgroundColor: '#FAF9F6',
    title: 'Kavu',
    titleBar: 'default',
    bridgeScript,
  });

beforeAll(async () => {
  bridgeScript = await buildBridgeScript();
  writeFileSync(join(ui, 'index.html'), PAGE);
  writeFileSync(join(ui, 'page.js'), PAGE_SCRIPT);
  bridge.setResponseHeaders(() => ({
    'Content-Security-Policy': "default-src 'self'; frame-src https: http://127.0.0.1:*",
  }));
  window = openTestWindow();
  await window.page.loadFile(join(ui, 'index.html'));
});

afterAll(() => removeProfile(folder));

/** A busy machine may take its time. */
const until = <Value>(check: () => Value | Promise<Value>) => vi.waitFor(check, { timeout: 30_000, interval: 10 });

/** The next value that a subscription gives. */
const next = <Value>(subscribe: (listener: (value: Value) => void) => () => void) =>
  new Promise<Value>((resolve) => {
    const undo = subscribe((value) => {
      undo();
      resolve(value);
    });
  });

async function showMenu(items: MenuItem[], place?: { x: number; y: number }): Promise<void> {
  menus.popup(window, items, place);
  await until(async () => expect(await run(`document.querySelectorAll('html > :popover-open').length`)).toBe(1));
}

describe('the bridge', () => {
  it('carries a request with its values, its answer and only the message of a failure', async () => {
    const name = 'ü😀\n'.repeat(1e5);
    const seen: unknown[] = [];
    bridge.handle('api:uploadFile', (sender: Sender, ...args: unknown[]) => {
      seen.push(sender.frame.url, ...args);
      return { bytes: Buffer.from([1, 255]), list: [undefined, null], $kavu: ['record'], name };
    });
    bridge.handle('auth:getToken', () => {
      throw Object.assign(new Error('Signed out'), { secret: 'token' });
    });
    const answer =
      await run(`desktopBridge.api.uploadFile({ data: new Uint8Array([0, 128]).buffer, name: ${JSON.stringify(name)} })
      .then(({ bytes, list, $kavu, name }) => [bytes instanceof Uint8Array, ...bytes, 0 in list, list[0] === undefined, list[1], $kavu, name])`);
    expect(answer).toEqual([true, 1, 255, true, true, null, ['record'], name]);
    expect(seen).toEqual([pathToFileURL(join(ui, 'index.html')).href, { data: new Uint8Array([0, 128]), name }]);
    const failure = await run(`desktopBridge.auth.getToken().catch((error) => [error.message, error.secret ?? null])`);
    expect(failure).toEqual(['Signed out', null]);
    await expect(run('desktopBridge.auth.getUsername()')).rejects.toThrow(/No handler/);
  });

  it('pushes in order to every listener, and to none after its unsubscribing', async () => {
    await run(`window.got = []; window.undo = desktopBridge.onServerEvent((event) => got.push(event.n));
      desktopBridge.onServerEvent((event) => { if (event.n === 999) document.title = 'last'; });
      desktopBridge.auth.onAuthExpired((...args) => got.push(args)); 0`);
    for (let n = 0; n < 1000; n++) window.push('server-event', JSON.stringify({ n }));
    bridge.broadcast('auth-expired');
    await until(async () => expect(await run('got.length')).toBe(1001));
    expect(await run('got')).toEqual([...Array(1000).keys(), []]);
    await run('undo(); 0');
    window.push('server-event', 'no JSON');
    window.push('server-event', '{"n":999}');
    await until(async () => expect(await run('document.title')).toBe('last'));
    expect(await run('got.length')).toBe(1001);
  });

  it('is frozen, and hides its way out from the scripts of the page and of its frames', async () => {
    expect(await run('seen')).toEqual([]);
    expect(await run('Object.isFrozen(desktopBridge) && Object.isFrozen(desktopBridge.auth)')).toBe(true);
    expect(await run(`desktopBridge = null; desktopBridge !== null`)).toBe(true);
  });

  it('forgets the page that is left: its frame is gone, and nothing more is sent to it', async () => {
    let sender: Sender | undefined;
    let finish: (value: string) => void = () => undefined;
    bridge.handle('system:getHomePath', (from: Sender) => {
      sender = from;
      return new Promise<string>((resolve) => {
        finish = resolve;
      });
    });
    await run('desktopBridge.getHomePath(); 0');
    await until(() => expect(sender?.frame.url).toContain('index.html'));
    const loaded = next<void>((listener) => window.page.onFinishedLoading(listener));
    await run('location.reload(); 0');
    await loaded;
    expect(sender?.frame.url).toBeNull();
    finish('late');
    sender?.push('auth-expired');
    expect(await run('typeof desktopBridge.getHomePath')).toBe('function');
  });
});

describe('the page', () => {
  it('shows only files of its folder, under the policy', async () => {
    writeFileSync(join(folder, 'outside.txt'), 'secret');
    const read = (path: string) => run(`fetch('${path}').then((reply) => reply.text(), () => 'refused')`);
    expect(await read('page.js')).toContain('iframe');
    expect(await read('../outside.txt')).toBe('refused');
    expect(await read('https://example.com/')).toBe('refused');

    // Its workers, and theirs, read no more than it does.
    writeFileSync(join(ui, 'worker.js'), WORKER);
    writeFileSync(join(folder, 'worker.js'), WORKER);
    const readInWorker = (path: string, isNested: boolean, script = 'worker.js') =>
      run(`new Promise((resolve) => {
        const worker = new Worker('${script}');
        worker.onmessage = ({ data }) => resolve(data);
        worker.postMessage(['${path}', ${isNested}]);
      })`);
    for (const isNested of [false, true]) {
      expect(await readInWorker('page.js', isNested)).toContain('iframe');
      expect(await readInWorker('../outside.txt', isNested)).toBe('refused');
    }
    expect(await readInWorker('outside.txt', false, '../worker.js')).toBe('refused');
  });

  it('is never left: links, new windows and other addresses go to the operating system', async () => {
    const before = window.page.url();
    await run(`document.querySelector('#out').click(); document.querySelector('#new').click();
      window.open('https://example.com/opened'); open('file:///etc/passwd'); 0`);
    await run(`document.body.insertAdjacentHTML('beforeend', '<form target="_blank" action="https://example.com/form">');
      document.forms[0].submit(); 0`);
    await until(() => expect(opened).toHaveBeenCalledTimes(4));
    await run(`setTimeout(() => { location.href = 'https://example.com/moved'; }); 0`);
    await until(() => expect(opened).toHaveBeenCalledTimes(5));
    expect(opened.mock.calls.flat()).toEqual(
      ['there', 'new', 'opened', 'form?', 'moved'].map((path) => `https://example.com/${path}`),
    );
    expect(await run('location.href')).toBe(before);
  });

  it('hears of frames whose site forbids it to show them, or is not there', async () => {
    const answers: Record<string, Record<string, string>> = {
      '/open': {},
      '/moved': { Location: '/denied' },
      '/denied': { 'X-Frame-Options': 'DENY' },
      '/listed': { 'Content-Security-Policy': "default-src 'self'; frame-ancestors 'self' https://friend.example" },
    };
    const site = createServer(({ url = '' }, response) => {
      const headers = { 'Content-Type': 'text/html', ...answers[url] };
      response.writeHead('Location' in headers ? 302 : 200, headers).end('<p>Here');
    }).listen(0, '127.0.0.1');
    await once(site, 'listening');
    const { port } = site.address() as AddressInfo;
    const tell = (address: string) =>
      run(`new Promise((resolve) => {
        const frame = document.createElement('iframe');
        const end = (what) => { removeEventListener('message', hear); frame.remove(); resolve(what); };
        const hear = ({ source, data }) => source === frame.contentWindow && end(data.kavuFrameFailure);
        addEventListener('message', hear);
        frame.onload = () => setTimeout(end, 200, 'shown');
        frame.src = '${address}';
        document.body.append(frame);
      })`);
    const told = [];
    for (const path of Object.keys(answers)) told.push(await tell(`http://127.0.0.1:${port}${path}`));
    site.close();
    site.closeAllConnections();
    told.push(await tell(`http://127.0.0.1:${port}/open`));
    expect(told).toEqual(['shown', 'refused', 'refused', 'refused', 'unreachable']);
  });

  it("refuses a browser's keys on every keyboard, and no others", async () => {
    const isRefused = (key: string, keyCode: number) =>
      run<boolean>(`!document.body.dispatchEvent(new KeyboardEvent('keydown', {
        key: '${key}', keyCode: ${keyCode}, ctrlKey: true, metaKey: true, bubbles: true, cancelable: true }))`);
    expect([await isRefused('s', 83), await isRefused('ы', 83), await isRefused('c', 67)]).toEqual([true, true, false]);
  });

  it('tells what a right click met, and leaves the page its focus when a menu opens', async () => {
    const rightClick = async (id: string) => {
      const asked = next<PageContextMenuParams>((listener) => window.page.onContextMenu(listener));
      await run(`{ const input = document.querySelector('#${id}'); input.focus(); input.select();
        input.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, composed: true, cancelable: true, clientX: 40, clientY: 40 })); }`);
      return asked;
    };
    expect(await rightClick('mail')).toMatchObject({ selectionText: 'a@b.c', editFlags: { canCut: true } });
    const { selectionText, isEditable, formControlType, editFlags } = await rightClick('name');
    expect({ selectionText, isEditable, formControlType }).toEqual({
      selectionText: 'hello',
      isEditable: true,
      formControlType: 'input-text',
    });
    expect(editFlags).toMatchObject({ canUndo: false, canCut: true, canPaste: true });

    const onClick = vi.fn();
    const items = [{ command: 'cut', enabled: false }, { type: 'separator' }, { label: 'Reply', onClick }] as const;
    await showMenu([...items]);
    await window.page.pressKey('ArrowUp');
    await window.page.pressKey('Enter');
    await until(() => expect(onClick).toHaveBeenCalledTimes(1));
    expect(await run('document.activeElement.id + document.activeElement.value')).toBe('namehello');

    await showMenu([{ command: 'cut', enabled: true }], { x: 100, y: 100 });
    await window.page.click(110, 115);
    await until(async () => expect(await run(`document.querySelector('#name').value`)).toBe(''));
    await showMenu([{ command: 'paste', enabled: true }]);
    await window.page.pressKey('p');
    await window.page.pressKey('Enter');
    await until(async () => expect(await run(`document.querySelector('#name').value`)).toBe('hello'));
  });

  it('copies a text without moving the selection', async () => {
    await clipboard.writeText('from outside');
    await run(`document.querySelector('#name').select(); 0`);
    await showMenu([{ command: 'paste', enabled: true }]);
    await window.page.pressKey('ArrowDown');
    await window.page.pressKey('Enter');
    await until(async () => expect(await run(`document.querySelector('#name').value`)).toBe('from outside'));
    await run(`navigator.clipboard.writeText('by the page')`);
  });
});

describe('failures', () => {
  it('reports a crash of the page and loads it again', async () => {
    const failure = next<PageFailure>((listener) => window.page.onFailure(listener));
    const loaded = next<void>((listener) => window.page.onFinishedLoading(listener));
    (await behind).session.send('Page.crash').catch(() => undefined);
    expect(await failure).toMatchObject({ kind: 'process-gone', reason: 'crashed' });
    await loaded;
    expect(await run('typeof desktopBridge')).toBe('object');
  });

  it('reports a page that is missing', async () => {
    const failure = next<PageFailure>((listener) => window.page.onFailure(listener));
    await expect(window.page.loadFile(join(ui, 'missing.html'))).rejects.toThrow(/FILE_NOT_FOUND/);
    expect(await failure).toEqual({ kind: 'load-failed', errorCode: -6, isMainFrame: true });
  });

  it('takes the end of the browser for a crash, and then asks to quit', async () => {
    const failure = next<PageFailure>((listener) => window.page.onFailure(listener));
    const closed = next<void>((listener) => window.onClosed(listener));
    (await behind).browser.connection.send('Browser.crash').catch(() => undefined);
    expect(await failure).toMatchObject({ kind: 'process-gone', reason: 'crashed' });
    await closed;
    expect(window.isDestroyed()).toBe(true);
    expect(quit).toHaveBeenCalledTimes(1);
    window.push('auth-expired');
  });
});

it('takes a closed window for the wish to quit, and for no failure', async () => {
  quit.mockClear();
  const other = openTestWindow();
  const failed = vi.fn();
  other.page.onFailure(failed);
  await other.page.loadFile(join(ui, 'index.html'));
  const closed = next<void>((listener) => other.onClosed(listener));
  const { browser, targetId } = await behind;
  await browser.connection.send('Target.closeTarget', { targetId });
  await closed;
  expect(quit).toHaveBeenCalledTimes(1);
  await browser.close();
  expect(failed).not.toHaveBeenCalled();
});

it('takes a window that is closed while the application starts for the same wish', async () => {
  quit.mockClear();
  const told = vi.spyOn(dialogs, 'showError').mockResolvedValue(undefined);
  isClosedFirst = true;
  await next<void>((listener) => openTestWindow().onClosed(listener));
  expect(quit).toHaveBeenCalledTimes(1);
  expect(told).not.toHaveBeenCalled();
});
