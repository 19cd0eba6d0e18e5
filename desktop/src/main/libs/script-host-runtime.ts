/**
 * How the product's own programs are started. They are scripts: an installed application runs them with its own
 * executable, a checkout with the system's script host. Each finds the product's command-line tools first on its path.
 */
import { homedir } from 'node:os';
import { join, posix, win32 } from 'node:path';
import { app } from '../../platform';

/** Set to "1", it makes the application's executable run the script that it is given instead of the application. */
export const SCRIPT_HOST_SWITCH = 'KAVU_SCRIPT_HOST';

export interface ScriptHostSpawnConfig {
  command: string;
  args: string[];
  /** The whole environment of the child. */
  env: NodeJS.ProcessEnv;
}

/** The script of a program that comes with the application, such as "remote-client/dist/cli". */
export const productScript = (name: string): string =>
  `${join(app.isPackaged ? app.resourcesFolder : join(app.appFolder, 'companions'), ...name.split('/'))}.js`;

export function getScriptHostSpawnConfig(
  script: string,
  scriptArgs: string[],
  overrides: Record<string, string> = {},
): ScriptHostSpawnConfig {
  const env = withKavuCliPath({ ...process.env, ...overrides });
  const args = [script, ...scriptArgs];
  if (!app.isPackaged) return { command: 'node', args, env };
  return { command: app.executablePath, args, env: { ...env, [SCRIPT_HOST_SWITCH]: '1' } };
}

/** Where the launchers of our command-line tools lie. */
export function getUserCliBinDir(
  environment: NodeJS.ProcessEnv = process.env,
  platform: NodeJS.Platform = process.platform,
  home = homedir(),
): string {
  if (platform !== 'win32') return posix.join(home, '.kavu', 'bin');
  return win32.join(environment.APPDATA || win32.join(home, 'AppData', 'Roaming'), 'Kavu', 'bin');
}

/** The environment with the folder of our command-line tools once, and first, on its path. */
export function withKavuCliPath(
  environment: NodeJS.ProcessEnv,
  platform: NodeJS.Platform = process.platform,
  home = homedir(),
): NodeJS.ProcessEnv {
  const isWindows = platform === 'win32';
  const { delimiter } = isWindows ? win32 : posix;
  const folder = getUserCliBinDir(environment, platform, home);
  const name = isWindows ? 'Path' : 'PATH';
  const inherited = environment[name] || environment.PATH || environment.Path || '';
  const folders = new Set([folder, ...inherited.split(delimiter).filter(Boolean)]);
  // Windows takes any spelling of the name for the same variable, and a child must not get two of them.
  const others = Object.entries(environment).filter(([key]) => !isWindows || key.toLowerCase() !== 'path');
  return { ...Object.fromEntries(others), [name]: [...folders].join(delimiter) };
}
