/**
 * Knows which conversation held up the page for good. It would do so again at each start, were it opened by itself.
 */
import { reportHandled } from '../../../../shared/report-handled';
import { readNotes, writeNote } from './notes';
import WatchWorker from './watch.worker?worker';

/** All has been drawn when the page rests after this time. It never does where it is held up. */
const FREE_AGAIN_MS = 1000;
/** A page that is always at work is free as well. */
const LONGEST_WORK_MS = 3000;

const isPage = typeof Worker !== 'undefined';
const heldUp = new Set<IDBValidKey>();
let watch: Worker | undefined;
let drawn = '';

/** Done before the first conversation is opened. */
export const notesRead: Promise<void> = (isPage ? readNotes() : Promise.resolve([])).then((ids) => {
  for (const id of ids) heldUp.add(id);
}, reportHandled);

export const mayHoldUpPage = (sessionId: string): boolean => heldUp.has(sessionId);

/** To be called before something new of the conversation is drawn. */
export function watchDrawing(sessionId: string): void {
  if (!isPage || sessionId === drawn) return;
  watch ??= new WatchWorker();
  watch.postMessage(sessionId);
  if (!drawn) {
    const free = () => {
      heldUp.delete(drawn);
      drawn = '';
      watch?.postMessage('');
    };
    setTimeout(() => requestIdleCallback(free, { timeout: LONGEST_WORK_MS }), FREE_AGAIN_MS);
  }
  drawn = sessionId;
}

/** It could not be drawn at all: the page is better off with another one. */
export const noteFailedDrawing = (sessionId: string): Promise<unknown> => writeNote(sessionId).catch(reportHandled);
