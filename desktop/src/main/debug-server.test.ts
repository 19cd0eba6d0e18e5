/*
 * Runs the real control server on a loopback port and talks to it with fetch, while the window
 * behind it is made of mocks. Setup happens once: a free port is found, the server is imported and
 * started on it, and its address is kept for the requests. Before each test the window is
 * registered anew and the call records are wiped, so the mocks tell whether a request reached the
 * page.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopWindow } from '../platform/types';
import { listenOnLoopback } from './libs/loopback-server';
import { setMainWindow } from './main-window';

/**
 * The mock below is hoisted above this constant, so its factory must not run before the folder
 * exists. That is why debug-server is imported inside beforeAll and not at the top.
 */
const folder = mkdtempSync(join(tmpdir(), 'kavu-control-'));
vi.mock('../platform', () => ({ app: { userDataFolder: folder } }));

const page = {
  url: () => 'file:///app/index.html',
  screenshot: async () => Buffer.from('picture'),
  click: vi.fn(async () => {}),
  typeText: vi.fn(async () => {}),
  pressKey: vi.fn(async () => {}),
  evaluate: vi.fn(async (code: string): Promise<unknown> => code.length),
};
const push = vi.fn();
let address: string;

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // Opened only to learn a free port number, and closed again because the control server has to
  // take that same port.
  const free = await listenOnLoopback(() => {});
  await free.close();
  address = `http://127.0.0.1:${free.port}`;
  const { startDebugServer } = await import('./debug-server');
  await startDebugServer(free.port);
});
beforeEach(() => {
  const bounds = () => ({ x: 1, y: 2, width: 3, height: 4 });
  setMainWindow({ page, push, bounds, isDestroyed: () => false } as unknown as DesktopWindow);
  // Clears the recorded calls but keeps the implementations, so console.log stays silent and
  // evaluate still answers with the length of its code.
  vi.clearAllMocks();
});
afterAll(() => rmSync(folder, { recursive: true }));

async function ask(route: string, body?: unknown, headers = {}) {
  const [method, path] = route.split(' ');
  // A string goes out as it is, so that 'no json' reaches the server as a body that cannot be
  // parsed.
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  const reply = await fetch(`${address}${path}`, { method, body: text, headers });
  const answer = await reply.text();
  // A refusal has an empty body, on which JSON.parse would throw; it is passed on as ''.
  return [reply.status, answer && JSON.parse(answer)];
}

test.each([
  ['GET /status', undefined, 200, { running: true, pid: process.pid, url: 'file:///app/index.html' }],
  ['GET /bounds', undefined, 200, { success: true, bounds: { x: 1, y: 2, width: 3, height: 4 } }],
  ['POST /click', { x: 5, y: 6 }, 200, { success: true }],
  ['POST /eval', { code: '1+1' }, 200, { success: true, result: 3 }],
  ['POST /type', {}, 500, { error: 'text must be text' }],
  ['POST /type', 'no json', 500, { error: 'text must be text' }],
  ['POST /status', {}, 404, { error: 'Not found' }],
  ['GET /toString', undefined, 404, { error: 'Not found' }],
])('%s with %j answers %i', async (route, body, status, answer) => {
  expect(await ask(route, body)).toEqual([status, answer]);
});

test('a server event reaches the page as the back end would send it', async () => {
  const event = { type: 'session.sync_recovered', payload: { sessionId: 's' } };
  await ask('POST /server-event', event);
  expect(push).toHaveBeenCalledWith('server-event', JSON.stringify(event));
});

test('a picture is made smaller only for a scale between 0 and 1', async () => {
  // 2 and 0 lie outside the range, and 'x' becomes NaN, which fails both comparisons.
  for (const scale of ['2', '0', 'x']) await ask(`GET /screenshot?scale=${scale}`);
  expect(page.evaluate).not.toHaveBeenCalled();
  const [status, { path }] = await ask('GET /screenshot?scale=0.5');
  expect(status).toBe(200);
  expect(existsSync(path)).toBe(true);
  expect(page.evaluate).toHaveBeenCalledOnce();
});

test('a web page is refused, whatever it asks for', async () => {
  expect(await ask('POST /eval', { code: '1' }, { Origin: 'https://elsewhere.example' })).toEqual([403, '']);
  expect(page.evaluate).not.toHaveBeenCalled();
});
