/**
 * Conversations that the page began to draw and never ended: one that holds it up for good would do so again at each
 * start, were it opened by itself. It is noted before it is drawn, since afterwards nothing can be.
 */
import { reportHandled } from '../../../shared/report-handled';

const PREFIX = 'drawing-v1:';
/** By then all has been drawn, since this runs only when the page is free again. */
const SETTLED_MS = 1000;

const notes = new Map<string, ReturnType<typeof setTimeout>>();

function attempt<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch (error) {
    reportHandled(error);
    return undefined;
  }
}

/** As the page found it when it was loaded. */
const unfinished = new Set(
  attempt(() => Object.keys(localStorage).flatMap((key) => (key.startsWith(PREFIX) ? key.slice(PREFIX.length) : []))),
);

export const mayHoldUpPage = (sessionId: string): boolean => unfinished.has(sessionId);

export function noteDrawing(sessionId: string): void {
  if (notes.has(sessionId)) return;
  attempt(() => localStorage.setItem(PREFIX + sessionId, '1'));
  notes.set(
    sessionId,
    setTimeout(() => endNote(sessionId), SETTLED_MS),
  );
}

/** It could not be drawn at all: the page is better off with another one. */
export function noteFailedDrawing(sessionId: string): void {
  noteDrawing(sessionId);
  clearTimeout(notes.get(sessionId));
  notes.delete(sessionId);
}

function endNote(sessionId: string): void {
  clearTimeout(notes.get(sessionId));
  notes.delete(sessionId);
  unfinished.delete(sessionId);
  attempt(() => localStorage.removeItem(PREFIX + sessionId));
}

// A page that is left in order was not held up.
if (typeof addEventListener === 'function') {
  addEventListener('pagehide', () => {
    for (const sessionId of notes.keys()) endNote(sessionId);
  });
}
