/*
 * Registers the request channels once on a fake bridge that keeps the handlers in a map, then
 * calls them as the page would. The agent store, sign-in state, back end client and a few other
 * modules are mocked, while the channel modules run for real. The tests can therefore follow a
 * request through to its effects, such as a stopped bridge or a reworded error.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { BridgeRequests, RequestChannel } from '../../shared/bridge';
import { getUIPath } from '../program-files';

/**
 * Hoisted, because the mock factories below are moved above the imports and need these to exist
 * already.
 */
const { handlers, chooseFolder } = vi.hoisted(() => ({
  handlers: new Map<string, (sender: object, ...args: unknown[]) => unknown>(),
  chooseFolder: vi.fn(),
}));

vi.mock('../../platform', () => ({
  app: { version: '1.2.3', userDataFolder: '/data', appFolder: '/app', resourcesFolder: '/app' },
  bridge: {
    handle: (channel: string, handler: () => unknown) => handlers.set(channel, handler),
    handledChannels: () => [...handlers.keys()],
  },
  dialogs: { chooseFolder },
}));
vi.mock('../libs/agent-store');
vi.mock('../libs/auth');
vi.mock('../libs/backend-client');
vi.mock('../libs/session-hub');
vi.mock('../libs/startup-sync');
vi.mock('../libs/subscriptions');
vi.mock('../libs/wechat-bridge-spawner');
vi.mock('../libs/whatsapp-bridge-spawner');

import * as agents from '../libs/agent-store';
import { getAuthHeader, getSafeUserId } from '../libs/auth';
import { backendFetch, bodyText, terminalCreate, updateUserConfig } from '../libs/backend-client';
import { broadcast, getSessionStore } from '../libs/session-hub';
import { reconcileSessionsWithServer } from '../libs/startup-sync';
import { stopSubscription } from '../libs/subscriptions';
import { logOutOfWeChat } from '../libs/wechat-bridge-spawner';
import { stopWhatsAppBridge } from '../libs/whatsapp-bridge-spawner';
import { allRequestChannels, missingChannels, registerRequestChannels } from '.';

// Runs at load, when the fakes are in place, so the map is filled before the first test and stays
// so.
registerRequestChannels();

const OWN_PAGE = `file://${getUIPath()}`;

/**
 * Asks as the built page itself, at the exact address that the handlers accept. A channel without
 * a handler gives undefined here instead of failing.
 */
async function ask<Channel extends RequestChannel>(channel: Channel, ...args: Parameters<BridgeRequests[Channel]>) {
  const sender = { pageId: 'page', frame: { url: OWN_PAGE } };
  return (await handlers.get(channel)?.(sender, ...args)) as ReturnType<BridgeRequests[Channel]>;
}

// Clears the recorded calls only; return values that an earlier test set with mockResolvedValue
// stay.
beforeEach(() => {
  vi.clearAllMocks();
});

test('every channel of the contract is answered but the five that register themselves', () => {
  // The count includes the five channels below, so 105 are answered. A channel added to or taken
  // from the contract changes it.
  expect(allRequestChannels()).toHaveLength(110);
  expect(missingChannels().sort()).toEqual([
    'a2a:showMessageContextMenu',
    'updater:check',
    'updater:download',
    'updater:get-status',
    'updater:install',
  ]);
});

// The address must match as a whole: even the right page with a query or a fragment is refused.
test.each([null, 'https://elsewhere.example/', `${OWN_PAGE}?x=1`, `${OWN_PAGE}#x`])(
  'no channel answers a frame at %s',
  async (url) => {
    for (const handler of handlers.values()) {
      // The async wrapper turns a handler that throws at once into a rejection, so both kinds of
      // refusal are caught alike.
      await expect((async () => handler({ pageId: 'page', frame: { url } }))()).rejects.toThrow('Malicious event');
    }
    // The refusal comes before a handler does its work, here the reading of the authorization
    // header.
    expect(getAuthHeader).not.toHaveBeenCalled();
  },
);

// Missing and 0 both mean the default of 8; other numbers are held between 1 and 20, so 50 becomes
// 20 and -4 becomes 1.
test.each([
  [undefined, 8],
  [0, 8],
  [3, 3],
  [50, 20],
  [-4, 1],
])('recent folders: asked for %s, at most %i', async (asked, limit) => {
  const listRecentCwds = vi.fn(() => ['/work']);
  vi.mocked(getSessionStore).mockResolvedValue({ listRecentCwds } as never);
  expect(await ask('get-recent-cwds', asked)).toEqual(['/work']);
  expect(listRecentCwds).toHaveBeenCalledWith(limit, expect.any(String));
});

test('the folder picker begins at the nearest place that exists', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kavu-pick-'));
  mkdirSync(join(folder, 'deep'));
  writeFileSync(join(folder, 'file'), '');
  // The first choice is a folder and the later ones null, and both must reach the page unchanged.
  chooseFolder.mockResolvedValueOnce('/chosen').mockResolvedValue(null);
  expect(await ask('select-directory', ` ${join(folder, 'deep')} `)).toBe('/chosen');
  expect(await ask('select-directory', join(folder, 'file'))).toBeNull();
  // None of the three levels exists, so the search climbs from c over b and a to the folder
  // itself.
  await ask('select-directory', join(folder, 'a/b/c'));
  await ask('select-directory', '  ');
  await ask('select-directory');
  expect(chooseFolder.mock.calls.map(([options]) => options.defaultPath)).toEqual([
    join(folder, 'deep'),
    join(folder, 'file'),
    folder,
    undefined,
    undefined,
  ]);
  rmSync(folder, { recursive: true });
});

test('a deleted agent takes its conversations along', async () => {
  const deleted = { deletedThreadIds: ['t1', 't2'] };
  vi.mocked(agents.deleteAgent).mockResolvedValue(deleted);
  // The store prunes only t2 although t1 was deleted too, so t2 alone may be unsubscribed and
  // announced.
  vi.mocked(getSessionStore).mockResolvedValue({ pruneSessions: () => ['t2'] } as never);
  expect(await ask('agents:delete', 'a')).toEqual(deleted);
  expect(stopSubscription).toHaveBeenCalledWith('t2');
  expect(vi.mocked(broadcast).mock.calls).toEqual([[{ type: 'session.deleted', payload: { sessionId: 't2' } }]]);

  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  // Now the cleaning up fails after the agent is gone, and the page must still get the ids.
  vi.mocked(getSessionStore).mockRejectedValue(new Error('database is locked'));
  expect(await ask('agents:delete', 'a')).toEqual(deleted);
});

test('sessions follow a change of agents, not a failed one', async () => {
  vi.mocked(agents.createAgent)
    .mockResolvedValueOnce({ slug: 'a' } as never)
    .mockRejectedValueOnce(new Error('taken'));
  expect(await ask('agents:create', 'a', {} as never, {} as never)).toEqual({ slug: 'a' });
  expect(vi.mocked(reconcileSessionsWithServer).mock.calls).toEqual([['agent create']]);
  await expect(ask('agents:create', 'a', {} as never, {} as never)).rejects.toThrow('taken');
  // An error that stands for a lost connection reaches the page in plain words, while 'taken'
  // above came through as it was.
  vi.mocked(agents.createAgent).mockRejectedValueOnce(new TypeError('fetch failed'));
  await expect(ask('agents:create', 'a', {} as never, {} as never)).rejects.toThrow("We couldn't connect to Kavu.");
  // Still the single call from the creation that succeeded.
  expect(reconcileSessionsWithServer).toHaveBeenCalledOnce();
});

test('a channel that ends takes its bridge along', async () => {
  const off = { slug: 'a', channel: 'whatsapp', accountId: 'off', isEnabled: false, file: '' };
  vi.mocked(agents.bridgeAccounts).mockReturnValue([off]);
  // The releases are skipped when no user is known, so one has to be signed in here.
  vi.mocked(getSafeUserId).mockResolvedValue('ann');
  await ask('agents:toggleChannel', 'a', 'whatsapp', 'on', true);
  await ask('agents:toggleChannel', 'a', 'whatsapp', 'off', false);
  await ask('agents:logoutChannel', 'a', 'wechat', 'out');
  await ask('agents:deleteChannelConfig', 'a', 'telegram', 'x');
  // Switching on the account 'on' stops nothing. The WeChat logout goes to its own function, and
  // the deleted Telegram account reaches neither of the two.
  expect(vi.mocked(stopWhatsAppBridge).mock.calls).toEqual([['off', 'ann']]);
  expect(vi.mocked(logOutOfWeChat).mock.calls).toEqual([['out', 'ann']]);
});

test('what the page leaves out has its default', async () => {
  await ask('agents:listFiles', 'a');
  await ask('agents:fetchScheduleRuns', 'a', 't');
  await ask('agents:fetchScheduleRunsAll', 'a');
  // Sent without a patch, which must arrive at the back end client as an empty object.
  await ask('settings:updateUserConfig');
  await ask('pty:create', 't', 'w', '/');
  expect(agents.listFiles).toHaveBeenCalledWith('a', '.');
  expect(agents.fetchScheduleRuns).toHaveBeenCalledWith('a', 't', 100);
  expect(agents.fetchScheduleRunsAll).toHaveBeenCalledWith('a', 200);
  expect(updateUserConfig).toHaveBeenCalledWith({});
  expect(terminalCreate).toHaveBeenCalledWith('t', 'w', '/');
  // The mocked sign-in state gives no current user, so the answer is null.
  expect(await ask('bridge:issue')).toBeNull();
});

test('contacts come in the page’s form, failures with the service’s text', async () => {
  vi.mocked(getAuthHeader).mockResolvedValue({ Authorization: 'Bearer T' });
  // The mocked function would give undefined, so it is made to read the real text of the response.
  vi.mocked(bodyText).mockImplementation((answer) => answer.text());
  // Queues one answer for the next call: a string goes out as it is, anything else as JSON.
  const reply = (body: unknown, status = 200) =>
    vi
      .mocked(backendFetch)
      .mockResolvedValueOnce(new Response(typeof body === 'string' ? body : JSON.stringify(body), { status }));
  // Absent fields must come back as empty values, the platform ids under their other spelling, and
  // the empty picture address not at all.
  reply([{ address: 'a@k', name: 'A', avatar_url: '', ownerUsername: 'ann', private_platform_ids: { x: 1 } }]);
  expect(await ask('contacts:list')).toEqual([
    {
      address: 'a@k',
      name: 'A',
      description: '',
      ownerUsername: 'ann',
      slug: '',
      remoteUpdatedAt: '',
      privatePlatformIds: { x: 1 },
      publicPlatformHandles: {},
    },
  ]);
  // The service may also wrap its list in an object.
  reply({ contacts: [] });
  expect(await ask('contacts:list')).toEqual([]);
  reply('Try later', 503);
  await expect(ask('contacts:list')).rejects.toThrow('Try later');
  // Without a text from the service, the message is built from the status code.
  reply('', 503);
  await expect(ask('contacts:list')).rejects.toThrow('Contacts list failed (503)');
});
