import { reportHandled } from '../shared/report-handled';
import type { DevtoolsSession } from './devtools';
import { PAGE_RECEIVER } from './page-scripts';

/** So much at a time that the page has room to draw between two batches. */
const BATCH_MESSAGES = 64;
const BATCH_CHARACTERS = 1_000_000;

/** One loaded document of the window, from its first script until it is left. */
export interface PageDocument {
  readonly id: string;
  isOpen: boolean;
  /** Sends an encoded message; what comes after the document has been left is dropped. */
  send(text: string): void;
}

export function pageDocument(session: DevtoolsSession, contextId: number, id: string): PageDocument {
  let waiting: string[] = [];
  let isSending = false;

  /** One batch is under way at a time, which keeps the order and lets the next one gather meanwhile. */
  async function sendWaiting(): Promise<void> {
    isSending = true;
    while (document.isOpen && waiting.length) {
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
    send(text) {
      if (!document.isOpen) return;
      waiting.push(text);
      if (!isSending) void sendWaiting();
    },
  };
  return document;
}
