// Installs what a fresh clone lacks: the packages of the lock file and a browser for the window.
// Uses nothing but Node, so that it runs before anything is installed.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

/** Whether system packages can be installed without asking anybody. */
export const canInstall = process.platform === 'linux' && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get');

/** Runs a program in the project's folder with its output shown; ends this process when it fails. */
export function run(command, args, options = {}) {
  const { status, signal, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options });
  if (error) throw error;
  if (status !== 0) process.exit(status ?? (signal ? 1 : 0));
}

/** The same for one of the installed tools; `through` is a program that runs it. */
export function runTool(name, args, through = []) {
  const isWindows = process.platform === 'win32';
  const tool = join(root, 'node_modules', '.bin', isWindows ? `${name}.cmd` : name);
  const [command, ...rest] = [...through, tool, ...args];
  run(command, rest, { shell: isWindows });
}

export function prepare() {
  if (Number(process.versions.node.split('.')[0]) < 20) {
    console.error(`Kavu needs Node 20 or newer; this is ${process.version}.`);
    process.exit(1);
  }
  installPackages();
  if (!findBrowser()) installBrowser();
}

function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  const stamp = join(root, 'node_modules', '.kavu-installed');
  const wanted = `${lock} ${process.version} ${process.platform} ${process.arch}`;
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  console.log('Installing packages...');
  run(process.platform === 'win32' ? 'npm.cmd' : 'npm', ['ci', '--no-audit', '--no-fund'], {
    shell: process.platform === 'win32',
  });
  writeFileSync(stamp, wanted);
}

/** The places that the application itself looks at, too (desktop/src/platform). */
function findBrowser() {
  const usual = {
    darwin: ['Google Chrome', 'Microsoft Edge', 'Chromium'].map((name) => `/Applications/${name}.app`),
    win32: [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA].flatMap((folder) =>
      folder ? [join(folder, 'Google/Chrome/Application'), join(folder, 'Microsoft/Edge/Application')] : [],
    ),
  };
  const names = ['google-chrome', 'google-chrome-stable', 'microsoft-edge', 'chromium', 'chromium-browser'];
  const onPath = (process.env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)));
  return [process.env.KAVU_BROWSER, ...(usual[process.platform] ?? onPath)].find((path) => path && isUsable(path));
}

function isUsable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function installBrowser() {
  if (!canInstall) {
    console.error(
      'Kavu opens its window with Chrome, Edge or Chromium. Install one of them, or name it in KAVU_BROWSER.',
    );
    process.exit(1);
  }
  console.log('Installing Chromium...');
  installSystemPackages(['chromium']);
}

export function installSystemPackages(names) {
  const options = { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
  run('apt-get', ['update', '-qq'], options);
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...names], options);
}
