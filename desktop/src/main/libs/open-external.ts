/**
 * Opens what the user has clicked. Links and files may come from agents and other people, so nothing that could
 * run is started: it is shown in its folder, where the user can look at it first.
 */
import { existsSync } from 'node:fs';
import { open, realpath, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { system } from '../../platform';
import { getHomePath } from './system-info';

const ADDRESS = /^(https?|mailto):/i;
/** Two letters at least: a single one is a Windows drive. */
const OTHER_SCHEME = /^[a-z][a-z\d+.-]+:/i;

const PROGRAMS = new Set(
  // Programs, installers, shortcuts and settings files that act when they are opened
  (
    'exe com scr pif cpl msc msi msp msix msixbundle appx appxbundle appinstaller application appref-ms gadget jar jnlp ' +
    'lnk url website scf reg inf ins isp chm hlp hta xll settingcontent-ms library-ms search-ms ' +
    'pkg mpkg dmg webloc inetloc fileloc terminal mobileconfig ' +
    'desktop appimage deb rpm snap flatpak flatpakref run bin ' +
    // Disks, which open with what lies on them, and connections that share this computer's
    'iso img vhd vhdx rdp ' +
    // Scripts
    'bat cmd ps1 psm1 psd1 vb vbs vbe js jse mjs cjs ws wsf wsc wsh sct sh bash zsh fish csh ksh command tool ' +
    'py pyc pyw pyz pl rb php lua tcl scpt applescript ahk au3'
  ).split(' '),
);
const BUNDLES = new Set('app pkg mpkg workflow action scptd bundle prefpane saver plugin appex kext'.split(' '));

/** Opens an address in its default program, a file or folder in its own. Fails with the system's text. */
export async function openExternal(pathOrUrl: string): Promise<void> {
  const target = String(pathOrUrl);
  if (!target.trim()) throw new Error('There is nothing to open.');
  if (ADDRESS.test(target)) return system.openAddress(target);
  if (OTHER_SCHEME.test(target)) throw new Error('Kavu opens web and mail addresses, files and folders only.');
  await openLocalPath(/^~(?=$|[\\/])/.test(target) ? join(getHomePath(), target.slice(1)) : target);
}

/** Opens a document or folder; a program, script, installer, shortcut or application bundle is only shown. */
export async function openLocalPath(path: string): Promise<void> {
  // Only to look there would tell another computer who asks.
  if (/^[\\/]{2}/.test(path)) throw new Error('Kavu opens no files of other computers.');
  if (!existsSync(path)) throw new Error('There is no such file on this computer.');
  if (await canRun(path)) await system.showInFolder(path);
  else await system.openPath(path);
}

async function canRun(path: string): Promise<boolean> {
  // A link is judged by what it leads to.
  const target = await realpath(path);
  const info = await stat(target);
  // Windows ignores dots and blanks at the end of a name, and a colon names a part of the file.
  const name = (basename(target).split(':')[0] ?? '').replace(/[. ]+$/, '');
  const extension = extname(name).slice(1).toLowerCase();
  if (info.isDirectory()) return BUNDLES.has(extension);
  // A pipe or a device: whoever looks into it may wait for ever.
  if (!info.isFile()) return true;
  if (PROGRAMS.has(extension)) return true;
  // Some file systems mark every file as executable; only then does the content decide.
  return process.platform !== 'win32' && (info.mode & 0o111) !== 0 && (!extension || (await beginsLikeProgram(target)));
}

const PROGRAM_STARTS = ['2321', '7f454c46', '4d5a', 'feedface', 'feedfacf', 'cefaedfe', 'cffaedfe', 'cafebabe'];

async function beginsLikeProgram(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4), 0, 4, 0);
    const start = buffer.toString('hex', 0, bytesRead);
    return PROGRAM_STARTS.some((mark) => start.startsWith(mark));
  } finally {
    await file.close();
  }
}
