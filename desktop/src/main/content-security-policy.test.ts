import { beforeEach, expect, test, vi } from 'vitest';
import type { BridgeTransport } from '../platform/types';

const setResponseHeaders = vi.fn<BridgeTransport['setResponseHeaders']>();
vi.mock('../platform', () => ({ app: { appFolder: '/app' }, bridge: { setResponseHeaders } }));

beforeEach(() => {
  vi.resetModules();
  vi.stubEnv('CORVESSA_BACKEND_URL', 'https://api.test:8443/');
  return () => vi.unstubAllEnvs();
});

const COMMON = [
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' https: data: blob:",
  "font-src 'self' data:",
  "media-src 'self' data: blob:",
  "worker-src 'self'",
  "object-src 'none'",
  "base-uri 'self'",
  'frame-src https:',
  "frame-ancestors 'none'",
];

test.each([
  ['', "script-src 'self'", "connect-src 'self' https://api.test:8443"],
  [
    'development',
    "script-src 'self' 'unsafe-inline' 'unsafe-eval'",
    "connect-src 'self' https://api.test:8443 http://localhost:5173 ws://localhost:5173",
  ],
])('the policy in mode "%s"', async (mode, scripts, connections) => {
  vi.stubEnv('KAVU_MODE', mode);
  const { buildCsp } = await import('./content-security-policy');
  const [style, ...rest] = COMMON;
  expect(buildCsp()).toBe(["default-src 'self'", scripts, style, connections, ...rest].join('; '));
});

test('the policy goes on the page and on local servers, not on the service', async () => {
  const { applyContentSecurityPolicy, buildCsp } = await import('./content-security-policy');
  applyContentSecurityPolicy();
  const headersFor = setResponseHeaders.mock.lastCall?.[0];
  const policy = { 'Content-Security-Policy': buildCsp() };
  expect(headersFor?.('file:///app/dist/ui/index.html')).toEqual(policy);
  expect(headersFor?.('http://localhost:1234/')).toEqual(policy);
  expect(headersFor?.('https://api.test:8443/api')).toBeNull();
});
