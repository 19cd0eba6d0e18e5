/** Light or dark. The window's page hears of every change; before there is a page the system is asked once. */
import { listeners } from './listeners';
import { askProgram } from './run-program';

/**
 * The program to ask on each platform, and the pattern that means dark in its output. On Windows
 * `AppsUseLightTheme` with the value 0x0 matches, so the answer is dark.
 */
const QUESTIONS: Partial<Record<NodeJS.Platform, { program: string; args: string[]; dark: RegExp }>> = {
  darwin: { program: 'defaults', args: ['read', '-g', 'AppleInterfaceStyle'], dark: /Dark/ },
  win32: {
    program: 'reg.exe',
    args: [
      'query',
      'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize',
      '/v',
      'AppsUseLightTheme',
    ],
    dark: /0x0/,
  },
  linux: { program: 'gsettings', args: ['get', 'org.gnome.desktop.interface', 'color-scheme'], dark: /prefer-dark/ },
};

let dark: boolean | undefined;

export const appearanceChanged = listeners();

export function isDark(): boolean {
  const question = QUESTIONS[process.platform];
  // A false answer is kept too, so the program runs at most once. Unlisted platforms count as
  // light.
  dark ??= question ? question.dark.test(askProgram(question.program, question.args)) : false;
  return dark;
}

export function setAppearance(isDarkNow: boolean): void {
  const before = dark;
  dark = isDarkNow;
  // A first report is stored silently. Going from false to true tells the listeners; true to true
  // does not.
  if (before !== undefined && before !== isDarkNow) appearanceChanged.tell();
}
