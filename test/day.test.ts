/** One person's day with the application: the real window, a real credential store, the local service. */
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ServerEvent } from '../desktop/src/shared/types';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { createDesk, type Desk, type PageScope, press as pressOn, startApplication } from './application';
import { type Network, startNetwork } from './network';
import { type Person, startPerson } from './person';

/**
 * The list hangs on the page's global object, so later `evaluate` calls find it again. It is gone
 * with the page.
 */
type DayScope = PageScope & { heard: (ServerEvent | { type: 'signed in anew' })[] };

/** Long enough to be told from a busy moment. */
const ASLEEP_MS = 13_000;

let person: Person;
let service: LocalService;
let network: Network;
let desk: Desk;
let page: Page;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  // The application is given the address of this network and not that of the service, so its
  // connections can be cut while the service stays up.
  network = await startNetwork(service.url);
  desk = createDesk();
  person = await startPerson();
});
afterAll(async () => {
  await desk.remove();
  network.close();
  await service.close();
  person.close();
});

/**
 * The person's environment lets the test see in `person.asked` what the application wants opened
 * or shown. `args` can carry a link, as a second start does below.
 */
const start = (...args: string[]) =>
  startApplication(desk, { backendUrl: network.url, args, environment: person.environment });

/** As the sign-in page in the browser does it. */
async function signIn({ accessToken, refreshToken }: AccountTokens): Promise<void> {
  await page.evaluate(() => (globalThis as PageScope).desktopBridge.auth.openLogin());
  // The person may have been asked for several things by now, and for earlier sign-ins too, so the
  // latest address counts.
  const { searchParams } = new URL(person.asked.findLast(({ kind }) => kind === 'open-address')!.url!);
  const answer = new URL(searchParams.get('callback')!);
  const state = searchParams.get('state')!;
  // The state goes back just as it came in the address, together with the tokens. Setting `search`
  // replaces the whole query of the callback.
  answer.search = String(new URLSearchParams({ access_token: accessToken, refresh_token: refreshToken, state }));
  expect(await (await fetch(answer)).text()).toContain('Signed in!');
}

/**
 * Has to be called before the events that a test wants to hear: the list starts empty and holds
 * nothing from earlier. The sign-in mark goes into the same list as the events of the service.
 */
const listen = () =>
  page.evaluate(() => {
    const day = globalThis as DayScope;
    day.heard = [];
    day.desktopBridge.onServerEvent((event) => day.heard.push(event));
    day.desktopBridge.auth.onSessionUpdated(() => day.heard.push({ type: 'signed in anew' }));
  });
/**
 * Searches everything heard since `listen`, so words that came up in an earlier turn would be
 * found at once.
 */
const hears = (words: string) =>
  expect
    .poll(() => page.evaluate(() => JSON.stringify((globalThis as DayScope).heard)), { timeout: 30_000 })
    .toContain(words);

/**
 * Takes the latest status of this one session. Running to idle passes, while idle followed by
 * running keeps waiting.
 */
const ends = (threadId: string) =>
  expect
    .poll(
      () =>
        page.evaluate((id) => {
          const statuses = (globalThis as DayScope).heard.filter((event) => event.type === 'session.status');
          return statuses.findLast(({ payload }) => payload.sessionId === id)?.payload.status;
        }, threadId),
      { timeout: 30_000 },
    )
    .toBe('idle');

/** Begins a turn that works until it is released, and waits until the application follows it. */
async function startTurn(words: string): Promise<string> {
  const threadId = await page.evaluate(
    (prompt) =>
      new Promise<string>((resolve) => {
        const { desktopBridge } = globalThis as PageScope;
        // The id is made here and comes back in `session.created`, which tells this session from
        // others that may begin meanwhile.
        const queueItemId = crypto.randomUUID();
        // Listening starts before the event is sent, so the answer cannot be missed.
        desktopBridge.onServerEvent((event) => {
          if (event.type !== 'session.created' || event.payload.queueItemId !== queueItemId) return;
          resolve(event.payload.session.id);
        });
        desktopBridge.sendClientEvent({ type: 'session.start', payload: { agentSlug: 'main', prompt, queueItemId } });
      }),
    `#wait ${words}`,
  );
  // Without this wait a caller could release the turn before the application follows it.
  await service.control.streamOpened(threadId);
  return threadId;
}

/**
 * Goes through the application's bridge, so the status is what the application gets with its own
 * sign-in. The token is not handled here.
 */
const request = (path: string) =>
  page.evaluate(async (at) => (await (globalThis as PageScope).desktopBridge.api.fetch({ path: at })).status, path);
const requestProfile = () => request('/api/user/profile');
/** They lie in the user's folder on this computer. */
const requestPersona = () => request('/api/agents/main/docs');

const listed = (title: string) => page.waitForSelector(`ul[aria-label="Sessions"] ::-p-text(${title})`);
const press = (name: string) => pressOn(page, name);

// Runs only where a keyring is provided, since the second start must find the sign-in of the
// first. The long timeout covers the sleep and several waits of up to 30 seconds.
test.runIf(process.env.KAVU_TEST_KEYRING)('a day', { timeout: 180_000 }, async () => {
  const { control } = service;
  const ana = control.createAccount({ name: 'Ana' });
  const ben = control.createAccount({ name: 'Ben' });

  const evening = start();
  page = await evening.page();
  await signIn(ana);
  await page.waitForSelector('nav[aria-label="Main"]');
  expect(await evening.quit()).toBe(0);
  // Seeded between the two runs, so the second one must fetch it from the service.
  const porto = control.seedThread(ana.userId, { title: 'Porto', messages: 2 });

  // Still signed in the next morning.
  const morning = start();
  page = await morning.page();
  await listed('Porto');
  await listen();

  // The prompt comes from elsewhere and is heard over the user's own stream, which has to be open
  // first.
  await control.streamOpened(ana.userId);
  const elsewhere = crypto.randomUUID();
  control.prompt(ana.userId, elsewhere, 'Hello from the telephone #text');
  await hears('Here is a plain answer');
  // A second start with a link ends by itself with 0, and the conversation opens in the window
  // that is already there.
  expect(await start(`kavu://chat/${porto}`).ended).toBe(0);
  await page.waitForSelector('ul[aria-label="Sessions"] [aria-current] ::-p-text(Porto)');

  // The token ends in the middle of a turn, then the connection in another.
  const refreshed = await startTurn('#command');
  control.expireTokens(ana.userId);
  // One request has to succeed although the token has ended, so the application must renew the
  // sign-in and not just report the refusal.
  expect(await requestProfile()).toBe(200);
  await hears('signed in anew');
  await control.streamOpened(refreshed);
  control.release(refreshed);
  await ends(refreshed);

  const cut = await startTurn('#markdown');
  await control.goDown();
  await control.comeBack();
  // The stream must be open again before the turn is released, so that its end is heard over the
  // new connection.
  await control.streamOpened(cut);
  control.release(cut);
  await ends(cut);
  await hears('A week of small experiments');

  // The lid is closed in the middle of a turn: the program stands still, and its connections die unnoticed.
  const overnight = await startTurn('#command');
  await control.streamOpened(ana.userId);
  await expect.poll(requestPersona).toBe(200);
  // A process cannot catch SIGSTOP, so the application has no chance to prepare. The connections
  // are lost while it stands still, and it is left that way for 13 seconds.
  morning.process.kill('SIGSTOP');
  network.loseConnections();
  await delay(ASLEEP_MS);
  morning.process.kill('SIGCONT');
  // Asked once and not polled: the first request after waking must already succeed. The folder on
  // this computer is polled below, as its connection may take a moment to return.
  expect(await requestProfile()).toBe(200);
  await control.streamOpened(overnight);
  await control.streamOpened(ana.userId);
  await expect.poll(requestPersona).toBe(200);
  control.release(overnight);
  await ends(overnight);

  // A program from a conversation is shown, not started.
  const program = await page.evaluate(async (threadId) => {
    const { api, downloadAndOpenAttachment } = (globalThis as PageScope).desktopBridge;
    const path = `/api/chat/thread/${threadId}/attachments/upload`;
    const data = new TextEncoder().encode('#!/bin/sh\n');
    const file = { path, fieldName: 'file', fileName: 'setup.sh', mimeType: 'text/x-sh', data };
    const { uri } = (await api.uploadFile(file)) as { uri: string };
    return downloadAndOpenAttachment({ uri });
  }, porto);
  expect(program.path).toBe(join(desk.home, 'Downloads', 'setup.sh'));
  // The last thing asked of the person is to show the file in its folder; a request to open it
  // would stand here instead.
  expect(person.asked.at(-1)).toEqual({ kind: 'show-in-folder', path: program.path });

  // Left running on purpose, so that signing out has an open turn to let go of.
  const unfinished = await startTurn('#text');
  await press('Settings');
  await press('Sign out');
  await page.waitForSelector('nav[aria-label="Main"]', { hidden: true });
  const machineId = await page.evaluate(() => (globalThis as PageScope).desktopBridge.getMachineId());
  // Streams still open for the user, for this computer and for the unfinished turn, in this order.
  // Signing out has to bring all three to 0.
  const open = () => [ana.userId, machineId, unfinished].map((id) => control.openStreams(id));
  await expect.poll(open, { timeout: 10_000 }).toEqual([0, 0, 0]);

  control.seedThread(ben.userId, { title: 'Garden', messages: 2 });
  await signIn(ben);
  await listed('Garden');
  // Checked after the new user's own list has appeared, so the page is no longer empty when the
  // earlier user's title is looked for.
  expect(await page.evaluate(() => document.body.textContent)).not.toContain('Porto');
  // An answer of the browser may also come while somebody else is signed in.
  await signIn(ana);
  await listed('Porto');
  expect(await morning.quit()).toBe(0);
  // Looks back over the whole day, after the application has quit, so an error on the way out is
  // included.
  expect(control.diagnostics().map(({ event }) => event)).not.toContain('main_process_error');
});
