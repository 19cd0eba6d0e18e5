import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import type { Browser } from './browser';
import type { DesktopWindow, PageContextMenuParams, PageFailure, Sender } from './types';

const folder = mkdtempSync(join(tmpdir(), 'kavu-window-'));
vi.stubEnv('KAVU_USER_DATA', join(folder, 'data'));
vi.stubEnv('KAVU_HEADLESS', '1');

const quit = vi.hoisted(() => vi.fn());
vi.mock('./life', async (original) => ({ ...(await original<typeof import('./life')>()), quit }));

const { bridge, clipboard, createWindow, menus } = await import('./index');
const { system } = await import('./system');

const PAGE = `<!doctype html><title>Test</title><script src="page.js"></script>
  <input id="name" value="hello"><a id="out" href="https://example.com/there">out</a>`;

let window: DesktopWindow;
const run = <Result>(script: string) => window.page.evaluate(script) as Promise<Result>;
const opened = vi.spyOn(system, 'openAddress').mockResolvedValue(undefined);

beforeAll(async () => {
  await build({
    configFile: false,
    logLevel: 'error',
    build: {
      lib: {
        entry: fileURLToPath(new URL('../bridge/bridge.ts', import.meta.url)),
        formats: ['iife'],
        name: 'kavuBridge',
        fileName: () => 'bridge.js',
      },
      outDir: folder,
      emptyOutDir: false,
    },
  });
  writeFileSync(join(folder, 'index.html'), PAGE);
  writeFileSync(join(folder, 'page.js'), 'window.atStart = Object.keys(globalThis).filter((name) => /kavu/i.test(name));');
  bridge.setResponseHeaders(() => ({ 'Content-Security-Policy': "default-src 'self'; frame-src https:" }));
  window = createWindow({
    width: 1200,
    height: 800,
    minWidth: 900,
    minHeight: 600,
    backgroundColor: '#FAF9F6',
    title: 'Kavu',
    titleBar: 'default',
    bridgeScript: readFileSync(join(folder, 'bridge.js'), 'utf8'),
  });
  const t=performance.now();
  await window.page.loadFile(join(folder, 'index.html'));
  console.log('loaded', performance.now()-t);
}, 30_000);

afterAll(() => {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

it('works', async () => {
  console.log(await run('window.atStart'), window.page.url(), await run('Object.keys(desktopBridge)'));
  bridge.handle('config:getBackendUrl', (s: Sender) => s.frame.url);
  console.log(await run('desktopBridge.getBackendUrl()'));
});
