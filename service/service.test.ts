/*
 * Runs the whole service and talks to it over HTTP, with service.control to cause and observe what
 * a client can't. Every test starts with a fresh service and an empty temporary folder for its
 * data file. A test that replaces the service must store the new one in the shared variable, as
 * afterEach closes whatever stands there and then removes the folder.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { type LocalService, startService } from '.';
import { TestClient } from './test-client';

let folder: string;
let service: LocalService;
/**
 * Reads folder at the time of the call, so a second start within a test opens the same data file.
 * That is what makes a restart possible.
 */
const start = () => startService({ pace: 0, quiet: true, dataFile: join(folder, 'data') });

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'kavu-service-'));
  service = await start();
});
afterEach(async () => {
  await service.close();
  rmSync(folder, { recursive: true });
});

describe('after a restart', () => {
  test('people are signed in and their conversations are there', async () => {
    const client = new TestClient(service);
    await client.send('kept', '#tools');
    const { events } = await client.read('kept');
    const before = service.control.transcript('kept');
    // This conversation is still running when the service closes.
    await client.send('cut-off', '#wait');
    await client.send('asked', '#question');
    // The question has to be in the log before the service closes, and its id is needed for the
    // answer afterwards.
    const question = await service.control.waitForEvent('asked', ({ type }) => type === 'interrupt');
    await service.close();
    // A kill in the middle of a line.
    writeFileSync(join(folder, 'data'), '["threads","half', { flag: 'a' });

    service = await start();
    // The client gets the old account with its old tokens, so the next request also shows that a
    // sign-in outlives the restart.
    const again = Object.assign(new TestClient(service), { account: client.account });
    expect((await again.request('GET', '/api/user/profile')).body.user_id).toBe(client.account.userId);
    expect(service.control.transcript('kept')).toEqual(before);
    // Reading from the id of events[3] must give what follows it, from index 4 on, with nothing
    // repeated or lost.
    expect((await again.read('kept', events[3]?.streamId)).events).toEqual(events.slice(4));
    // The run that was cut off is not taken up again; the log closes it with an error.
    expect(service.control.transcript('cut-off').map(({ type }) => type)).toEqual(['user_message', 'error']);

    // The question that was open before the restart can still be answered by its old id.
    const answer = await again.answer('asked', question.data.id, { answers: [{ header: 'Report', label: 'Quick' }] });
    expect(answer.status).toBe(200);
    expect(service.control.transcript('asked').at(-1)?.type).toBe('tool_call_result');
    await again.send('asked', 'hello');
    await service.control.settled('asked');
    expect(service.control.transcript('asked').at(-1)?.type).toBe('assistant_message');
  });
});

describe('failures on order', () => {
  test('refuse a request, and lose the answer of one that took effect', async () => {
    const client = new TestClient(service);
    // Each order is used up by one request: the first send gets the 503, the second loses its
    // answer and the third goes through.
    service.control.fail({ method: 'POST', path: '/api/chat/message', status: 503 });
    expect((await client.send('thread', 'hello', 'one')).status).toBe(503);
    service.control.fail({ path: '/api/chat/message', dropAnswer: true });
    await expect(client.send('thread', 'hello', 'one')).rejects.toThrow();
    expect((await client.send('thread', 'hello', 'one')).status).toBe(200);
    await service.control.settled('thread');
    // The second send took effect although its client saw only an error. The third repeats it with
    // the same 'one', and the log still holds a single prompt.
    expect(service.control.transcript('thread').map(({ type }) => type)).toEqual(['user_message', 'assistant_message']);
    // All three count, including the one that was refused and the one without an answer.
    expect(service.control.requests('POST', '/api/chat')).toHaveLength(3);
  });

  test('take the service down and bring it back at the same address', async () => {
    const client = new TestClient(service);
    await client.send('thread', '#wait');
    const reading = client.read('thread');
    // The stream must be open before the service goes down, or there would be no reading to break.
    await service.control.streamOpened('thread');
    await service.control.goDown();
    expect((await reading).broken).toBe(true);
    await expect(client.request('GET', '/api/agents')).rejects.toThrow();
    // The run is let go while nobody can connect, so its end has to be found by the read after the
    // comeback.
    service.control.release('thread');
    await service.control.comeBack();
    const { events } = await client.read('thread');
    expect(events.at(-1)?.type).toBe('execution_complete');
  });
});

test('the controls are reached over HTTP only where they were opened', async () => {
  // The body is the list of arguments for the control that the path names, and its return value
  // comes back as result.
  const order = (url: string, name: string, values: unknown[], type = 'application/json') =>
    fetch(`${url}/_control/${name}`, {
      method: 'POST',
      headers: { 'content-type': type },
      body: JSON.stringify(values),
    });
  expect((await order(service.url, 'accounts', [])).status).toBe(404);
  // This service has no data file, so the account made below is the only one. It isn't the shared
  // service, and the test has to close it itself.
  const open = await startService({ quiet: true, openControl: true });
  const { result } = await (await order(open.url, 'createAccount', [{ email: 'ada@example.com' }])).json();
  expect(open.control.accounts()).toEqual([{ userId: result.userId, email: 'ada@example.com' }]);
  // The same order without the JSON content type is refused, even where the controls are open.
  expect((await order(open.url, 'accounts', [], 'text/plain')).status).toBe(415);
  await open.close();
});

test('an agent is changed only from its latest version and takes its conversations along', async () => {
  const client = new TestClient(service);
  const { body: made } = await client.request('POST', '/api/agents', {
    slug: 'scout',
    name: 'Scout',
    contacts: [' @a/b '],
  });
  expect(made).toMatchObject({ slug: 'scout', contacts: ['@a/b'], thread_mode: 'main' });
  expect((await client.request('POST', '/api/agents', { slug: 'scout' })).status).toBe(409);
  const { body: thread } = await client.request('GET', '/api/agents/scout/default-thread');
  const renamed = await client.request('PATCH', '/api/agents/scout', { slug: 'ranger', updated_at: made.updated_at });
  expect(renamed.body).toMatchObject({ slug: 'ranger', name: 'Scout', project: { thread_id: thread.thread_id } });
  // The rename changed updated_at, so the value from the creation is now out of date and this
  // change is refused.
  const stale = await client.request('PATCH', '/api/agents/ranger', { name: 'Late', updated_at: made.updated_at });
  expect(stale.body.detail).toContain('updated elsewhere');
  const { body: deleted } = await client.request('DELETE', '/api/agents/ranger');
  // The thread from before the rename is deleted with the agent, which shows that it went along to
  // the new handle.
  expect(deleted).toEqual({ deleted_thread_ids: [thread.thread_id] });
});

test('without a connected computer there are no files, and personas only of agents that live nowhere yet', async () => {
  const client = new TestClient(service);
  const request = async (path: string) => (await client.request('GET', path)).status;
  await client.request('PUT', '/api/agents/main/docs/SOUL.md', { content: ' Calm. ' });
  expect((await client.request('GET', '/api/agents/main/docs')).body.soul_md).toBe('Calm.');
  // From here on the agent belongs to the computer "desk", which never connects. The docs that
  // could be read a moment ago now give 409.
  await client.request('POST', '/api/agents/bind-unbound', { machine_id: 'desk' });
  // The id has slashes in it; encoded, it stays one segment of the path.
  const project = encodeURIComponent(`${client.account.userId}/desk/party`);
  const paths = ['/api/agents/main/docs', `/api/workspace/${project}/files`, `/api/viewer/file?workspace=${project}`];
  expect(await Promise.all(paths.map(request))).toEqual([409, 409, 409]);
  // A workspace of another user is 404 and not 409, so the answer doesn't tell whether it is
  // connected.
  expect(await request('/api/workspace/another%2Fdesk%2Fparty/files')).toBe(404);
});

test('an uploaded file comes back as it was, to its owner', async () => {
  const client = new TestClient(service);
  const thread = service.control.seedThread(client.account.userId);
  // Every byte value from 0 to 255 occurs once, so any treatment of the file as text would change
  // it.
  const bytes = Uint8Array.from({ length: 256 }, (_, index) => index);
  const form = new FormData();
  form.set('file', new File([bytes], 'Übersicht 1.bin'));
  const authorization = `Bearer ${client.account.accessToken}`;
  // No content type is set, because fetch has to write it itself with the boundary of the form.
  const upload = { method: 'POST', headers: { authorization }, body: form };
  const answer = await fetch(`${service.url}/api/chat/thread/${thread}/attachments/upload`, upload);
  const { uri, name, size } = (await answer.json()) as { uri: string; name: string; size: number };
  expect({ name, size }).toEqual({ name: 'Übersicht 1.bin', size: 256 });
  const file = await fetch(service.url + uri, { headers: { authorization } });
  expect(new Uint8Array(await file.arrayBuffer())).toEqual(bytes);
  // A new client is another account, and to it the file doesn't exist.
  expect((await new TestClient(service).request('GET', uri)).status).toBe(404);
});
