/** Where the application runs from and where it keeps its data. */
import { accessSync, constants, existsSync, mkdirSync, readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Written into an installed package; a checkout has none. */
interface PackageInfo {
  version: string;
  /** Address of the update feed and the public key that its packages are signed with (see updates.ts). */
  updateFeed?: string;
  updateKey?: string;
}

function findAppFolder(): string {
  let folder = dirname(fileURLToPath(import.meta.url));
  while (!existsSync(join(folder, 'package.json')) && dirname(folder) !== folder) folder = dirname(folder);
  return folder;
}

const readJson = (path: string) => JSON.parse(readFileSync(path, 'utf8')) as PackageInfo;

export const appFolder = findAppFolder();
const packageFile = join(appFolder, 'resources', 'package-info.json');
export const isPackaged = existsSync(packageFile);
export const packageInfo: PackageInfo = readJson(isPackaged ? packageFile : join(appFolder, 'package.json'));
export const resourcesFolder = isPackaged ? dirname(packageFile) : appFolder;
export const temporaryFolder = tmpdir();

/** The user-data folder of a system, when no setting names another. */
export function defaultUserDataFolder(platform: string, environment: NodeJS.ProcessEnv, home: string): string {
  if (platform === 'darwin') return join(home, 'Library', 'Application Support', 'Kavu');
  if (platform === 'win32') return join(environment.APPDATA || join(home, 'AppData', 'Roaming'), 'Kavu');
  return join(environment.XDG_CONFIG_HOME || join(home, '.config'), 'Kavu');
}

export const hasDefaultUserData = (): boolean => !process.env.KAVU_USER_DATA;

let created: string | undefined;

export function userDataFolder(): string {
  const folder = resolve(process.env.KAVU_USER_DATA || defaultUserDataFolder(process.platform, process.env, homedir()));
  // Credentials and conversations lie below, so nobody else may look in.
  if (created !== folder) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    // Nothing works without it, least of all the window, which could not say why.
    accessSync(folder, constants.W_OK);
  }
  created = folder;
  return folder;
}

/** Linux lets the user name this folder in a file of its own. */
export function downloadsFolder(): string {
  const usual = join(homedir(), 'Downloads');
  if (process.platform !== 'linux') return usual;
  const settings = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
  if (!existsSync(settings)) return usual;
  const named = /^\s*XDG_DOWNLOAD_DIR="(.+)"/m.exec(readFileSync(settings, 'utf8'))?.[1];
  return named?.replace(/^\$HOME/, homedir()) ?? usual;
}
