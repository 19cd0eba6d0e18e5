/*
 * Runs the update service against a real HTTP server on the loopback address, with real tar
 * archives and signatures. Publishing fills a table that the server answers from; the service
 * under test reads the feed there, stores the package and swaps the application folder, while its
 * events are recorded. The temporary folder and the server are shared, and are renewed around each
 * test. The table is not, so a test publishes what it needs before it checks.
 */
import { execFileSync } from 'node:child_process';
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { isNewer, updateService } from './updates';

const { publicKey, privateKey } = generateKeyPairSync('ed25519');
const folder = mkdtempSync(join(tmpdir(), 'kavu-update-'));
/**
 * One level down, so that the `.new` and `.old` folders which an installation puts beside it are
 * cleared away too.
 */
const appFolder = join(folder, 'app');
const files: Record<string, string | Buffer> = {};
const server = createServer((request, response) => response.end(files[request.url ?? '']));

function writeApplication(path: string, version: string): void {
  mkdirSync(join(path, 'resources'), { recursive: true });
  writeFileSync(join(path, 'resources', 'package-info.json'), JSON.stringify({ version }));
}
const installedVersion = () =>
  JSON.parse(readFileSync(join(appFolder, 'resources', 'package-info.json'), 'utf8')).version;

/**
 * Another signer makes a feed that is well formed but signed with the wrong key.
 */
function publish(version: string, signer = privateKey): void {
  const source = join(folder, 'next');
  writeApplication(source, version);
  // Packs the contents without their folder, because the installer looks for `resources` directly
  // under the place where it unpacks.
  execFileSync('tar', ['-czf', join(folder, 'next.tar.gz'), '-C', source, '.']);
  files['/package'] = readFileSync(join(folder, 'next.tar.gz'));
  const sha512 = createHash('sha512').update(files['/package']).digest('hex');
  // Must match the text that the service verifies byte for byte. The algorithm is null because
  // Ed25519 brings its own hash.
  const signature = sign(null, Buffer.from(`${version}\n${sha512}`), signer).toString('base64');
  files['/feed'] = JSON.stringify({ version, notes: 'Better', package: '/package', sha512, signature });
}

/**
 * The port is read at each call, so the server must be listening by then.
 */
function service(feed: string | undefined = `http://127.0.0.1:${(server.address() as AddressInfo).port}/feed`) {
  const quit = vi.fn();
  const key = publicKey.export({ type: 'spki', format: 'der' }).toString('base64');
  const updates = updateService({
    feed: feed || undefined,
    key,
    version: '1.9.0',
    appFolder,
    downloadFolder: () => join(folder, 'downloads'),
    quit,
  });
  // Progress is left out: how often it is told depends on how the stream is cut into parts.
  const seen: [name: string, payload: unknown][] = [];
  for (const name of ['checking', 'available', 'none', 'downloaded'] as const) {
    updates.on(name, (payload) => seen.push([name, payload]));
  }
  return { updates, seen, quit };
}

beforeEach(async () => {
  writeApplication(appFolder, '1.9.0');
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});
afterEach(() => {
  server.close();
  // Connections that fetch keeps open would otherwise hold up the closing of the server.
  server.closeAllConnections();
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder);
});

it('installs a signed newer version when the application ends', async () => {
  publish('1.10.0');
  const { updates, seen, quit } = service();
  await updates.check();
  await updates.download();
  expect(seen).toEqual([
    ['checking', undefined],
    ['available', { version: '1.10.0', notes: 'Better' }],
    ['downloaded', { version: '1.10.0' }],
  ]);
  // Downloading only stores the archive; the application folder changes at the end of the run.
  expect(installedVersion()).toBe('1.9.0');
  updates.quitAndInstall();
  expect(quit).toHaveBeenCalled();
  // True because quitAndInstall asked for a new start, not because the installation succeeded.
  expect(await updates.installDownloaded()).toBe(true);
  expect(installedVersion()).toBe('1.10.0');
});

it('says at the next start what it could not install, and leaves nothing of it behind', async () => {
  publish('1.10.0');
  const { updates } = service();
  await updates.check();
  await updates.download();
  // Spoiled after the download has passed its hash check, so tar fails before the application
  // folder is moved.
  writeFileSync(join(folder, 'downloads', 'update.tar.gz'), 'half a package');
  vi.spyOn(console, 'error').mockReturnValueOnce();
  expect(await updates.installDownloaded()).toBe(false);
  expect(installedVersion()).toBe('1.9.0');
  expect(readdirSync(folder).filter((name) => name.startsWith('app'))).toEqual(['app']);
  expect(readdirSync(join(folder, 'downloads'))).toEqual(['failure.txt']);
  // A second service stands for the next run: the message reaches it through failure.txt, which
  // the first reading deletes.
  const next = service().updates;
  expect([next.takeInstallFailure(), next.takeInstallFailure()]).toEqual([
    'Version 1.10.0 could not be installed.',
    null,
  ]);
});

it('loads a version once, however often it is asked for and found', async () => {
  publish('1.10.0');
  const { updates, seen } = service();
  await updates.check();
  await Promise.all([updates.download(), updates.download()]);
  // The version found is already downloaded, so this check tells 'downloaded' in place of
  // 'available'.
  await updates.check();
  expect(seen.map(([name]) => name)).toEqual(['checking', 'available', 'downloaded', 'checking', 'downloaded']);
});

it('touches nothing that its key has not signed', async () => {
  publish('2.0.0', generateKeyPairSync('ed25519').privateKey);
  const stranger = service();
  await expect(stranger.updates.check()).rejects.toThrow(/not signed/);
  // The failed check kept no release, so there is nothing to download.
  await expect(stranger.updates.download()).rejects.toThrow(/no update/);

  publish('2.0.0');
  // The feed's signature still holds; only the hash of the loaded bytes gives the change away.
  files['/package'] = Buffer.from('something else');
  const changed = service();
  await changed.updates.check();
  await expect(changed.updates.download()).rejects.toThrow(/signature/);
  expect(await changed.updates.installDownloaded()).toBe(false);
  expect(() => changed.updates.quitAndInstall()).toThrow();
  expect(installedVersion()).toBe('1.9.0');
});

it('rests without a feed, and finds nothing in an older version', async () => {
  const resting = service('');
  await resting.updates.check();
  publish('1.8.7');
  const current = service();
  await current.updates.check();
  expect(resting.seen).toEqual([]);
  expect(current.seen).toEqual([
    ['checking', undefined],
    ['none', undefined],
  ]);
  // Numbers decide, from the left: 10 beats 9 in the second place, and 2 loses to 10 in the first,
  // though as text it would sort after it.
  expect([isNewer('1.10.0', '1.9.9'), isNewer('1.9.0', '1.9.0'), isNewer('2.0.0', '10.0.0')]).toEqual([
    true,
    false,
    false,
  ]);
});
