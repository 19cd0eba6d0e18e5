/*
 * Checks the file service in both settings: the first test goes through a faked bridge, the second
 * uses WebFileService directly with a faked window. Requests are answered by one mock, whose
 * replies are queued just before the call that uses them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { overrideBridge } from './desktop-bridge';
import { createFileService, WebFileService } from './web-file-service';

const fetch = vi.fn();
const openExternal = vi.fn(async () => {});
/**
 * Has to be in place before createFileService runs, since that looks for the bridge to pick its
 * class.
 */
const undo = overrideBridge({ api: { fetch }, openExternal });
afterEach(() => vi.unstubAllGlobals());

test('reads a file of the viewer through the back end and says why it cannot', async () => {
  const headers = { 'content-type': 'application/json' };
  const file = { content: 'x', encoding: 'utf8', mimeType: 'text/plain', absolutePath: '/a b/c' };
  fetch.mockResolvedValueOnce({ status: 200, statusText: '', headers, body: JSON.stringify(file) });
  const service = createFileService();
  expect(await service.readFile('a b/c', 'w1', 't1')).toEqual(file);
  // URLSearchParams writes the space as + and the slash as %2F.
  expect(fetch.mock.calls[0]![0]).toMatchObject({
    path: '/api/viewer/file?path=a+b%2Fc&workspace=w1&thread_id=t1',
    headers: { 'X-UI-Type': 'desktop' },
  });
  fetch.mockResolvedValueOnce({ status: 404, statusText: '', headers: {}, body: '' });
  await expect(service.readFile('gone', 'w1', 't1')).rejects.toThrow('Failed to read file: 404');
  await service.openExternal('/home/ada/notes.txt');
  expect(openExternal).toHaveBeenCalledWith('/home/ada/notes.txt');
  undo();
});

test('without the desktop only web addresses open, each in a window that cannot reach back', async () => {
  // opener starts as an object, so finding null later shows that the service cleared it.
  const opened = { opener: {}, location: { replace: vi.fn() } };
  vi.stubGlobal('window', { open: () => opened });
  const service = new WebFileService();
  await service.openExternal('https://kavu.example/docs');
  expect(opened).toMatchObject({ opener: null });
  expect(opened.location.replace).toHaveBeenCalledWith('https://kavu.example/docs');
  // This passes the prefix check and fails only when parsed, hence a different message from the
  // local file below.
  await expect(service.openExternal('https://')).rejects.toThrow('Invalid URL');
  await expect(service.openExternal('file:///etc/passwd')).rejects.toThrow('Cannot open local files in browser.');
});
