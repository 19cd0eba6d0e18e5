/*
 * Shows messages and asks for a save path or a folder through dialog programs of the system. A
 * request goes to the test desk first, and a program starts only when no answer comes from there.
 * The programs are tried in order until one gives an exit code. When no dialog can be shown, a
 * message goes to the console instead, while the two path questions pass the error on to their
 * caller.
 */
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute } from 'node:path';
import { reportHandled } from '../shared/report-handled';
import { type DialogProgram, dialogPrograms, type Message } from './dialog-commands';
import { downloadsFolder } from './folders';
import { type Command, runCommand } from './run-program';
import { askTestDesk } from './test-desk';
import type { Dialogs } from './types';

/** The output of the first dialog program that this system has; null when the dialog was cancelled. */
async function show(command: (dialog: DialogProgram) => Command): Promise<string | null> {
  const programs = dialogPrograms(process.platform, process.env.XDG_CURRENT_DESKTOP);
  for (const program of programs) {
    const { code, output, errorText } = await runCommand(command(program));
    if (code === 0) return output;
    // Null moves on to the next program. Any other code ends the search, or a cancelled dialog
    // would open again in another program.
    if (code !== null) {
      // A missing display also gives a failure code and would otherwise pass for a cancelled
      // dialog.
      if (/cannot open display|could not connect to display/i.test(errorText)) throw new Error(errorText);
      return null;
    }
  }
  throw new Error(`Dialogs need one of these programs: ${programs.map(({ program }) => program).join(', ')}`);
}

async function tell(kind: 'error' | 'warning', message: Message): Promise<void> {
  if (await askTestDesk({ kind, ...message })) return;
  try {
    await show((dialog) => dialog.message(kind, message));
  } catch (error) {
    // Whoever starts the application without a desktop does so from a terminal.
    reportHandled(error);
    console.error([message.message, message.detail].filter(Boolean).join('\n'));
  }
}

export const dialogs: Dialogs = {
  showError: (options) => tell('error', options),
  showWarning: (options) => tell('warning', options),
  async chooseSavePath({ defaultPath, filter }) {
    const answer = await askTestDesk<{ path: string | null }>({ kind: 'save-path', defaultPath, filter });
    if (answer) return answer.path;
    // '/home/a/b.pdf' gives the folder '/home/a' and the name 'b.pdf'; a bare 'b.pdf' goes to the
    // downloads folder.
    const name = basename(defaultPath ?? '');
    const folder = defaultPath && isAbsolute(defaultPath) ? dirname(defaultPath) : downloadsFolder();
    // Empty output counts as cancelled.
    return (await show((dialog) => dialog.savePath({ folder, name, filter }))) || null;
  },
  async chooseFolder({ defaultPath }) {
    const answer = await askTestDesk<{ path: string | null }>({ kind: 'folder', defaultPath });
    if (answer) return answer.path;
    const path = await show((dialog) => dialog.folder(defaultPath || homedir()));
    // macOS ends a folder's path with its separator.
    return path && path.length > 1 ? path.replace(/\/$/, '') : path;
  },
};
