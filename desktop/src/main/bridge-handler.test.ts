/*
 * Runs each address through the frame check twice, once per mode. `accepts` sets the mode, forgets
 * the loaded modules and imports the check again, so that nothing read under the earlier mode is
 * left; a throw counts as a refusal.
 */
import { pathToFileURL } from 'node:url';
import { afterEach, expect, it, vi } from 'vitest';

afterEach(() => vi.unstubAllEnvs());

async function accepts(mode: string, url: string | null): Promise<boolean> {
  vi.stubEnv('KAVU_MODE', mode);
  vi.resetModules();
  const { validateEventFrame } = await import('./bridge-handler');
  try {
    validateEventFrame({ url });
    return true;
  } catch {
    return false;
  }
}

it('lets only the own page through the bridge', async () => {
  const { getUIPath } = await import('./program-files');
  const page = pathToFileURL(getUIPath()).href;
  // `packaged` is the result with an empty `KAVU_MODE`, `development` the one with that word in
  // it.
  const cases: [url: string | null, packaged: boolean, development: boolean][] = [
    [page, true, true],
    [`${page}?x`, false, false],
    [`${page}#x`, false, false],
    [page.replace('index', 'other'), false, false],
    ['file://host/index.html', false, false],
    ['http://localhost:5173/any/path?x', false, true],
    ['http://127.0.0.1:5173/', false, false],
    ['http://localhost:5174/', false, false],
    ['https://example.com/', false, false],
    ['not an address', false, false],
    [null, false, false],
  ];
  for (const [url, packaged, development] of cases) {
    // The address stands on both sides so that a failed comparison shows which case it was.
    expect([url, await accepts('', url), await accepts('development', url)]).toEqual([url, packaged, development]);
  }
});
