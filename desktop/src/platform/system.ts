import { access } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { reportHandled } from '../shared/report-handled';
import { fileLog } from './file-log';
import { type Command, runOpener } from './run-program';
import { askTestDesk, type DeskMessage } from './test-desk';
import type { SystemOpener } from './types';

/** PowerShell reads the value from the environment, so that nothing in it is taken for a command. */
const powershell = (script: string, value: string): Command => ({
  program: 'powershell.exe',
  args: ['-NoProfile', '-NonInteractive', '-Command', `$ErrorActionPreference='Stop'; ${script}`],
  environment: { KAVU_VALUE: value },
});

export function openCommand(platform: string, target: string): Command {
  if (platform === 'darwin') return { program: 'open', args: [target] };
  if (platform === 'win32') return powershell('Start-Process -FilePath $env:KAVU_VALUE', target);
  return { program: 'xdg-open', args: [target] };
}

export function showCommand(platform: string, path: string): Command {
  if (platform === 'darwin') return { program: 'open', args: ['-R', path] };
  if (platform === 'win32') {
    return powershell(`Start-Process explorer.exe -ArgumentList ('/select,"' + $env:KAVU_VALUE + '"')`, path);
  }
  const manager = 'org.freedesktop.FileManager1';
  const file = pathToFileURL(path).href.replaceAll("'", '%27');
  return {
    program: 'gdbus',
    args: [
      ...['call', '--session', '--dest', manager, '--object-path', '/org/freedesktop/FileManager1'],
      ...['--method', `${manager}.ShowItems`, `['${file}']`, ''],
    ],
  };
}

/** Some desktops keep the opener running as long as the program that it started. */
const OPENED_MS = 5000;

async function open(message: DeskMessage, command: Command): Promise<void> {
  const answer = await askTestDesk<{ error?: string }>(message);
  if (answer?.error) throw new Error(answer.error);
  if (answer) return;
  const { code, errorText } = await runOpener(command, OPENED_MS);
  if (code === 0) return;
  // What the opener prints is for whoever maintains the system; the address itself may carry a sign-in.
  const reason = errorText.replace(/[a-z][\w+.-]*:\S+/gi, '…');
  fileLog.warn(`[system] ${command.program} ended with code ${code}`, reason);
  throw new Error('No program on this computer could open it.');
}

export const system: SystemOpener = {
  async openAddress(url) {
    const { protocol, href } = new URL(url);
    if (!['http:', 'https:', 'mailto:'].includes(protocol)) throw new Error(`${protocol} addresses are not opened`);
    await open({ kind: 'open-address', url: href }, openCommand(process.platform, href));
  },
  async openPath(path) {
    await access(path);
    await open({ kind: 'open-path', path }, openCommand(process.platform, resolve(path)));
  },
  async showInFolder(path) {
    const full = resolve(path);
    await access(full);
    try {
      await open({ kind: 'show-in-folder', path }, showCommand(process.platform, full));
    } catch (error) {
      // Not every file manager can point at a single file.
      reportHandled(error);
      await open({ kind: 'open-path', path: dirname(full) }, openCommand(process.platform, dirname(full)));
    }
  },
  async shareFile(_window, path) {
    const answer = await askTestDesk<{ supported: boolean; completed: boolean }>({ kind: 'share', path });
    // macOS gives its share menu only to windows that a program draws itself.
    return answer ?? { supported: false, completed: false };
  },
};
