import { reportHandled } from '../shared/report-handled';
import type { DevtoolsSession } from './devtools';
import { LANES, LAST, type Lane, MORE, PAGE_RECEIVER } from './page-scripts';

/** So much at a time that the page has room to draw between two batches. */
const BATCH_MESSAGES = 64;
const BATCH_CHARACTERS = 250_000;

/** One loaded document of the window, from its first script until it is left. */
export interface PageDocument {
  readonly id: string;
  isOpen: boolean;
  /**
   * Sends an encoded message; what comes after the document has been left is dropped. A picture may take many seconds, so
   * all else goes first.
   */
  send(text: string, isPicture?: boolean): void;
}

/** A long message would hold up the page; the receiver puts its pieces together again. */
function piecesOf(text: string, lane: Lane): string[] {
  if (text.length <= BATCH_CHARACTERS) return [text];
  // With the flag no character is cut in two.
  const pieces = text.match(PIECE) ?? [];
  return pieces.map((piece, index) => lane + (index < pieces.length - 1 ? MORE : LAST) + piece);
}
const PIECE = new RegExp(`.{1,${BATCH_CHARACTERS / 2}}`, 'gsu');

export function pageDocument(session: DevtoolsSession, contextId: number, id: string): PageDocument {
  let waiting: string[] = [];
  const pictures: string[] = [];
  let isSending = false;

  /** One batch is under way at a time, which keeps the order and lets the next one gather meanwhile. */
  async function sendWaiting(): Promise<void> {
    isSending = true;
    while (document.isOpen && (waiting.length || pictures.length)) {
      if (!waiting.length) waiting.push(pictures.shift()!);
      let characters = 0;
      let count = 0;
      while (count < Math.min(waiting.length, BATCH_MESSAGES) && characters < BATCH_CHARACTERS) {
        characters += waiting[count]!.length;
        count += 1;
      }
      const batch = waiting.slice(0, count).join('\n');
      waiting = waiting.slice(count);
      try {
        await session.send('Runtime.callFunctionOn', {
          functionDeclaration: `function (batch) { globalThis.${PAGE_RECEIVER}?.(batch); }`,
          executionContextId: contextId,
          arguments: [{ value: batch }],
          silent: true,
        });
      } catch (error) {
        if (document.isOpen) reportHandled(error);
        document.isOpen = false;
      }
    }
    isSending = false;
  }

  const document: PageDocument = {
    id,
    isOpen: true,
    send(text, isPicture = false) {
      if (!document.isOpen) return;
      if (isPicture) pictures.push(...piecesOf(text, LANES.pictures));
      else for (const piece of piecesOf(text, LANES.usual)) waiting.push(piece);
      if (!isSending) void sendWaiting();
    },
  };
  return document;
}
