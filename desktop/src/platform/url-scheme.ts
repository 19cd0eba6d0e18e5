/** Makes the application the handler of its links. macOS reads that from the installed package alone. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { reportHandled } from '../shared/report-handled';
import { appFolder, hasDefaultUserData, isPackaged, resourcesFolder } from './folders';
import { runCommand } from './run-program';

/** What the desktop starts for a link. */
export interface LinkHandler {
  command: string[];
  environment: Record<string, string>;
  icon?: string;
  /** It opens links, and has no place in the menu. */
  isHidden?: boolean;
}

export function registerUrlScheme(scheme: string, handler: LinkHandler): boolean {
  // A run with data of its own (a test, a second account) leaves the desktop's settings as they are.
  if (!hasDefaultUserData()) return true;
  if (process.platform === 'linux') return registerOnLinux(scheme, handler);
  if (process.platform !== 'win32') return false;
  // Windows starts a program in no environment but its own: one that needs another is no handler there.
  if (Object.keys(handler.environment).length > 0) return true;
  for (const args of windowsRegistryCommands(scheme, handler.command)) settle(runCommand({ program: 'reg.exe', args }));
  return true;
}

function registerOnLinux(scheme: string, handler: LinkHandler): boolean {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications');
  const path = join(folder, 'kavu.desktop');
  const held = existsSync(path) ? readFileSync(path, 'utf8') : '';
  if (!isPackaged && isOfInstalled(held, handler)) return true;
  const icon = [resourcesFolder, appFolder].map((place) => join(place, 'icon.png')).find(existsSync);
  const entry = linuxDesktopEntry(scheme, { ...handler, icon, isHidden: !isPackaged });
  // Asking the desktop takes other programs some time, and the answer of the last start still holds.
  if (held === entry) return true;
  mkdirSync(folder, { recursive: true });
  writeFileSync(path, entry);
  settle(runCommand({ program: 'xdg-mime', args: ['default', 'kavu.desktop', `x-scheme-handler/${scheme}`] }));
  return true;
}

/** An installed application keeps its links and its place in the menu while somebody tries out a checkout. */
export const isOfInstalled = (entry: string, { command }: LinkHandler): boolean =>
  entry !== '' && !entry.includes('\nNoDisplay=true\n') && !entry.includes(execWords(command));

function settle(program: ReturnType<typeof runCommand>): void {
  void program.then(({ code, errorText }) => {
    if (code !== 0) reportHandled(new Error(errorText));
  });
}

/** Quoted as an Exec line wants it, and then once more as every value of the file. */
const execWords = (words: string[]): string =>
  words
    .map((word) => `"${word.replace(/(["`$\\])/g, '\\$1').replaceAll('%', '%%')}"`)
    .join(' ')
    .replaceAll('\\', '\\\\');

export function linuxDesktopEntry(scheme: string, { command, environment, icon, isHidden }: LinkHandler): string {
  const settings = Object.entries(environment).map(([name, value]) => `${name}=${value}`);
  const program = settings.length > 0 ? `env ${execWords([...settings, ...command])}` : execWords(command);
  return [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Kavu',
    `Exec=${program} %u`,
    ...(icon ? [`Icon=${icon}`] : []),
    'StartupWMClass=Kavu',
    'Terminal=false',
    ...(isHidden ? ['NoDisplay=true'] : []),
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
