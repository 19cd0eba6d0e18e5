/**
 * Messages that the service doesn't have yet, each in a file beside its account's sign-in. So they outlive a quit, go out for
 * that account of that user alone, and are gone once somebody logs out of it.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { reportHandled } from '../../../shared/report-handled';
import { asPlainObject, type Fields } from '../../../shared/values';

const NAME = /^\d+\.json$/;
const placeIn = (accountFolder: string): string => join(accountFolder, 'kavu-waiting');

let last = 0;

/** The file, to be removed when the message is no longer to be sent. Without one it waits in memory alone. */
export function keepMessage(accountFolder: string, message: Fields): string | undefined {
  // Their names tell the order.
  last = Math.max(last + 1, Date.now());
  const place = placeIn(accountFolder);
  const file = join(place, `${last}.json`);
  try {
    mkdirSync(place, { recursive: true, mode: 0o700 });
    // Hundreds may come at once, so none waits for the disk. One that is cut short by a crash is no message.
    writeFileSync(file, JSON.stringify(message), { mode: 0o600 });
    return file;
  } catch (error) {
    reportHandled(error);
    console.error('[bridges] A message could not be kept for the next start:', error);
    return undefined;
  }
}

export function waitingMessages(accountFolder: string): { file: string; message: Fields }[] {
  const place = placeIn(accountFolder);
  const names = existsSync(place) ? readdirSync(place).filter((name) => NAME.test(name)) : [];
  return names.sort().flatMap((name) => {
    const file = join(place, name);
    const message = read(file);
    return message ? [{ file, message }] : [];
  });
}

function read(file: string): Fields | null {
  try {
    return asPlainObject(JSON.parse(readFileSync(file, 'utf8')));
  } catch (error) {
    reportHandled(error);
    return null;
  }
}
