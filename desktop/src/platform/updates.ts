/**
 * Updates of an installed package. The feed (KAVU_UPDATE_FEED, or the package's own setting) is a JSON file:
 * {version, notes?, package, sha512, signature}. `package` is the address of a gzipped tar of the application
 * folder, and `signature` the Ed25519 signature, in Base64, of the text "<version>\n<sha512 of the package in hex>".
 * The public key (KAVU_UPDATE_KEY, likewise) is in Base64 (SPKI). Nothing is offered, loaded or installed that
 * this key has not signed; without a feed, or run from a checkout, there are no updates.
 */
import { createHash, createPublicKey, verify } from 'node:crypto';
import { createWriteStream, existsSync, readFileSync, rmSync } from 'node:fs';
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { singleFlight } from '../shared/async';
import { reportHandled } from '../shared/report-handled';
import { runCommand } from './run-program';
import type { UpdateEvents, UpdateService } from './types';

interface Release {
  version: string;
  notes?: string;
  package: string;
  sha512: string;
  signature: string;
}

export interface UpdateParts {
  feed?: string;
  key?: string;
  version: string;
  appFolder: string;
  downloadFolder: () => string;
  /** Asks the application to quit. */
  quit: () => void;
}

export interface InstallingUpdates extends UpdateService {
  /** To be called as the very last thing of a run. True when the application is to start again. */
  installDownloaded(): Promise<boolean>;
}

export function updateService({ feed, key, version, appFolder, downloadFolder, quit }: UpdateParts): InstallingUpdates {
  const listeners = new Map<string, Set<(payload: never) => void>>();
  let found: Release | null = null;
  let downloaded: { release: Release; path: string } | null = null;
  let startsAgain = false;
  const downloadOnce = singleFlight<'', void>();

  function tell<Name extends keyof UpdateEvents>(name: Name, payload: UpdateEvents[Name]): void {
    for (const listener of [...(listeners.get(name) ?? [])]) listener(payload as never);
  }

  const fresh = `${appFolder}.new`;
  const old = `${appFolder}.old`;
  const failureFile = () => join(downloadFolder(), 'failure.txt');

  async function install({ release, path }: { release: Release; path: string }): Promise<void> {
    await rm(fresh, { recursive: true, force: true });
    await mkdir(fresh);
    const { code, errorText } = await runCommand({ program: 'tar', args: ['-xzf', path, '-C', fresh] });
    if (code !== 0) throw new Error(`The update could not be unpacked: ${errorText}`);
    const info = JSON.parse(await readFile(join(fresh, 'resources', 'package-info.json'), 'utf8')) as Release;
    if (info.version !== release.version) throw new Error('The update holds another version than it says');
    await rm(old, { recursive: true, force: true });
    await rename(appFolder, old);
    try {
      await rename(fresh, appFolder);
    } catch (error) {
      await rename(old, appFolder);
      throw error;
    }
  }

  /** Whatever became of the update, nothing of it stays; what can't go now goes before the next one. */
  async function tidy(path: string): Promise<void> {
    // Where neither could be put in place, the old one is all that there is.
    for (const rest of existsSync(appFolder) ? [fresh, old, path] : [path]) {
      await rm(rest, { recursive: true, force: true }).catch((error: unknown) => reportHandled(error));
    }
  }

  return {
    async check() {
      if (!feed || !key) return;
      tell('checking', undefined);
      const release = await readFeed(feed, key);
      found = isNewer(release.version, version) ? release : null;
      if (found && found.version === downloaded?.release.version) tell('downloaded', { version: found.version });
      else if (found) tell('available', { version: found.version, notes: found.notes });
      else tell('none', undefined);
    },
    async download() {
      const release = found;
      if (!release) throw new Error('There is no update to download');
      await downloadOnce('', async () => {
        const path = join(downloadFolder(), 'update.tar.gz');
        await mkdir(downloadFolder(), { recursive: true });
        // The one file is about to be written anew.
        downloaded = null;
        await load(new URL(release.package, feed), path, release.sha512, (percent) => tell('progress', { percent }));
        downloaded = { release, path };
        tell('downloaded', { version: release.version });
      });
    },
    takeInstallFailure() {
      if (!existsSync(failureFile())) return null;
      const failure = readFileSync(failureFile(), 'utf8');
      rmSync(failureFile(), { force: true });
      return failure;
    },
    quitAndInstall() {
      if (!downloaded) throw new Error('No update has been downloaded');
      startsAgain = true;
      quit();
    },
    on(name, listener) {
      const ofName = listeners.get(name) ?? new Set();
      listeners.set(name, ofName.add(listener as (payload: never) => void));
      return () => {
        ofName.delete(listener as (payload: never) => void);
      };
    },
    async installDownloaded() {
      if (!downloaded) return false;
      const { release, path } = downloaded;
      try {
        await install(downloaded);
      } catch (error) {
        // The installed version stays as it was and is offered the update again.
        reportHandled(error);
        console.error('[updater] The update could not be installed:', error);
        const isDenied = ['EACCES', 'EPERM', 'EROFS'].includes((error as NodeJS.ErrnoException).code ?? '');
        const reason = isDenied ? `: you may not change ${appFolder}.` : '.';
        await writeFile(failureFile(), `Version ${release.version} could not be installed${reason}`).catch(
          (unkept: unknown) => reportHandled(unkept),
        );
      }
      await tidy(path);
      return startsAgain;
    },
  };
}

async function readFeed(feed: string, key: string): Promise<Release> {
  const reply = await fetch(feed, { signal: AbortSignal.timeout(15_000), cache: 'no-store' });
  if (!reply.ok) throw new Error(`The update feed answered with status ${reply.status}`);
  const release = (await reply.json()) as Release;
  const signed = Buffer.from(`${release.version}\n${release.sha512}`);
  const publicKey = createPublicKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' });
  if (publicKey.asymmetricKeyType !== 'ed25519') throw new Error('The update key is not an Ed25519 key');
  if (!verify(null, signed, publicKey, Buffer.from(String(release.signature), 'base64'))) {
    throw new Error('The update is not signed with the key of this application');
  }
  return release;
}

/** In bytes; a disk that is full of an update helps nobody. */
const LARGEST_PACKAGE = 2 ** 30;

async function load(from: URL, path: string, sha512: string, onPercent: (percent: number) => void): Promise<void> {
  const reply = await fetch(from);
  if (!reply.ok || !reply.body) throw new Error(`The update could not be loaded (status ${reply.status})`);
  const size = Number(reply.headers.get('content-length'));
  const hash = createHash('sha512');
  let received = 0;
  let told = -1;
  const measure = new Transform({
    transform(part: Buffer, _encoding, done) {
      received += part.length;
      if (received > LARGEST_PACKAGE) return done(new Error('The update is larger than it may be'));
      hash.update(part);
      const percent = size ? Math.min(100, (received / size) * 100) : 0;
      if (Math.floor(percent) > told) {
        told = Math.floor(percent);
        onPercent(percent);
      }
      done(null, part);
    },
  });
  await pipeline(reply.body, measure, createWriteStream(path, { mode: 0o600 }));
  if (hash.digest('hex') === sha512) return;
  await rm(path, { force: true });
  throw new Error('The update does not match its signature');
}

/** Compares "1.10.0" with "1.9.2" by their numbers. */
export function isNewer(candidate: string, current: string): boolean {
  const numbers = (version: string) => version.split(/[.+-]/).map((part) => Number.parseInt(part, 10) || 0);
  const [theirs, ours] = [numbers(candidate), numbers(current)];
  for (let index = 0; index < 3; index++) {
    const difference = (theirs[index] ?? 0) - (ours[index] ?? 0);
    if (difference) return difference > 0;
  }
  return false;
}
