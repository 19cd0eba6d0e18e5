/*
 * Turns HTML text into the bytes of a PDF, with a headless browser started for that one call on a
 * profile folder of its own. `printToPdf` owns both and clears them away whether printing
 * succeeds, fails or takes too long. Between the two, `print` drives one tab over the DevTools
 * connection, and `giveDocument` answers that tab's request from memory.
 */
import { mkdtemp } from 'node:fs/promises';
import { join } from 'node:path';
import { reportHandled } from '../shared/report-handled';
import { type Browser, launchBrowser } from './browser';
import type { DevtoolsSession } from './devtools';
import { temporaryFolder } from './folders';
import { removeProfile } from './remove-profile';
import type { PrintToPdf } from './types';

/** Never looked up: the document is handed over in place of an answer. */
const ADDRESS = 'http://document.invalid/';
const LIMIT_MS = 30_000;
/** A4 in inches. */
const PAPER = { paperWidth: 8.27, paperHeight: 11.69 };

export const printToPdf: PrintToPdf = async (html) => {
  const profile = await mkdtemp(join(temporaryFolder, 'kavu-print-'));
  let browser: Browser | undefined;
  try {
    browser = await launchBrowser({ profile, headless: true, args: ['about:blank'] });
    // The `await` keeps `finally` from closing the browser while the page is still printing.
    return await withinLimit(print(browser, html));
  } finally {
    await browser?.close();
    // A document that has been printed is not lost for it.
    await removeProfile(profile).catch((error) => reportHandled(error));
  }
};

async function print({ connection }: Browser, html: string): Promise<Buffer> {
  const { targetId } = await connection.send('Target.createTarget', { url: 'about:blank' });
  const { sessionId } = await connection.send('Target.attachToTarget', { targetId, flatten: true });
  const page = connection.session(sessionId);
  // Listens before the navigation starts, so that a quick load event cannot be missed.
  const loaded = new Promise<void>((resolve) => page.on('Page.loadEventFired', () => resolve()));
  giveDocument(page, html);
  await page.send('Emulation.setScriptExecutionDisabled', { value: true });
  // Has to come before `Page.navigate`: a request that is not paused would go out to a host that
  // doesn't exist.
  await page.send('Fetch.enable', { patterns: [{ urlPattern: ADDRESS }] });
  await page.send('Page.enable');
  await page.send('Page.navigate', { url: ADDRESS });
  await loaded;
  const { data } = await page.send('Page.printToPDF', { ...PAPER, printBackground: true, preferCSSPageSize: true });
  return Buffer.from(data, 'base64');
}

function giveDocument(page: DevtoolsSession, html: string): void {
  page.on('Fetch.requestPaused', ({ requestId }) => {
    void page.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      responseHeaders: [
        { name: 'Content-Type', value: 'text/html; charset=utf-8' },
        { name: 'Content-Security-Policy', value: "sandbox; script-src 'none'" },
      ],
      body: Buffer.from(html).toString('base64'),
    });
  });
}

/**
 * Rejects at the limit but doesn't stop the work; that ends when the caller closes the browser.
 */
function withinLimit<Result>(work: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('The document took too long to print')), LIMIT_MS);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
