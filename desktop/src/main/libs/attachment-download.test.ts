/*
 * Runs the download, preview and picture code against a small HTTP service that is started once
 * for the whole run. Each test scripts the service's replies with service.answer and then looks at
 * what came back, what lies in the folder and which requests were recorded. A new temporary folder
 * for each test serves both as downloads folder and as cache, so no file passes from one test to
 * the next. The naming, address and pruning rules are pure functions and are checked directly,
 * without the service.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startTestService, type TestService } from './backend-client/test-service';

// An empty module is enough here: options() passes downloadsDir and openPath, so the downloader
// never reaches for app.downloadsFolder or the real opener.
vi.mock('../../platform', () => ({}));
vi.mock('./auth', () => ({}));
vi.mock('../config', () => ({ BACKEND_URL: '' }));
/**
 * Imported dynamically, after the mocks are registered, so that these modules load with the mocked
 * ones beneath them.
 */
const { attachmentUrl, downloadAndOpenAttachment, filenameFromContentDisposition, safeAttachmentFilename } =
  await import('./attachment-download');
const { fetchPublicPicture } = await import('./public-picture');
const { getAttachmentPreviewCached, selectPruneVictims } = await import('./attachment-preview-cache');

let service: TestService;
let folder: string;
/**
 * Nothing in this file clears its calls between tests. The test of simultaneous downloads compares
 * the whole list, so a test that opens a download must not be placed before it.
 */
const opened = vi.fn(async () => {});
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.close());
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kavu-files-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * A function and not a constant, because service.url and folder get their values in the hooks. The
 * slash at the end of backendUrl makes the requests depend on its being stripped before a path is
 * joined to it.
 */
const options = () => ({
  backendUrl: `${service.url}/`,
  authHeader: { Authorization: 'Bearer t' },
  downloadsDir: folder,
  cacheDir: folder,
  openPath: opened,
});
const download = (uri: string, filename?: string) => downloadAndOpenAttachment({ uri, filename }, options());
const preview = (uri: string, variant?: 'thumbnail') => getAttachmentPreviewCached({ uri, variant }, options());

// The URL parser resolves dot segments, also when they are written as %2e or parted by
// backslashes: the third path becomes /api/user/devices and matches no attachment prefix. An
// address starting with @ would turn the service's host into a user name and lead to another host,
// hence the rule that a path starts with a slash.
test.each([
  ['/api/a2a/attachments/1?disposition=inline', true],
  ['/api/workspace/uploads/a%20b.png', true],
  ['/api/a2a/attachments/../../user/devices', false],
  ['/api/a2a/attachments/%2e%2e/%2E%2e/user/devices', false],
  ['/api/a2a/attachments/..\\..\\user', false],
  ['/api/user/config', false],
  ['@elsewhere.example/api/a2a/attachments/1', false],
  ['', false],
])('%s is an attachment: %s', (uri, allowed) => {
  expect(attachmentUrl('https://kavu.example/', uri) !== null).toBe(allowed);
});

// The right-to-left mark would make the fourth name look as if it ended in .pdf. In the long name
// each character takes 3 bytes: 200 less 4 for the ending leaves 196, which holds 65 whole
// characters, and the one cut in two is dropped. A stem of nothing but dots and underscores, as in
// the fifth and sixth, gives way to the default name.
test.each([
  ['../../secret/report.pdf', 'report.pdf'],
  ['C:\\files\\report.pdf', 'report.pdf'],
  ['what: a  "name"?.txt', 'what_ a _name__.txt'],
  ['invoice\u202efdp.exe', 'invoice_fdp.exe'],
  ['..', 'attachment'],
  ['??.pdf', 'attachment'],
  ['nul.txt', 'nul_.txt'],
  [`${'報'.repeat(90)}.pdf`, `${'報'.repeat(65)}.pdf`],
  [undefined, 'attachment'],
])('%s is saved as %s', (name, expected) => {
  expect(safeAttachmentFilename(name)).toBe(expected);
});

// The encoded filename* wins over the plain one, wherever it stands. In 100%.txt the percent sign
// begins no valid escape, so decoding throws and the name is taken as it is.
test.each([
  [`attachment; filename="plain.txt"; filename*=utf-8''gr%C3%BC%C3%9Fe.txt`, 'grüße.txt'],
  ['attachment; filename=plain.txt; size=3', 'plain.txt'],
  ['attachment; filename="100%.txt"', '100%.txt'],
  ['attachment', undefined],
  [null, undefined],
])('%s names %s', (header, expected) => {
  expect(filenameFromContentDisposition(header)).toBe(expected);
});

test('files of one name that arrive together are all kept, and one that is clicked twice comes once', async () => {
  service.answer(({ path }) => ({ body: path, headers: { 'content-disposition': 'inline; filename="a.txt"' } }));
  // The number 2 is already taken by a file of the user's own, so the three downloads must share
  // out a.txt, a-1.txt and a-3.txt and leave this one untouched.
  writeFileSync(join(folder, 'a-2.txt'), 'mine');
  const uris = ['1', '2', '3', '3'].map((id) => `/api/channels/media/${id}`);
  const saved = await Promise.all(uris.map((uri) => download(uri)));
  expect(readdirSync(folder).sort()).toEqual(['a-1.txt', 'a-2.txt', 'a-3.txt', 'a.txt']);
  // Each body is its own request path, so this shows that no download was written over another.
  // The two calls for id 3 get the same path back and read the same file.
  expect(saved.map(({ path }) => readFileSync(path, 'utf8'))).toEqual(uris);
  // Sorted, as the order in which the downloads finish is not fixed. The set counts the doubled
  // click once: four calls, three files opened.
  expect(opened.mock.calls.flat().sort()).toEqual([...new Set(saved.map(({ path }) => path))].sort());
});

test('the token stays with the service when the bytes lie elsewhere, and a failure leaves nothing behind', async () => {
  service.answer(({ path }) =>
    path === '/elsewhere' ? { body: 'bytes' } : { status: 302, headers: { location: '/elsewhere' } },
  );
  // The spaces around the address are trimmed before it is checked.
  const { path } = await download(' /api/a2a/attachments/1 ', 'b.txt');
  expect(readFileSync(path, 'utf8')).toBe('bytes');
  // The first request goes to the service with the token, the second follows the redirect without
  // it.
  expect(service.requests.map(({ headers }) => headers.authorization)).toEqual(['Bearer t', undefined]);
  // Removed so that the check for an empty folder at the end speaks for the failures alone.
  rmSync(path);

  // Promises 100 bytes, sends 4 and then drops the connection, so the download fails after its
  // temporary file exists. Returning undefined leaves the reply to the lines above.
  service.answer((_, response) => {
    response.writeHead(200, { 'content-length': '100' }).write('half');
    setImmediate(() => response.destroy());
    return undefined;
  });
  await expect(download('/api/a2a/attachments/1', 'b.txt')).rejects.toThrow();
  service.answer(() => ({ status: 307 }));
  await expect(download('/api/a2a/attachments/1')).rejects.toThrow('Download redirect missing Location (307)');
  service.answer(() => ({ status: 410, body: '' }));
  await expect(download('/api/a2a/attachments/1')).rejects.toThrow('Download failed (410)');
  // Refused by the address check, before a request is made.
  await expect(download('/api/user/config')).rejects.toThrow('Unsupported attachment URI');
  expect(readdirSync(folder)).toEqual([]);
});

test('the page of a network in between is no file, but some files are pages', async () => {
  const body = '<!DOCTYPE html><title>Sign in to this network</title>';
  const type = { 'content-type': 'text/html; charset=utf-8' };
  // The rows take the ways of the check in turn: the declared type, the first bytes when no type
  // is given, a name that itself ends in .html, and a content-disposition header, which counts as
  // the service's own word.
  const answers = [
    { name: 'report.pdf', headers: type, isFile: false },
    { name: 'report.pdf', headers: {}, isFile: false },
    { name: 'page.html', headers: type, isFile: true },
    { name: 'saved page', headers: { ...type, 'content-disposition': 'attachment' }, isFile: true },
  ];
  for (const { name, headers, isFile } of answers) {
    service.answer(() => ({ body, headers }));
    const saved = download('/api/a2a/attachments/1', name);
    if (isFile) expect(readFileSync((await saved).path, 'utf8')).toBe(body);
    else await expect(saved).rejects.toThrow('Something other than Kavu has answered.');
  }
  // Neither the refused pages nor their temporary files remain.
  expect(readdirSync(folder).sort()).toEqual(['page.html', 'saved page']);
});

test('a preview is fetched once; a damaged copy is fetched again, and a page of the network in between is none', async () => {
  const picture = { dataBase64: Buffer.from('picture').toString('base64'), mimeType: 'image/png' };
  service.answer(() => ({ body: '<html>Sign in to this network</html>', headers: { 'content-type': 'text/html' } }));
  await expect(preview('/api/workspace/uploads/p.png?disposition=inline')).rejects.toThrow('Something other than Kavu');
  // Forgets the request that got the sign-in page, so that the counts below start with the
  // picture. The same address then yields the picture, which shows that the page was not kept.
  service.requests.length = 0;
  service.answer(() => ({ body: 'picture', headers: { 'content-type': 'image/png' } }));
  const uri = '/api/workspace/uploads/p.png?disposition=inline';
  expect([await preview(uri), await preview(uri)]).toEqual([picture, picture]);
  expect(service.requests).toHaveLength(1);
  const cached = join(folder, 'previews');
  // Half a JSON object makes the details unreadable. That counts as a miss, so the next read
  // fetches and writes the entry anew, and the one after it comes from disk: two requests in
  // total.
  writeFileSync(join(cached, readdirSync(cached).find((name) => name.endsWith('.json'))!), '{');
  expect([await preview(uri), await preview(uri)]).toEqual([picture, picture]);
  expect(service.requests).toHaveLength(2);

  // The original of this address is in the cache, but a thumbnail has a key and folder of its own
  // and so does not find it.
  await expect(preview(uri, 'thumbnail')).rejects.toThrow('only available for A2A attachments');
  // Unlike a download, a preview does not follow a redirect from the service.
  service.answer(() => ({ status: 302, headers: { location: '/' }, body: '' }));
  await expect(preview('/api/a2a/attachments/1')).rejects.toThrow('Preview failed (302)');
});

test('a thumbnail comes from the address that the service names', async () => {
  service.answer(({ path }) => (path === '/cdn' ? { body: 'small' } : { body: { url: `${service.url}/cdn` } }));
  const thumbnail = await preview('/api/a2a/attachments/7/file?disposition=inline', 'thumbnail');
  // The reply from /cdn names no type, so the thumbnail falls back to image/jpeg.
  expect(thumbnail).toEqual({ dataBase64: Buffer.from('small').toString('base64'), mimeType: 'image/jpeg' });
  // Only the id 7 is taken from the address; the rest of the path and its query are dropped.
  expect(service.requests.map(({ method, path, headers }) => [method, path, headers.authorization])).toEqual([
    ['POST', '/api/a2a/attachments/7/open-url?variant=thumbnail', 'Bearer t'],
    ['GET', '/cdn', undefined],
  ]);
});

test('previews that were read longest ago make room, the one just written stays', () => {
  // Key 0 is the newest and key 3 the oldest, as the times fall from 100 to 97.
  const entries = [10, 70, 20, 30].map((size, index) => ({ key: `${index}`, size, mtimeMs: 100 - index }));
  // 10 is kept, 70 would make 80 and goes, then 20 and 30 fill the 60 exactly, which is still
  // allowed.
  expect(selectPruneVictims(entries, '0', { maxEntries: 9, maxBytes: 60 })).toEqual(['1']);
  // The entry just written stays although it brings the sum to 80, and so the older ones find no
  // room.
  expect(selectPruneVictims(entries, '1', { maxEntries: 9, maxBytes: 60 })).toEqual(['2', '3']);
  // Key 0 fills the single place, yet key 3 stays as the one just written: two remain under a cap
  // of one.
  expect(selectPruneVictims(entries, '3', { maxEntries: 1, maxBytes: 900 })).toEqual(['1', '2']);
});

test('a public picture leads to no unsafe address, and has an end', async () => {
  const read = (path: string) => fetchPublicPicture(service.url + path, service.url);
  // The redirect to /b stays on the service and is followed, the one to another port of this
  // computer is refused. Any other path gets 11 MiB, more than a picture may have.
  service.answer(({ path }) => {
    if (path === '/a') return { status: 302, headers: { location: '/b' } };
    if (path === '/inside') return { status: 302, headers: { location: 'http://127.0.0.1:1/' } };
    const headers: Record<string, string> = { 'content-type': 'image/png' };
    return { body: path === '/b' ? 'face' : 'x'.repeat(11 * 2 ** 20), headers };
  });
  expect(await read('/a')).toEqual({ dataBase64: btoa('face'), mimeType: 'image/png' });
  await expect(read('/inside')).rejects.toThrow('Unsafe picture address');
  await expect(read('/long')).rejects.toThrow('The picture is too large');
});
