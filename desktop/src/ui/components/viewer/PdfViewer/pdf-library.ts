/** The PDF library, set up to run within the page's policy: no code made from text, no WebAssembly. */
import { getDocument, type PDFDocumentLoadingTask, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import imageDecoder from 'pdfjs-dist/wasm/openjpeg_nowasm_fallback.js?url&no-inline';

/** Letter tables and signs that a document may count on instead of bringing its own. */
const data = import.meta.glob<string>(
  [
    '../../../../../../node_modules/pdfjs-dist/cmaps/*.bcmap',
    '../../../../../../node_modules/pdfjs-dist/standard_fonts/Foxit{Symbol,Dingbats}.pfb',
  ],
  { query: '?url&no-inline', import: 'default', eager: true },
);
const addresses = new Map(Object.entries(data).map(([path, url]) => [path.split('/').at(-1), url]));

class OwnFiles {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = addresses.get(filename);
    if (!address) throw new Error(`${filename} is missing`);
    return readOwnFile(new URL(address, document.baseURI).href);
  }
}

/** `fetch` knows no `file:` addresses. */
function readOwnFile(address: string): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('GET', address);
    request.responseType = 'arraybuffer';
    request.onload = () => resolve(new Uint8Array(request.response));
    request.onerror = () => reject(new Error(`Cannot read ${address}`));
    request.send();
  });
}

/** Takes the bytes over. Destroying the task ends its worker too. */
export function openPdf(bytes: Uint8Array): PDFDocumentLoadingTask {
  const port = new Worker(workerUrl, { type: 'module' });
  const worker = PDFWorker.create({ port });
  const task = getDocument({
    data: bytes,
    worker,
    isEvalSupported: false,
    useWasm: false,
    // The name that the library adds becomes a mere fragment.
    wasmUrl: `${new URL(imageDecoder, document.baseURI).href}#/`,
    useWorkerFetch: false,
    verbosity: 0,
    BinaryDataFactory: OwnFiles,
  });
  const destroy = task.destroy.bind(task);
  task.destroy = () => destroy().finally(() => port.terminate());
  return task;
}
