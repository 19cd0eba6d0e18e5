/** Where a picture of a text comes from. */
import { createContext } from 'react';
import { registerUserReset } from '../../../store/user-reset';
import { decoded, isNetworkPath } from './link-target';

/** The file whose text is shown, beside which its pictures lie. */
export interface TextFile {
  path: string;
  workspace: string;
  threadId: string;
}

export const ShownFile = createContext<TextFile | null>(null);

/** The path of a picture as its text gives it, seen from where the text's own path begins. */
export function pathBeside({ path }: Pick<TextFile, 'path'>, source: string): string | null {
  const target = decoded(source.replace(/[?#].*$/, ''));
  if (!target || isNetworkPath(target) || /^[a-z][a-z\d+.-]*:/i.test(target)) return null;
  if (target.startsWith('/')) return target;
  const parts = path.split(/[\\/]/).slice(0, -1);
  for (const part of target.split(/[\\/]/)) {
    if (part === '..' && parts.length && parts.at(-1) !== '..') parts.pop();
    else if (part !== '.') parts.push(part);
  }
  return parts.join('/');
}

/** Pictures that the user has asked for; what they are drawn in may come and go. */
export const wantedPictures = new Set<string>();
registerUserReset(() => wantedPictures.clear());
