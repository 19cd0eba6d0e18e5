/*
 * Drives the local service over HTTP as a signed-in client would and checks what it answers about
 * usage, devices, connected agents and profiles. One service is started for the whole file, while
 * each test gets a client of its own, so tests read only through that client's account. State that
 * would take long to build up, such as thousands of calls, is put in place through
 * `service.control`; the rest comes from requests and scripted prompts. After a prompt, a test
 * waits for `settled` before it reads, since the turn may still be running when `send` returns.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type LocalService, startService } from '.';
import { TestClient } from './test-client';

let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  service = await startService({ pace: 0, quiet: true });
});
afterAll(() => service.close());
beforeEach(() => {
  client = new TestClient(service);
});
const read = async (path: string) => (await client.request('GET', path)).body;

// The 10,000 seeded calls and the two that the `#command` turn makes give 10,002. At 50 to a page
// that is 200 full pages and a last one with 2 entries, hence 201 pages.
test('every call of a model is counted, and a busy account is read page by page', async () => {
  const { userId } = client.account;
  service.control.seedThread(userId, { threadId: 'thread' });
  service.control.seedUsage(userId, 10_000);
  await client.send('thread', '#command');
  await service.control.settled('thread');
  expect((await read('/api/usage/overview')).summary.request_count).toBe(10_002);
  const { items, total_pages } = await read('/api/usage/calls?limit=50&page=1');
  expect(total_pages).toBe(201);
  const last = (await read('/api/usage/calls?limit=50&page=201')).items;
  expect([items.length, last.length]).toEqual([50, 2]);
  // Samples both ends of the first page and the very last entry. They must already stand newest
  // first, which shows that the order holds across pages and not just within one.
  const times = [items[0], items[49], last[1]].map(({ completed_at }) => completed_at);
  expect(times).toEqual([...times].sort().reverse());
  // Three days back from now. The bounds below are loose because the test expects only about a
  // tenth of the seeded calls to fall in that span, not an exact number.
  const since = new Date(Date.now() - 3 * 86_400_000).toISOString();
  const { summary, top_threads, top_models } = await read(`/api/usage/overview?since=${since}`);
  expect(summary.request_count).toBeGreaterThan(900);
  expect(summary.request_count).toBeLessThan(1100);
  // The account has a single thread, so the top thread must account for the whole count within the
  // span, and the top model likewise for the whole spend. Sums of fractions are compared with
  // `toBeCloseTo` as they may differ in the last digits.
  expect(top_threads[0]).toMatchObject({ thread_id: 'thread', request_count: summary.request_count });
  expect(top_models[0].total_spend_usd).toBeCloseTo(summary.total_spend_usd);
});

test('devices are listed once and signed out one by one', async () => {
  const { userId } = client.account;
  const asDevice = (installation: string, token: string) =>
    fetch(`${service.url}/api/user/devices`, {
      headers: { authorization: `Bearer ${token}`, 'x-kavu-installation-id': installation },
    });
  const phone = service.control.issueTokens(userId).accessToken;
  // These tokens are never used with an installation id. They are what the list shows as
  // `legacy:sessions`, beside the two named installations.
  service.control.issueTokens(userId);
  await asDevice('phone', phone);
  await asDevice('desk', client.account.accessToken);
  const assistant = service.control.connectDevice(userId, 'Assistant');
  const list = async () => (await read('/api/user/devices')).devices as { id: string; is_current: boolean }[];
  const ids = async () => (await list()).map(({ id }) => id);
  expect(await ids()).toEqual(['installation:desk', 'installation:phone', 'legacy:sessions', assistant]);
  expect((await list()).map(({ is_current }) => is_current)).toEqual([true, false, false, false]);

  // Ids in the list carry a six-character prefix that the paths leave out, so it is cut off here
  // and in the DELETE below.
  const permissions = `/api/user/devices/oauth/${assistant.slice(6)}/permissions`;
  const granted = await client.request('PATCH', permissions, { permission: 'wallet_setup', enabled: true });
  expect(granted.body).toEqual({ general_permissions: false, work_permissions: false, wallet_setup: true });
  // A client of another account is told 404, as if the device did not exist.
  expect((await new TestClient(service).request('GET', permissions)).status).toBe(404);
  await client.request('DELETE', `/api/user/devices/oauth/${assistant.slice(6)}`);
  await client.request('DELETE', '/api/user/devices/legacy-sessions');
  await client.request('DELETE', '/api/user/devices/installations/phone');
  expect(await ids()).toEqual(['installation:desk']);
  // Removing an installation also ends its session: the token that worked for the phone above is
  // now refused.
  expect((await asDevice('phone', phone)).status).toBe(401);
  // The client's own device goes last, because its token stops working with it and no further
  // request could succeed.
  await client.request('DELETE', '/api/user/devices/installations/desk');
  expect((await client.request('GET', '/api/user/devices')).status).toBe(401);
});

test('a program that was allowed to be an agent is one until it is disconnected', async () => {
  await client.send('connecting', '#connect:new');
  await service.control.settled('connecting');
  const [{ id }] = (await read('/api/permissions')).permissions;
  // Allowing the request is what turns the program into the agent `gardener`. Disconnecting later
  // changes the runtime's status, but the agent can still be read.
  await client.request('POST', `/api/local-agent-runtime/connection-requests/${id}/decision`, { allow: true });
  const agent = await read('/api/agents/gardener');
  expect(agent).toMatchObject({ execution_mode: 'external_runtime', external_runtime: { status: 'active' } });
  await client.request('POST', `/api/local-agent-runtime/bindings/${agent.external_runtime.id}/disconnect`);
  expect((await read('/api/agents/gardener')).external_runtime.status).toBe('disconnected');
});

test('a profile is shared by its link', async () => {
  await client.request('PATCH', '/api/user/profile', { username: 'kim-b', display_name: '<b>Kim' });
  // Fetched without a token, as anyone with the link would do. The display name contains markup on
  // purpose, and the page must show it escaped.
  const page = await (await fetch((await read('/api/user/profile/share-link')).share_url)).text();
  expect(page).toContain('&lt;b&gt;Kim');
  // Without a username there is no link to give, so the last request ends in a conflict. The page
  // has to be fetched before this step.
  expect((await client.request('PATCH', '/api/user/profile', { username: null })).body.username).toBeNull();
  expect((await client.request('GET', '/api/user/profile/share-link')).status).toBe(409);
});
