/** Runs beside the page, and so goes on when the page is held up. */
import { deleteNote, writeNote } from './notes';

/** Nothing that is meant to be read takes as long to draw. */
const LIMIT_MS = 5000;

let drawn = '';
/** Those of which there can be no note. */
const settled = new Set<string>();
let limit: ReturnType<typeof setTimeout>;

/** The page tells which conversation it is about to draw, and an empty text once it is free again. */
addEventListener('message', ({ data: sessionId }: MessageEvent<string>) => {
  clearTimeout(limit);
  if (sessionId) {
    limit = setTimeout(() => {
      settled.delete(sessionId);
      void writeNote(sessionId);
    }, LIMIT_MS);
  } else if (!settled.has(drawn)) {
    settled.add(drawn);
    void deleteNote(drawn);
  }
  drawn = sessionId;
});
