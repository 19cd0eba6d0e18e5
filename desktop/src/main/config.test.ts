import { afterEach, beforeEach, expect, test, vi } from 'vitest';

beforeEach(() => vi.resetModules());
afterEach(() => vi.unstubAllEnvs());

test.each([
  ['', 9333],
  [' 8080 ', 8080],
  ['65535', 65535],
])('debug port %j is %i', async (text, port) => {
  vi.stubEnv('KAVU_DEBUG_PORT', text);
  expect((await import('./config')).DEBUG_PORT).toBe(port);
});

test.each(['0', '65536', '8080.5', 'a"b', ' '])('debug port %j stops the start', async (text) => {
  vi.stubEnv('KAVU_DEBUG_PORT', text);
  await expect(import('./config')).rejects.toThrow(
    `KAVU_DEBUG_PORT must be an integer from 1 to 65535, got ${JSON.stringify(text)}`,
  );
});

test.each([
  ['', 'https://api.kavu.example'],
  ['http://localhost:4000/', 'http://localhost:4000'],
])('backend address %j is %s', async (text, url) => {
  vi.stubEnv('CORVESSA_BACKEND_URL', text);
  expect((await import('./config')).BACKEND_URL).toBe(url);
});
