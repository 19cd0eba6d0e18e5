import { SHOW_LIMIT_MS, TOO_SLOW } from '../show-limit';
import WorkbookWorker from './workbook.worker?worker';

export type SheetRows = (string[] | undefined)[];

export interface Sheet {
  name: string;
  /** Texts as the file formats them. Empty rows and cells are holes. */
  rows: SheetRows;
}

export type WorkbookReply = { sheets: Sheet[] } | { error: string };

/** Ends its worker once it is done, no longer wanted, or at work for too long: a small file can unfold to any size. */
export function readWorkbook(bytes: Uint8Array, signal: AbortSignal): Promise<Sheet[]> {
  return new Promise<Sheet[]>((resolve, reject) => {
    const worker = new WorkbookWorker();
    const end = () => {
      clearTimeout(limit);
      worker.terminate();
    };
    const limit = setTimeout(() => {
      end();
      reject(new Error(TOO_SLOW));
    }, SHOW_LIMIT_MS);
    signal.addEventListener('abort', end);
    worker.onmessage = ({ data }: MessageEvent<WorkbookReply>) => {
      end();
      if ('sheets' in data) resolve(data.sheets);
      else reject(new Error(data.error));
    };
    worker.onerror = ({ message }) => {
      end();
      reject(new Error(message));
    };
    worker.postMessage(bytes);
  });
}
