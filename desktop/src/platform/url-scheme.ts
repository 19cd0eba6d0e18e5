/** Makes the application the handler of its links. macOS reads that from the installed package alone. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { reportHandled } from '../shared/report-handled';
import { appFolder, hasDefaultUserData, resourcesFolder } from './folders';
import { runCommand } from './run-program';

export function registerUrlScheme(scheme: string, command: string[]): boolean {
  // A run with data of its own (a test, a second account) leaves the desktop's settings as they are.
  if (!hasDefaultUserData()) return true;
  if (process.platform === 'linux') return registerOnLinux(scheme, command);
  if (process.platform !== 'win32') return false;
  for (const args of windowsRegistryCommands(scheme, command)) settle(runCommand({ program: 'reg.exe', args }));
  return true;
}

function registerOnLinux(scheme: string, command: string[]): boolean {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications');
  const path = join(folder, 'kavu.desktop');
  const icon = [resourcesFolder, appFolder].map((place) => join(place, 'icon.png')).find(existsSync);
  const entry = linuxDesktopEntry(scheme, command, icon);
  // Asking the desktop takes other programs some time, and the answer of the last start still holds.
  if (existsSync(path) && readFileSync(path, 'utf8') === entry) return true;
  mkdirSync(folder, { recursive: true });
  writeFileSync(path, entry);
  settle(runCommand({ program: 'xdg-mime', args: ['default', 'kavu.desktop', `x-scheme-handler/${scheme}`] }));
  return true;
}

function settle(program: ReturnType<typeof runCommand>): void {
  void program.then(({ code, errorText }) => {
    if (code !== 0) reportHandled(new Error(errorText), 'desktop/src/platform/url-scheme:1');
  });
}

export function linuxDesktopEntry(scheme: string, command: string[], icon?: string): string {
  // Quoted as an Exec line wants it, and then once more as every value of the file.
  const words = command.map((word) => `"${word.replace(/(["`$\\])/g, '\\$1').replaceAll('%', '%%')}"`);
  const line = `${words.join(' ')} %u`.replaceAll('\\', '\\\\');
  return [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Kavu',
    `Exec=${line}`,
    ...(icon ? [`Icon=${icon}`] : []),
    'StartupWMClass=Kavu',
    'Terminal=false',
    `MimeType=x-scheme-handler/${scheme};`,
    '',
  ].join('\n');
}

export function windowsRegistryCommands(scheme: string, command: string[]): string[][] {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  const line = [...command, '%1'].map((word) => `"${word}"`).join(' ');
  return [
    ['add', key, '/ve', '/d', `URL:${scheme}`, '/f'],
    ['add', key, '/v', 'URL Protocol', '/d', '', '/f'],
    ['add', `${key}\\shell\\open\\command`, '/ve', '/d', line, '/f'],
  ];
}
