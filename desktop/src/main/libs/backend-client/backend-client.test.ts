/*
 * Runs the modules that talk to the service against a local test service, with only config,
 * identity, tokens and paths replaced by mocks. A test sets the next answers with
 * `service.answer`, calls the client and then checks both the result and what arrived in
 * `service.requests`. Setting an answer also begins a new request list, so counts refer to the
 * calls since then. The mocks share `world`, whose token changes when a session is renewed and
 * stays changed for the tests that follow; tests that depend on it set it first.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { LiveSession } from '../session-store';
import { startTestService, type TestService } from './test-service';

/**
 * `vi.mock` factories run before ordinary constants of the module exist, so the state they read
 * has to be hoisted along with them.
 */
const world = vi.hoisted(() => ({ url: '', token: 'one' as string | null, refreshed: 'two' as string | null }));
vi.mock('../../config', () => ({
  // A getter, because the address is known only after `beforeAll` has started the service, long
  // after the modules were loaded.
  get BACKEND_URL() {
    return world.url;
  },
}));
vi.mock('../auth', () => ({
  ensureValidToken: async () => {
    if (!world.token) throw new Error('No valid auth token. Please sign in.');
  },
  getAuthHeader: async () => ({ Authorization: `Bearer ${world.token}` }),
  // Replaces the shared token as well as returning it, so later calls of `getAuthHeader` see the
  // new one. With `refreshed` null the old token stays and the caller is told that there is none.
  refreshSessionAfterUnauthorized: async () => {
    if (world.refreshed) world.token = world.refreshed;
    return world.refreshed;
  },
}));
// The label has one character within Latin-1 and one beyond it; the second makes the whole label
// go out percent-encoded.
vi.mock('../client-identity', () => ({ getClientId: () => 'client', getClientLabel: () => 'Büro 机' }));
vi.mock('../system-info', () => ({
  getMachineId: () => 'machine',
  getMachineName: () => 'desk',
  getHomePath: () => '/home/me',
  getOrCreateSystemInfo: () => ({ device_model: 'Mac 机' }),
}));
vi.mock('../workspace-paths', () => ({
  resolveWorkspacePathForDisplay: async (id: string, path: string) => `${id}:${path}`,
}));
vi.mock('../../../platform', () => ({}));

const client = await import('.');
const { subscribeToExecution } = await import('../execution-stream');
const { handleApiFetch } = await import('../api-fetch-handler');
const { uploadFile } = await import('../uploads');
const { performSyncRecovery } = await import('../sync-recovery');
const { runClaude } = await import('../runner');

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
  world.url = service.url;
});
afterAll(() => service.close());

test('a failed answer speaks for itself, and a missing thread is told apart', async () => {
  service.answer(() => ({ status: 500, body: { detail: 'The disk is full' } }));
  await expect(client.fetchConversationList()).rejects.toThrow('The disk is full');
  service.answer(() => ({ status: 502, headers: { 'content-type': 'text/html' }, body: '<html>Bad gateway</html>' }));
  // The same 502 page gives three texts: the list has its own fallback, a thread-scoped read falls
  // back to the default with the status text, and the user's config shows the body itself. A 502
  // counts as passing, so such a read is tried three times before it fails.
  await expect(client.fetchConversationList()).rejects.toThrow('Failed to fetch conversations: 502');
  await expect(client.fetchEventsSince('t')).rejects.toThrow('Backend error: 502 Bad Gateway');
  await expect(client.getUserConfig()).rejects.toThrow('<html>Bad gateway</html>');
  // A page with status 200 would otherwise look like success. It is turned into an error before
  // the status is judged, and a POST through `backendCall` is not repeated.
  service.answer(() => ({ headers: { 'content-type': 'text/html' }, body: '<html>Sign in to this network</html>' }));
  await expect(client.backendCall('/api/x', { method: 'POST' })).rejects.toThrow('Something other than Kavu');

  service.answer(() => ({ status: 404 }));
  const gone = await client.fetchConversationPage('t').catch((error: unknown) => error);
  expect(gone).toBeInstanceOf(client.ThreadUnavailableError);
  expect(gone).toMatchObject({ message: 'Conversation not found', threadId: 't', status: 404 });
  // The summary accepts a 404 as an answer, so the status that is an error for a page of events
  // means null here.
  expect(await client.fetchConversationSummary('t')).toBeNull();
});

test('an id is one segment of a path, and only what is given is asked', async () => {
  // One answer serves all the calls below. Its mode `plan` is not among the valid ones, which the
  // permission check relies on.
  service.answer(() => ({ body: { events: [], permission_mode: 'plan', online: true } }));
  // Slashes, question mark and hash are encoded, while the dots may stay because they are only
  // part of a longer segment. The sequence number 0 must be sent: only null and undefined leave it
  // out.
  await client.fetchConversationPage('a/../b?c#d', 0);
  await client.fetchEventsSince('t', '', { background: true });
  await client.fetchEventsSince('t', 'a&b');
  // The wait is given in milliseconds and asked for in seconds: 2500 becomes 2.5.
  await client.waitForWorkspaceOnlineOnServer('user/machine/x', 2500);
  await expect(client.fetchPermissionMode('t')).rejects.toThrow('Invalid permission mode response');
  await client.notifySpawnStarted('w', '');
  await client.terminalCreate('t', 'w', '/cwd');
  expect(service.requests.map((request) => request.path)).toEqual([
    '/api/conversations/a%2F..%2Fb%3Fc%23d/events_page?limit=50&before_seq=0',
    '/api/conversations/t/events_since',
    '/api/conversations/t/events_since?last_event_id=a%26b',
    '/api/workspace/user%2Fmachine%2Fx/wait?timeout=2.5',
    '/api/chat/permission-mode/t',
    '/api/workspace/spawn-started',
    '/api/terminal/create',
  ]);
  // Requests 1 and 2 both read events; only the first was marked as background work.
  expect(service.requests[1]?.headers['x-kavu-background-work']).toBe('1');
  expect(service.requests[2]?.headers['x-kavu-background-work']).toBeUndefined();
  // The last two requests are the ones with a body. The empty second argument of
  // `notifySpawnStarted` does not appear in it.
  expect(service.requests.slice(5).map((request) => JSON.parse(request.body))).toEqual([
    { workspace_id: 'w' },
    { thread_id: 't', workspace: 'w', cwd: '/cwd' },
  ]);

  // Each of these must fail before sending. The last path, joined straight to the address, would
  // make the service's host the user part of a URL that leads to another host.
  service.answer(() => ({}));
  await expect(client.fetchEventsSince('..')).rejects.toThrow('Conversation not found');
  await expect(client.fetchDefaultThread(' ')).rejects.toThrow('agentSlug is required');
  await expect(client.backendRequest('@elsewhere.example/')).rejects.toThrow('begins with "/"');
  expect(service.requests).toEqual([]);
});

test('workspaces are shown where they lie on this computer; without any the list is empty', async () => {
  service.answer(() => ({ body: { workspaces: [{ workspaceId: 'w', path: 'p', online: true }] } }));
  expect(await client.fetchServerWorkspaces()).toEqual([{ workspaceId: 'w', path: 'w:p', online: true }]);
  // The same empty answer serves both calls: a missing list is read as no workspaces, but a
  // missing token is an error.
  service.answer(() => ({}));
  expect(await client.fetchServerWorkspaces()).toEqual([]);
  await expect(client.createWorkspaceSpawnToken('w', 'c')).rejects.toThrow(
    'Workspace spawn token response missing token',
  );
});

test('a stream is taken up behind its own marker, else behind the event', async () => {
  service.answer(() => ({ body: '' }));
  const { signal } = new AbortController();
  // The three calls go down the order of choice: the stream's marker wins over the event, an empty
  // marker gives way to the event, and with neither no header is sent.
  await subscribeToExecution('t', 'event', 'stream', signal, { persistent: true });
  await subscribeToExecution('t', 'event', '', signal);
  await subscribeToExecution('t', undefined, undefined, signal);
  expect(service.requests.map(({ path, headers }) => [path, headers['last-event-id']])).toEqual([
    ['/api/chat/events/t?persistent=1', 'stream'],
    ['/api/chat/events/t', 'event'],
    ['/api/chat/events/t', undefined],
  ]);
  expect(service.requests[0]?.headers).toMatchObject({
    accept: 'text/event-stream',
    'x-ui-type': 'desktop',
    'x-client-id': 'client',
    'x-client-label': 'B%C3%BCro%20%E6%9C%BA',
  });
});

test('a connection that died unnoticed takes no request, and what waits on it after a sleep is asked for anew', async () => {
  // Sockets that have carried a request. A second request on one of them gets no answer, just as
  // on a connection that died without a sign.
  const used = new Set<unknown>();
  let stream: ServerResponse | undefined;
  // Whatever follows the first request on a connection is never answered.
  service.answer(({ path }, response) => {
    const isDead = used.has(response.socket);
    used.add(response.socket);
    if (isDead) return undefined;
    if (!path.startsWith('/api/chat/events/')) return {};
    stream = response.writeHead(200);
    // The first chunk lets the subscription resolve; the response stays open so that the test can
    // write to it later.
    stream.write('1');
    return undefined;
  });
  const { body } = await subscribeToExecution('t', undefined, undefined, new AbortController().signal);
  const reader = body!.getReader();
  await reader.read();
  await client.fetchConversation('t');
  // Five seconds exceed the idle limit of 4000 ms, so the next request gets a new agent and with
  // it a new socket. On the old one it would hang. The stream's agent still has work and is kept,
  // as the second chunk shows.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5000);
  await client.fetchConversation('t');
  stream!.write('2');
  expect(await reader.read()).toMatchObject({ done: false });

  // The clock stands still, so no idle time seems to have passed and the socket of the previous
  // request is used again. The request arrives as the fourth but stays unanswered.
  const unanswered = client.fetchConversation('t');
  await vi.waitFor(() => expect(service.requests).toHaveLength(4), 15_000);
  expect([['127.0.0.1'], ['172.17.0.1']].map(client.isConnectedFrom)).toEqual([true, false]);
  // Both agents are now older than the idle limit and are destroyed. The waiting read fails with a
  // network error, which `repeatRead` answers by asking again on a new connection; the stream is
  // not repeated, so its reader gets the error.
  clock.mockReturnValue(Date.now() + 60_000);
  client.dropOldConnections();
  await unanswered;
  await expect(reader.read()).rejects.toThrow();
  await client.fetchConversation('t');
  clock.mockRestore();
});

test('whoever reads what is never answered learns of it', async () => {
  // Long enough for each to reach the service: a late one would count in the next test.
  const limit = AbortSignal.timeout.bind(AbortSignal);
  // `limit` was bound before the spy took its place, else the spy would call itself. A limit of
  // 5000 ms becomes 500 ms.
  const hurry = vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => limit(ms / 10));
  service.answer(() => undefined);
  await expect(client.getUserConfig()).rejects.toThrow('timeout');
  hurry.mockRestore();
});

test('the page speaks to the service alone, as the signed-in user and as this computer', async () => {
  world.token = 'one';
  // Only the renewed token is accepted, so the first request fails and the second shows what is
  // sent again. The bytes 0 and 255 are not text, which is why they come back as base64 with an
  // empty `body`.
  service.answer(({ headers }) =>
    headers.authorization === 'Bearer two'
      ? { body: Buffer.from([0, 255]), headers: { 'Content-Type': 'application/pdf' } }
      : { status: 401 },
  );
  // The page may add headers of its own, but its values for the authorization and the client are
  // replaced.
  const headers = { authorization: 'Bearer page', 'x-kavu-client': 'page', 'X-Own': 'kept' };
  expect(await handleApiFetch({ path: '/api/x?y=1', method: 'POST', headers, body: 'as it is' })).toMatchObject({
    status: 200,
    body: '',
    bodyBase64: 'AP8=',
    headers: { 'content-type': 'application/pdf' },
  });
  expect(service.requests.map((request) => request.headers.authorization)).toEqual(['Bearer one', 'Bearer two']);
  expect(service.requests[1]).toMatchObject({
    method: 'POST',
    path: '/api/x?y=1',
    body: 'as it is',
    headers: { 'x-own': 'kept', 'x-kavu-client': 'desktop', 'x-kavu-device-model': 'Mac%20%E6%9C%BA' },
  });

  // Even the renewed token is refused here: after one repetition the 401 itself is handed to the
  // page. Without a new token there is no repetition, so the count goes from 2 to 3.
  service.answer(() => ({ status: 401, body: { detail: 'no' } }));
  expect(await handleApiFetch({ path: '/' })).toMatchObject({ status: 401, body: '{"detail":"no"}' });
  expect(service.requests).toHaveLength(2);
  world.refreshed = null;
  await handleApiFetch({ path: '/' });
  expect(service.requests).toHaveLength(3);
  // Without a leading slash the path would run on into the host name; the unchanged count shows
  // that nothing was sent.
  await expect(handleApiFetch({ path: '.elsewhere.example/' })).rejects.toThrow();
  expect(service.requests).toHaveLength(3);
});

test('an upload whose token is refused fails, and the next one has a new token', async () => {
  // The test before leaves the token renewed and `refreshed` null, so both are set back.
  Object.assign(world, { token: 'one', refreshed: 'two' });
  service.answer(({ headers }) =>
    headers.authorization === 'Bearer two' ? { body: { uri: '/f' } } : { status: 401, body: 'no' },
  );
  const data = new TextEncoder().encode('text');
  const file = { path: '/api/up', fieldName: 'file', fileName: 'a.txt', mimeType: 'text/plain', data };
  // Unlike other requests an upload is not sent again after a 401. The refusal still renews the
  // token, so two calls make exactly two requests.
  await expect(uploadFile(file)).rejects.toThrow('no');
  expect(await uploadFile(file)).toEqual({ uri: '/f' });
  expect(service.requests).toHaveLength(2);
});

/** Runs one turn until it was taken or has failed, and gives what it reported. */
function turn(fields: Partial<LiveSession> = {}, queueItemId?: string): Promise<unknown[]> {
  const session = {
    id: 's',
    title: 'T',
    status: 'running',
    agentSlug: 'ada',
    pendingPermissions: new Map(),
    resolvedPermissionIds: new Set<string>(),
    ...fields,
  } as LiveSession;
  return new Promise((resolve) => {
    const outcome: unknown[] = [];
    // Acceptance or refusal settles the promise, so its value comes last in the list, behind the
    // session updates.
    const end = (last: unknown) => {
      outcome.push(last);
      resolve(outcome);
    };
    runClaude({
      prompt: 'hi',
      session,
      queueItemId,
      onSessionUpdate: (updates) => void outcome.push(updates),
      onAccepted: end,
      onRefused: (error) => end(String(error)),
    });
  });
}

test('a turn is taken once, and sent again only when the service can know it again', async () => {
  service.answer(() => ({ body: { thread_id: 'th' } }));
  expect(await turn({ cwd: '/work' }, 'q')).toEqual([{ claudeSessionId: 'th' }, 'th']);
  // Members without a value vanish in the JSON, so neither a workspace id nor a permission mode is
  // expected.
  expect(JSON.parse(service.requests[0]!.body)).toEqual({
    thread_id: 's',
    content: 'hi',
    resources: [],
    queue_item_id: 'q',
    client_session_id: 's',
    workspace_path: '/work',
    machine_id: 'machine',
    machine_name: 'desk',
    home_path: '/home/me',
    agent_slug: 'ada',
  });
  // Without a thread in the answer the session can be continued all the same.
  service.answer(() => ({}));
  expect(await turn()).toEqual([{ claudeSessionId: 's' }, 's']);

  // Only a prompt with a queue item id goes out twice, and only after a 5xx or no answer. A 400
  // from the service is final, and without the id even a 503 is not tried again.
  const failures: [queueItemId: string | undefined, answer: object, requests: number, error: unknown][] = [
    ['q', { status: 503 }, 2, 'Error: Backend error: 503 Service Unavailable'],
    ['q', { status: 400, body: { message: 'No' } }, 1, 'Error: No'],
    [undefined, { status: 503 }, 1, 'Error: Backend error: 503 Service Unavailable'],
    ['q', { hangUp: true }, 2, expect.stringContaining('Error: ')],
  ];
  for (const [queueItemId, answer, requests, error] of failures) {
    service.answer(() => answer);
    expect(await turn({}, queueItemId)).toEqual([error]);
    expect(service.requests).toHaveLength(requests);
  }
  // The first request is cut off and the second is answered. The session already has thread `s`,
  // so acceptance is reported without an update.
  let lost = false;
  service.answer(() => {
    if (lost) return { body: { thread_id: 's' } };
    lost = true;
    return { hangUp: true };
  });
  expect(await turn({ claudeSessionId: 's' }, 'q')).toEqual(['s']);
  service.answer(() => ({}));
  expect(await turn({ agentSlug: ' ' })).toEqual(['Error: Session is missing an agent selection']);
  expect(service.requests).toEqual([]);
});

test('stopping a turn ends the wait silently and tells the service, whose refusal reaches the caller', async () => {
  // Stopping must wait until the message has reached the service; only then is there an open
  // request to end.
  const arrived = new Promise<void>((resolve) => {
    service.answer(({ path }) => {
      if (path === '/api/chat/stop') return { status: 500 };
      resolve();
      return undefined;
    });
  });
  // One mock serves all three callbacks, so a single check shows that none of them was called.
  const onEvent = vi.fn();
  const session = { id: 's', agentSlug: 'ada' } as LiveSession;
  const handle = runClaude({
    prompt: 'hi',
    session,
    onRefused: onEvent,
    onSessionUpdate: onEvent,
    onAccepted: onEvent,
  });
  await arrived;
  await expect(handle.abort()).rejects.toThrow('Failed to stop session: 500 Internal Server Error');
  expect(service.requests.at(-1)?.body).toBe('{"thread_id":"s"}');
  expect(onEvent).not.toHaveBeenCalled();
});

test('a thread is rebuilt from its whole history, oldest first, and left alone when a page is missing', async () => {
  const page = (...ids: string[]) => ids.map((id) => ({ type: 'user_message', data: { id, content: id } }));
  // Keyed by `before_seq`, with `none` for the newest page. The walk goes from `none` to 5 to 3
  // and ends there: that page claims more but names no next position.
  const pages: Record<string, object> = {
    none: {
      events: [...page('5'), { type: 'message_chunk', data: { id: 'c', content: 'x' } }],
      has_more: true,
      next_before_seq: 5,
    },
    '5': { events: page('3', '4'), has_more: true, next_before_seq: 3 },
    '3': { events: page('1', ' '), has_more: true },
  };
  service.answer(({ path }) => {
    const answer = pages[new URLSearchParams(path.split('?')[1]).get('before_seq') ?? 'none'];
    return answer ? { body: answer } : { status: 404 };
  });
  const run = async () => {
    const calls: unknown[] = [];
    const note = (name: string) => (value?: unknown) => void calls.push([name, value]);
    const recovery = performSyncRecovery('t', {
      onStatus: note('status'),
      onClearMessages: note('clear'),
      onDismissPermissions: note('dismiss'),
      onMessage: (message) => void calls.push(message.uuid),
      onUpdateLastEventId: note('last'),
      onSyncRecovered: note('done'),
    });
    await recovery.catch((error: Error) => calls.push(error.name));
    return calls;
  };
  // Nothing is cleared until all pages are there. The last event id is 5, not that of the chunk
  // `c` behind it.
  expect(await run()).toEqual([
    ['status', 'syncing'],
    ['clear', undefined],
    ['dismiss', undefined],
    ...['1', ' ', '3', '4', '5', 'c'],
    ['last', '5'],
    ['done', 'Conversation updated from another session'],
    ['status', 'idle'],
  ]);
  // The third page now answers 404. The messages are not cleared, and the status returns to idle
  // before the error reaches the caller.
  delete pages['3'];
  expect(await run()).toEqual([['status', 'syncing'], ['status', 'idle'], 'ThreadUnavailableError']);
});

test('nothing is sent for a user who is signed out', async () => {
  service.answer(() => ({}));
  // The missing token stops the request in `authorize`, and a plain error is not repeated.
  world.token = null;
  await expect(client.fetchConversationList()).rejects.toThrow('No valid auth token. Please sign in.');
  expect(service.requests).toEqual([]);
});
