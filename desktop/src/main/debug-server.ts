/**
 * Lets a developer's tools drive and inspect the main window over loopback HTTP, and hand server events to
 * the page as if the back end had sent them. Development mode only.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { app } from '../platform';
import type { DesktopWindow } from '../platform/types';
import { errorText } from '../shared/error-text';
import { reportHandled } from '../shared/report-handled';
import { DEBUG_PORT } from './config';
import { answerJson, listenOnLoopback, readBoundedBody } from './libs/loopback-server';
import { getMainWindow } from './main-window';

const BODY_LIMIT = 16 * 1024 * 1024;

type Body = Record<string, unknown>;
/**
 * A route returns what is sent as JSON with status 200, and reports a failure by throwing, which
 * the server turns into a 500.
 */
type Route = (window: DesktopWindow, request: IncomingMessage, url: URL) => Promise<object>;

/**
 * A function, so that the user data folder is read at each use and not while the module loads.
 */
const screenshotFolder = (): string => join(app.userDataFolder, 'screenshots');

/** Development goes on without the server when its port is taken. */
export async function startDebugServer(port = DEBUG_PORT): Promise<void> {
  // Made before the server listens, since the screenshot route writes into it without creating it.
  await mkdir(screenshotFolder(), { recursive: true });
  await listenOnLoopback(async (request, response) => {
    // Only a web page sends an origin, and no page has any business here.
    if (request.headers.origin !== undefined) return answerJson(response, 403);
    try {
      // A request carries only its path and query, which URL cannot parse without a base. The base
      // serves for parsing alone.
      const url = new URL(request.url ?? '/', `http://localhost:${port}`);
      // The query is not part of the key: 'GET /screenshot?scale=0.5' finds 'GET /screenshot'.
      const route = routes[`${request.method} ${url.pathname}`];
      if (!route) return answerJson(response, 404, { error: 'Not found' });
      // Looked up for each request, so a window that was closed or replaced in the meantime is
      // noticed.
      const window = getMainWindow();
      if (!window) throw new Error('The main window is closed');
      // The route is awaited before answerJson is called, so a route that fails has sent nothing
      // yet and the catch block can still answer 500.
      answerJson(response, 200, await route(window, request, url));
    } catch (error) {
      reportHandled(error);
      answerJson(response, 500, { error: errorText(error) });
    }
  }, port);
  console.log(`[debug] Control server running at http://localhost:${port}`);
}

/**
 * Partial makes every lookup possibly undefined, so the compiler insists on the check behind the
 * 404.
 */
const routes: Partial<Record<string, Route>> = {
  'GET /status': async ({ page }) => ({ running: true, pid: process.pid, url: page.url() }),
  'GET /bounds': async (window) => ({ success: true, bounds: window.bounds() }),
  'GET /screenshot': async ({ page }, _request, url) => {
    // Without a scale the value is 1 and the picture is stored unchanged. Text that is no number
    // gives NaN, which fails both comparisons below and has the same effect.
    const scale = Number.parseFloat(url.searchParams.get('scale') ?? '1');
    const picture = await page.screenshot();
    // Colons are not allowed in Windows file names, so a time such as 12:30:05.250Z becomes
    // 12-30-05-250Z.
    const path = join(screenshotFolder(), `screenshot-${new Date().toISOString().replace(/[:.]/g, '-')}.png`);
    await writeFile(path, scale > 0 && scale < 1 ? await resize(page, picture, scale) : picture);
    return { success: true, path };
  },
  'POST /click': async ({ page }, request) => {
    const { x, y } = await parseBody(request);
    if (typeof x !== 'number' || typeof y !== 'number') throw new Error('x and y must be numbers');
    await page.click(x, y);
    return { success: true };
  },
  'POST /type': async ({ page }, request) => {
    await page.typeText(textField(await parseBody(request), 'text'));
    return { success: true };
  },
  'POST /key': async ({ page }, request) => {
    await page.pressKey(textField(await parseBody(request), 'key'));
    return { success: true };
  },
  'POST /eval': async ({ page }, request) => ({
    success: true,
    result: await page.evaluate(textField(await parseBody(request), 'code')),
  }),
  'POST /server-event': async (window, request) => {
    window.push('server-event', JSON.stringify(await parseBody(request)));
    return { success: true };
  },
};

/**
 * An empty or malformed body counts as {}, so the caller learns of it from the field checks, for
 * example as 'text must be text'.
 */
async function parseBody(request: IncomingMessage): Promise<Body> {
  const text = await readBoundedBody(request, BODY_LIMIT);
  if (!text) return {};
  try {
    return JSON.parse(text);
  } catch (error) {
    reportHandled(error);
    return {};
  }
}

function textField(body: Body, name: string): string {
  // JSON.parse also yields null for the body 'null', whatever the type says, hence the optional
  // access.
  const value = body?.[name];
  if (typeof value !== 'string') throw new Error(`${name} must be text`);
  return value;
}

/** The page has the picture codec that Node lacks. */
async function resize(page: DesktopWindow['page'], picture: Buffer, scale: number): Promise<Buffer> {
  // The picture travels inside the script as base64, which contains no quotes or line breaks and
  // so fits a quoted literal. Each side is rounded and kept at 1 or more, as a canvas without
  // width or height yields no picture: 1001 pixels at 0.5 become 501, and 1 pixel at 0.2 stays 1.
  // The script answers with the part of the data URL after the comma.
  const resized = await page.evaluate(`(async () => {
    const bytes = Uint8Array.from(atob('${picture.toString('base64')}'), (character) => character.charCodeAt(0));
    const image = await createImageBitmap(new Blob([bytes], { type: 'image/png' }));
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, Math.round(image.width * ${scale}));
    canvas.height = Math.max(1, Math.round(image.height * ${scale}));
    canvas.getContext('2d').drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL('image/png').split(',')[1];
  })()`);
  return Buffer.from(String(resized), 'base64');
}
