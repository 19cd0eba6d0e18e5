/*
 * Checks how the request client turns replies of the desktop bridge into values, error messages
 * and error codes. A mocked `fetch` is put into the bridge before each test, so the replies built
 * here run through the real parsing and nothing goes over a network. Uploads get a bridge member
 * of their own within their test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ApiFetchResponse } from '../../shared/types';
import { type ApiError, apiFetch, apiJson, extractErrorCode, uploadThroughDesktop } from './api-client';
import { overrideBridge } from './desktop-bridge';

const fetch = vi.fn<() => Promise<ApiFetchResponse>>();
let restore: () => void;

// The reset drops queued replies and the call count, on which the count in the last test depends.
beforeEach(() => {
  fetch.mockReset();
  restore = overrideBridge({ api: { fetch } });
});
afterEach(() => restore());

/**
 * A string goes in as it is, so `'plain'` stays without quotes; anything else is serialised.
 */
const reply = (status: number, body: unknown, type = 'application/json'): ApiFetchResponse => ({
  status,
  statusText: '',
  headers: { 'content-type': type },
  body: typeof body === 'string' ? body : JSON.stringify(body),
});

const unavailable = 'Service temporarily unavailable. Please try again.';
const foreign = 'Something other than Kavu has answered. Check your connection and try again.';
const invalid = [{ loc: ['body', 'email'], msg: 'is missing' }, { msg: 'is too short' }];

// A readable `detail` wins over the fallback even for a 503. The 404 page calls itself plain text
// and is known by its start, after the leading line break is trimmed. The page with status 200
// passes `response.ok` and is refused later, so its error carries status 200.
test.each<[string, ApiFetchResponse, string]>([
  ['its own text, also of a 503', reply(503, { detail: 'Back at noon.' }), 'Back at noon.'],
  ['no web page', reply(502, '<html>Bad gateway</html>', 'text/html'), unavailable],
  ['something for an empty body', reply(500, ''), unavailable],
  ['a short plain text', reply(404, ' No such agent ', 'text/plain'), 'No such agent'],
  ['no web page of a 404', reply(404, '\n<!DOCTYPE html>', 'text/plain'), 'Request failed (404)'],
  ['what a page of the network in between means', reply(200, '<html>Sign in</html>', 'text/html'), foreign],
  ['each fault of a form', reply(422, { detail: invalid }), 'body.email: is missing; is too short'],
])('a failed request says %s', async (_name, response, message) => {
  fetch.mockResolvedValue(response);
  await expect(apiJson('/api/agents')).rejects.toMatchObject({ name: 'ApiError', message, status: response.status });
});

test.each([
  ['{"detail":"Choose an image file."}', 'Choose an image file.'],
  ['Too large for this plan', 'Too large for this plan'],
  ['<html><head><title>413 Request Entity Too Large</title></head></html>', ''],
])('a file refused with %s says "%s"', async (body, message) => {
  const undo = overrideBridge({ api: { uploadFile: () => Promise.reject(new Error(body)) } });
  const sending = uploadThroughDesktop('/api/user/profile/avatar', new File(['x'], 'me.txt'));
  await expect(sending).rejects.toMatchObject({ message });
  undo();
});

test("the machine's word for a failure is found in an error's detail and in its text", async () => {
  // Here `detail` is an object: its `message` becomes the error's text, and the object stays on
  // the error, where the code is found. The plain `Error` below has no such field, so its message
  // is parsed as JSON.
  fetch.mockResolvedValue(reply(409, { detail: { message: 'Taken.', code: 'slug_taken' } }));
  const error: ApiError = await apiJson('/api/agents').catch((caught) => caught);
  expect(error.message).toBe('Taken.');
  expect(extractErrorCode(error)).toBe('slug_taken');
  expect(extractErrorCode(new Error('{"error_code":"gone"}'))).toBe('gone');
  expect(extractErrorCode('Taken.')).toBeUndefined();
});

test('a successful reply gives its JSON, its text or nothing', async () => {
  const answers = [reply(200, { id: 1 }), reply(200, 'plain', 'text/plain'), reply(200, ''), reply(204, 'ignored')];
  // Replies are used up in the order they were queued, so the calls below are awaited one by one.
  for (const answer of answers) fetch.mockResolvedValueOnce(answer);
  const results = [];
  for (const _ of answers) results.push(await apiJson('/api/agents'));
  expect(results).toEqual([{ id: 1 }, 'plain', undefined, undefined]);

  // `AP8=` stands for the bytes 0 and 255. A lone 255 is not valid UTF-8, so it would not survive
  // a detour through text.
  fetch.mockResolvedValueOnce({ ...reply(200, '', 'image/png'), bodyBase64: 'AP8=' });
  expect([...new Uint8Array(await (await apiFetch('/picture')).arrayBuffer())]).toEqual([0, 255]);
});

test('an abort ends the waiting, and a body that is no text is refused before anything is sent', async () => {
  // This promise never settles, so nothing but the abort can end the wait.
  fetch.mockReturnValue(new Promise(() => {}));
  const control = new AbortController();
  // The expectation is attached before the abort, so the rejection finds a handler.
  const aborted = expect(apiFetch('/slow', { signal: control.signal })).rejects.toMatchObject({ name: 'AbortError' });
  control.abort();
  await aborted;
  await expect(apiFetch('/slow', { signal: control.signal })).rejects.toThrow('The operation was aborted.');
  await expect(apiFetch('/form', { method: 'POST', body: new FormData() })).rejects.toThrow('only supports string');
  // The already aborted call and the form both fail before the bridge is asked, which leaves the
  // first call.
  expect(fetch).toHaveBeenCalledTimes(1);
});
