import { errorText } from '../shared/error-text';
import { reportHandled } from '../shared/report-handled';
import { fileLog } from './file-log';
import { system } from './system';

const OUTSIDE = new Set(['http:', 'https:', 'mailto:']);

const isOutsideAddress = (url: string): boolean => URL.canParse(url) && OUTSIDE.has(new URL(url).protocol);

/** Gives an address that the page wanted to go to, to its default program; any other kind goes nowhere. */
export function openOutside(url: string): void {
  if (!isOutsideAddress(url)) return;
  system.openAddress(url).catch((error) => {
    reportHandled(error);
    fileLog.warn('[window] A link could not be opened', errorText(error));
  });
}
