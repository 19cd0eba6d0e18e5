import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'kavu-cli-'));
const home = join(folder, 'home');
const bin = join(home, '.kavu', 'bin');
const resources = join(folder, 'resources "$HOME" `id`');
vi.mock('../../platform', () => ({
  app: {
    isPackaged: true,
    executablePath: '/bin/echo',
    get resourcesFolder() {
      return resources;
    },
  },
}));
vi.mock('node:os', async (original) => ({ ...(await original<typeof import('node:os')>()), homedir: () => home }));

afterAll(() => rmSync(folder, { recursive: true }));

const { installBundledCliShims, installLocalAgentMcpConfigs } = await import('./kavu-cli');
const { execFileSync } = await import('node:child_process');

beforeEach(() => {
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(bin, { recursive: true });
  for (const script of ['kavu-cli/dist/index.js', 'remote-client/dist/cli.js']) {
    mkdirSync(join(resources, script, '..'), { recursive: true });
    writeFileSync(join(resources, script), '');
  }
});

test.skipIf(process.platform === 'win32')(
  'programs that are there get a launcher; any path is taken as it is',
  async () => {
    const { shimPaths } = await installBundledCliShims();
    expect(shimPaths).toEqual([join(bin, 'kavu'), join(bin, 'remote-client')]);
    const said = execFileSync(join(bin, 'kavu'), ['one two', '$HOME'], { encoding: 'utf8' });
    expect(said).toBe(`${join(resources, 'kavu-cli/dist/index.js')} one two $HOME\n`);
  },
);

test.skipIf(process.platform === 'win32')("the user's profiles keep every byte and are added to once", async () => {
  vi.stubEnv('SHELL', '/bin/bash');
  const odd = Buffer.from([0x23, 0xff, 0xfe, 0x00, 0x41]);
  writeFileSync(join(home, '.profile'), odd);
  await installBundledCliShims();
  await installBundledCliShims();
  const profile = readFileSync(join(home, '.profile'));
  expect(profile.subarray(0, odd.length)).toEqual(odd);
  expect(profile.toString('latin1').split('# >>> Kavu CLI >>>')).toHaveLength(2);
  // It would hide the profile from the shell.
  expect(existsSync(join(home, '.bash_profile'))).toBe(false);
  writeFileSync(join(home, '.profile'), '');
  await installBundledCliShims();
  const path = execFileSync('/bin/sh', ['-c', `. "${home}/.profile"; echo "$PATH"`], { encoding: 'utf8' });
  expect(path.split(':')[0]).toBe(bin);
});

test.skipIf(process.platform === 'win32')(
  'only tools that are installed and lack the server are told of it',
  async () => {
    const tool = (name: string, knows: boolean) => {
      const script = `#!/bin/sh\n[ "$2" = get ] && exit ${knows ? 0 : 1}\necho "$@" >> "${home}/${name}.log"\n`;
      writeFileSync(join(bin, name), script);
      chmodSync(join(bin, name), 0o755);
    };
    tool('codex', true);
    tool('claude', false);
    expect(await installLocalAgentMcpConfigs('/a b/kavu-messaging-mcp')).toEqual(['claude']);
    expect(readFileSync(join(home, 'claude.log'), 'utf8')).toContain(
      'mcp add --scope user kavu-messaging -- /a b/kavu-messaging-mcp',
    );
  },
);
