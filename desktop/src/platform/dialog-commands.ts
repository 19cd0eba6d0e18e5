/** The system's own dialogs, as programs to run. A cancelled dialog ends with a code other than zero. */
import { join } from 'node:path';
import type { Command } from './run-program';

export interface Message {
  title: string;
  message: string;
  detail?: string;
  button?: string;
}

export interface SaveRequest {
  folder: string;
  name: string;
  filter?: { name: string; extensions: string[] };
}

export interface DialogProgram {
  program: string;
  message(kind: 'error' | 'warning', options: Message): Command;
  savePath(request: SaveRequest): Command;
  folder(start: string): Command;
}

const whole = ({ message, detail }: Message) => (detail ? `${message}\n\n${detail}` : message);
/**
 * Turns `png` and `jpg` into `*.png *.jpg`, the spaced form that zenity and kdialog take.
 */
const patterns = (extensions: string[]) => extensions.map((extension) => `*.${extension}`).join(' ');

const zenity: DialogProgram = {
  program: 'zenity',
  // The text may hold characters that zenity would read as markup, so markup is switched off. Its
  // own button label stays unless one is given.
  message: (kind, options) => ({
    program: 'zenity',
    args: [
      ...[`--${kind}`, '--no-markup', '--width=420', `--title=${options.title}`, `--text=${whole(options)}`],
      ...(options.button ? [`--ok-label=${options.button}`] : []),
    ],
  }),
  // A filter named Images for png and jpg becomes `Images | *.png *.jpg`.
  savePath: ({ folder, name, filter }) => ({
    program: 'zenity',
    args: [
      ...['--file-selection', '--save', '--confirm-overwrite', '--title=Save', `--filename=${join(folder, name)}`],
      ...(filter ? [`--file-filter=${filter.name} | ${patterns(filter.extensions)}`] : []),
    ],
  }),
  // Joining with a slash ends the path in one, which makes zenity open inside the folder and not
  // select it in its parent.
  folder: (start) => ({
    program: 'zenity',
    args: ['--file-selection', '--directory', '--title=Choose a folder', `--filename=${join(start, '/')}`],
  }),
};

const kdialog: DialogProgram = {
  program: 'kdialog',
  // A warning is shown as `--sorry`, a dialog with a single button. The button label is not passed
  // on here.
  message: (kind, options) => ({
    program: 'kdialog',
    args: ['--title', options.title, kind === 'error' ? '--error' : '--sorry', whole(options)],
  }),
  // Here the same filter is written `Images (*.png *.jpg)`, as a last argument after the path.
  savePath: ({ folder, name, filter }) => ({
    program: 'kdialog',
    args: [
      ...['--title', 'Save', '--getsavefilename', join(folder, name)],
      ...(filter ? [`${filter.name} (${patterns(filter.extensions)})`] : []),
    ],
  }),
  folder: (start) => ({ program: 'kdialog', args: ['--title', 'Choose a folder', '--getexistingdirectory', start] }),
};

/** The values are the script's arguments, never part of its text. */
const appleScript = (line: string, ...values: string[]): Command => ({
  program: 'osascript',
  args: ['-e', 'on run argv', '-e', line, '-e', 'end run', '--', ...values],
});

const osascript: DialogProgram = {
  program: 'osascript',
  // The script picks its values by position, so their order here must match: message, detail,
  // button. The kind is put into the script's text, but can only become one of two fixed words.
  message: (kind, options) =>
    appleScript(
      `display alert (item 1 of argv) message (item 2 of argv) as ${kind === 'error' ? 'critical' : 'warning'} buttons {item 3 of argv}`,
      options.message,
      options.detail ?? '',
      options.button ?? 'OK',
    ),
  // The folder is item 1 and the name item 2, although the script mentions the name first. The
  // filter is not used here.
  savePath: ({ folder, name }) =>
    appleScript(
      'POSIX path of (choose file name default name (item 2 of argv) default location (POSIX file (item 1 of argv)))',
      folder,
      name,
    ),
  folder: (start) => appleScript('POSIX path of (choose folder default location (POSIX file (item 1 of argv)))', start),
};

/** The values come through the environment, for the same reason. */
const powershellForm = (script: string, environment: Record<string, string>): Command => ({
  program: 'powershell.exe',
  args: [
    ...['-NoProfile', '-STA', '-Command'],
    `Add-Type -AssemblyName System.Windows.Forms; [Console]::OutputEncoding=[Text.Encoding]::UTF8; ${script}`,
  ],
  environment,
});

/**
 * Turns a cancelled dialog into exit code 1, as the callers of these programs expect. It relies on
 * the script having put its dialog in `$d`.
 */
const SHOW = "if ($d.ShowDialog() -ne 'OK') { exit 1 }";

export const powershell: DialogProgram = {
  program: 'powershell.exe',
  // The message box has a fixed OK button, so a button label has no effect here.
  message: (kind, options) =>
    powershellForm(
      `[void][Windows.Forms.MessageBox]::Show($env:KAVU_TEXT, $env:KAVU_TITLE, 'OK', '${kind === 'error' ? 'Error' : 'Warning'}')`,
      { KAVU_TEXT: whole(options), KAVU_TITLE: options.title },
    ),
  // Windows Forms wants name and patterns parted by a bar, and the patterns by semicolons:
  // `Images|*.png;*.jpg`. The closing `$d.FileName` prints the chosen path.
  savePath: ({ folder, name, filter }) =>
    powershellForm(
      `$d=New-Object Windows.Forms.SaveFileDialog; $d.InitialDirectory=$env:KAVU_FOLDER; $d.FileName=$env:KAVU_NAME; $d.Filter=$env:KAVU_FILTER; ${SHOW}; $d.FileName`,
      {
        KAVU_FOLDER: folder,
        KAVU_NAME: name,
        KAVU_FILTER: filter ? `${filter.name}|${patterns(filter.extensions).replaceAll(' ', ';')}` : '',
      },
    ),
  // Ends like the save dialog: `SHOW` leaves early on a cancel, otherwise the selected path is
  // printed.
  folder: (start) =>
    powershellForm(
      `$d=New-Object Windows.Forms.FolderBrowserDialog; $d.SelectedPath=$env:KAVU_FOLDER; ${SHOW}; $d.SelectedPath`,
      { KAVU_FOLDER: start },
    ),
};

/** Best first. */
export function dialogPrograms(platform: string, desktop = ''): DialogProgram[] {
  if (platform === 'darwin') return [osascript];
  if (platform === 'win32') return [powershell];
  // Any other platform gets both Linux programs, so the second can stand in where the first is not
  // installed. A desktop name containing KDE, in any case, puts kdialog first.
  return /KDE/i.test(desktop) ? [kdialog, zenity] : [zenity, kdialog];
}
