/** A service that refuses, limits, forgets or says nothing for a while costs the user neither words nor conversations. */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type LocalService, startService } from '../../service';
import { type Client, startClient } from './client';
import { ofPage, ofService } from './transcript';

let service: LocalService;
let client: Client;
let userId: string;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
});

// Each test gets a fresh run of the application and a new account, while the service stays the
// same; that is why failures are cleared after each test.
beforeEach(async () => {
  client = await startClient(service.url);
  const account = service.control.createAccount();
  userId = account.userId;
  await client.signIn(account);
  await client.showPage();
});

afterEach(() => {
  client.quit();
  service.control.clearFailures();
});

afterAll(() => service.close());

const ALWAYS = Number.POSITIVE_INFINITY;
const PAGE = '<!doctype html><title>Sign in to this network</title>';
const prompts = (id: string) => service.control.transcript(id).filter(({ type }) => type === 'user_message');

/**
 * The turn is over on the page before its stream is given up, so both are awaited. Otherwise a
 * failure set up next could hit a stream left from this turn.
 */
async function startFinished(): Promise<string> {
  const id = await client.start('Hello');
  await client.idle(id);
  await expect.poll(() => client.isFollowed(id)).toBe(false);
  return id;
}

/**
 * Acts as another device of the same user: the request goes straight to the service with a token
 * of its own, and the client can learn of it only from the service.
 */
const asUser = (path: string, method: string, body?: unknown) =>
  fetch(service.url + path, {
    method,
    headers: { Authorization: `Bearer ${service.control.issueTokens(userId).accessToken}` },
    body: body === undefined ? undefined : JSON.stringify(body),
  });

test.each([403, 404])(
  'a page with status %i, which is not from the service, deletes no conversation',
  async (status) => {
    const id = await startFinished();
    service.control.fail({ path: `/api/conversations/${id}/`, status, body: PAGE, times: ALWAYS });
    await client.open(id);
    expect(client.events.findLast(({ type }) => type === 'session.history_error')).toBeDefined();
    expect(client.session(id)).toBeDefined();
  },
);

test('every conversation arrives, also where the service has no list at first and then allows few requests at a time', async () => {
  const { control } = service;
  const account = control.createAccount();
  const ids = control.seedThreads(account.userId, 60);
  let left = 0;
  // Lets through as many requests as are left: with 20, the first twenty count down to 0 and pass,
  // and the next gives -1 and gets a 429 until the timer sets 20 again. It starts at 0, so
  // requests before the first refill are refused.
  const isTooMuch = () => --left < 0;
  const refill = setInterval(() => {
    left = 20;
  }, 200);
  // The pattern ends right after the list's path, so the pages of single conversations are not
  // caught by it. The function that comes back ends the failure.
  const handOutList = control.fail({ path: /^\/api\/conversations$/, status: 500, times: ALWAYS });
  control.fail({ path: /events_page$/, status: 429, when: isTooMuch, times: ALWAYS });
  await client.signOut();
  await client.signIn(account);
  await client.until(() => client.page().sessionListError);
  handOutList();
  await client.send({ type: 'session.list' });
  await client.until(() => ids.every((id) => client.session(id)));
  expect(client.page().sessionListError).toBeNull();
  clearInterval(refill);
});

test('a token that is refused before its time is renewed, and the prompt goes out', async () => {
  const id = await startFinished();
  // The tokens expire before each prompt, so one renewal is not enough. Three prompts are expected
  // at the end: Hello, One and Two.
  for (const prompt of ['One', 'Two']) {
    service.control.expireTokens(userId);
    await client.continue(id, prompt);
  }
  await expect.poll(() => prompts(id).length).toBe(3);
  expect(client.events.filter(({ type }) => type === 'runner.error')).toEqual([]);
});

test('a prompt of which nothing was heard comes back, and goes out unchanged under its old id', async () => {
  const id = await startFinished();
  const { control } = service;
  client.page().setActiveSessionId(id);
  const { sendPrompt } = await import('../../desktop/src/ui/components/usePromptActions');
  const { useAuthStore } = await import('../../desktop/src/ui/store/useAuthStore');
  useAuthStore.setState({ getAuthHeader: async () => ({ Authorization: '' }) });
  const press = () => sendPrompt((event) => void client.send(event));
  // From here the client can hear nothing of the prompt: the user's events, the session's events
  // and its conversation all answer 503, and two answers to the message itself are dropped. The
  // failure is set before the streams are cut, so that a reconnection meets it.
  control.fail({ path: '/api/user/events', status: 503, times: ALWAYS });
  control.cutStreams(userId);
  const silence = [`/api/chat/events/${id}`, `/api/conversations/${id}/`].map((path) =>
    control.fail({ path, status: 503, times: ALWAYS }),
  );
  control.fail({ path: '/api/chat/message', dropAnswer: true, times: 2 });
  client.page().setPrompt('Do it once');
  await press();
  await client.until(() => client.page().prompt === 'Do it once');
  await press();
  for (const end of silence) end();
  await client.until(() => !client.isSending(id) && client.page().prompt === '');
  await control.settled(id);
  // One is the Hello of the finished turn, the other the prompt pressed twice. A third would mean
  // that the second press counted as a new prompt.
  expect(prompts(id)).toHaveLength(2);
});

test('what other devices did is seen here: a cancelled prompt, a settled question, a deleted conversation', async () => {
  const { control } = service;
  const id = await client.start('#wait #question');
  await control.streamOpened(id);
  const queueItemId = crypto.randomUUID();
  const item = { id: queueItemId, content: 'Never mind', source: 'user_message' as const, confirmed: false };
  client.page().setQueuedPrompt(id, item);
  await client.send({ type: 'session.continue', payload: { sessionId: id, prompt: item.content, queueItemId } });
  // The prompt must be confirmed before it is cancelled; until then the service may not have it in
  // its queue.
  await client.until(() => client.session(id)?.queuedPrompts.some(({ confirmed }) => confirmed));
  control.fail({ path: '/api/user/events', status: 503, times: 1 });
  control.cutStreams(userId);
  await asUser('/api/chat/cancel-queued', 'POST', { thread_id: id, queue_item_ids: [queueItemId] });
  control.release(id);
  await client.until(() => client.session(id)?.permissionRequests.length);
  await client.until(() => !ofPage(client.session(id)?.messages).some((line) => line.includes('Never mind')));

  // The stop is to be told over the user's events, so that stream has to be open again after the
  // cut above.
  await control.streamOpened(userId);
  await asUser('/api/chat/stop', 'POST', { thread_id: id });
  await client.until(() => client.session(id)?.permissionRequests.length === 0);
  await expect.poll(() => ofPage(client.session(id)?.messages)).toEqual(ofService(control.transcript(id)));

  // The session is no longer followed when it is deleted, and the prompt sent afterwards must lead
  // to its removal from the page, not to an answer.
  await expect.poll(() => client.isFollowed(id)).toBe(false);
  await asUser(`/api/conversations/${id}`, 'DELETE');
  await client.continue(id, 'Still there?');
  await client.until(() => !client.session(id));
});
