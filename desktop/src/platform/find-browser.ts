/*
 * Finds the browser program to open the window with. A program named in the environment is the
 * only candidate, so a wrong name fails instead of quietly giving way to another browser; without
 * one, the usual places of the system are tried in order and the first executable file wins.
 */
import { accessSync, constants, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const PROGRAMS = ['google-chrome', 'google-chrome-stable', 'microsoft-edge', 'chromium', 'chromium-browser'];

/** Where Chrome, Edge and Chromium usually are, best first. */
export function usualBrowserPlaces(platform: string, environment: NodeJS.ProcessEnv): string[] {
  const { HOME = '', PATH = '', PROGRAMFILES, LOCALAPPDATA } = environment;
  if (platform === 'darwin') {
    const programs = ['Google Chrome', 'Microsoft Edge', 'Chromium'].map(
      (name) => `${name}.app/Contents/MacOS/${name}`,
    );
    // Folders come first here: Edge in '/Applications' is found before Chrome in the home folder.
    return ['/Applications', `${HOME}/Applications`].flatMap((folder) => programs.map((name) => `${folder}/${name}`));
  }
  if (platform === 'win32') {
    // An unset variable is dropped, or it would become a path that begins with 'undefined'.
    const folders = [PROGRAMFILES, environment['PROGRAMFILES(X86)'], LOCALAPPDATA].filter(Boolean);
    const programs = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'];
    return programs.flatMap((program) => folders.map((folder) => `${folder}\\${program}`));
  }
  // Names come first: 'google-chrome' in the last folder of PATH beats 'chromium' in the first.
  return PROGRAMS.flatMap((name) => PATH.split(delimiter).map((folder) => join(folder, name)));
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    // Folders can pass the access check too, so the kind is checked as well.
    return statSync(path).isFile();
  } catch {
    // A place without a browser is what most places are.
    return false;
  }
}

export function findBrowser(): string {
  const named = process.env.KAVU_BROWSER;
  const found = named ? [named] : usualBrowserPlaces(process.platform, process.env);
  const path = found.find(isProgram);
  if (path) return path;
  throw new Error(
    named
      ? `KAVU_BROWSER names no program: ${named}`
      : 'Kavu opens its window with Chrome, Edge or Chromium. Install one of them, or name it in KAVU_BROWSER.',
  );
}
