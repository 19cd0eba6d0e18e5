/*
 * Checks which command, arguments and environment a product script is started with, and how the
 * tools folder gets onto the path. The faked `app` is one mutable object that the code reads at
 * each call, so a test switches between checkout and installation by setting `isPackaged`.
 */
import { beforeEach, expect, test, vi } from 'vitest';

const app = vi.hoisted(() => ({
  isPackaged: false,
  executablePath: '/opt/kavu',
  resourcesFolder: '/r',
  appFolder: '/a',
}));
vi.mock('../../platform', () => ({ app }));
const { getScriptHostSpawnConfig, productScript, withKavuCliPath } = await import('./script-host-runtime');

// The first test leaves the flag at true, which must not reach whatever runs next.
beforeEach(() => {
  app.isPackaged = false;
});

test('an installed application runs its own scripts, a checkout those beside it', () => {
  const overrides = { KAVU_TEST_CHILD: 'yes' };
  const script = productScript('remote-client/dist/cli');
  const development = getScriptHostSpawnConfig(script, ['--once'], overrides);
  expect(development).toMatchObject({
    command: 'node',
    args: ['/a/companions/remote-client/dist/cli.js', '--once'],
    env: { HOME: process.env.HOME, ...overrides },
  });
  // toMatchObject passes over additional members, so the absence of the switch needs a check of
  // its own.
  expect(development.env.KAVU_SCRIPT_HOST).toBeUndefined();

  app.isPackaged = true;
  expect(productScript('remote-client/dist/cli')).toBe('/r/remote-client/dist/cli.js');
  const packaged = getScriptHostSpawnConfig(script, []);
  expect(packaged).toMatchObject({ command: '/opt/kavu', args: [script], env: { KAVU_SCRIPT_HOST: '1' } });
});

// In the first row the empty entry and the second /bin drop out, and the tools folder moves ahead
// of /bin. On Windows `Path` wins over `PATH`, and every other spelling is removed.
test.each<[string, NodeJS.Platform, NodeJS.ProcessEnv, NodeJS.ProcessEnv]>([
  ['moved to the front', 'linux', { PATH: '/bin::/h/.kavu/bin:/usr/bin:/bin' }, { PATH: '/h/.kavu/bin:/bin:/usr/bin' }],
  ['alone without a path', 'darwin', {}, { PATH: '/h/.kavu/bin' }],
  [
    'under one name on Windows',
    'win32',
    { PATH: 'C:\\old', Path: 'C:\\w', pAth: 'x', APPDATA: 'C:\\R' },
    { Path: 'C:\\R\\Kavu\\bin;C:\\w', APPDATA: 'C:\\R' },
  ],
  ['without APPDATA', 'win32', { PATH: 'C:\\w' }, { Path: '\\h\\AppData\\Roaming\\Kavu\\bin;C:\\w' }],
])('the folder of our tools comes first on the path: %s', (_, platform, environment, expected) => {
  expect(withKavuCliPath(environment, platform, '/h')).toEqual(expected);
});
