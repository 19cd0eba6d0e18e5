/** Chat accounts of people, served by this computer, reach their agents. */
import { appendFileSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { type Application, createDesk, type PageScope, signIn, startApplication } from './application';

const desk = createDesk();
let service: LocalService;
let user: AccountTokens;
let application: Application;
let page: Page;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  user = service.control.createAccount({ name: 'Ada' });
  // Signing in happens once, here. The later calls of `start` do not repeat it and rely on the
  // session kept on the desk.
  await start();
  await signIn(page, service, user.email);
});

afterAll(async () => {
  await desk.remove();
  await service.close();
});

/**
 * It replaces `application` and `page`, which the helpers below read at the time of each call.
 * After a restart they therefore talk to the new window.
 */
async function start(): Promise<void> {
  application = startApplication(desk, { backendUrl: service.url });
  page = await application.page();
}

type Channel = 'wechat' | 'whatsapp';

const folderOf = (channel: Channel) => join(desk.userData, channel, 'ada');
/**
 * The tests play the phone by adding lines to this file, one JSON action each. Appending keeps the
 * actions in the order they were made.
 */
const onPhone = (channel: Channel, action: object) =>
  appendFileSync(join(folderOf(channel), 'phone.jsonl'), `${JSON.stringify(action)}\n`);
const sent = (channel: Channel): Record<string, unknown>[] => {
  const file = join(folderOf(channel), 'sent.jsonl');
  // The file is missing until something has been sent, which counts as an empty list. The filter
  // below drops the empty piece after the last line break.
  if (!existsSync(file)) return [];
  return readFileSync(file, 'utf8')
    .split('\n')
    .filter(Boolean)
    .map((line) => JSON.parse(line));
};
const stateOf = (channel: Channel) =>
  page.evaluate((name) => (globalThis as PageScope).desktopBridge[name].getStatus('ada'), channel);
/**
 * These are requests to the service. Whether a message reached the agent once is read from the
 * agent's transcript instead.
 */
const arrived = (channel: Channel) =>
  service.control
    .requests('POST', `/api/channels/${channel}/bridge-inbound`)
    .map(({ body }) => body as { content: string });

/**
 * The configuration is saved before the bridge starts, and the scan waits until a code is shown.
 * Afterwards the account is connected, which the later tests build on.
 */
async function pair(channel: Channel): Promise<void> {
  await page.evaluate(async (name) => {
    const { desktopBridge: bridge } = globalThis as PageScope;
    await bridge.agents.saveChannelConfig('main', name, 'ada', {});
    await bridge[name].startBridge('ada');
  }, channel);
  await expect.poll(() => stateOf(channel)).toMatchObject({ status: 'qr' });
  onPhone(channel, { do: 'scan' });
  await expect.poll(() => stateOf(channel)).toMatchObject({ status: 'connected' });
}

test('an account is paired, and what people write reaches the agent in order, with its pictures', async () => {
  await pair('wechat');
  for (let n = 0; n < 10; n += 1) {
    const mediaPath = join(desk.folder, `picture-${n}.png`);
    // The pictures shrink from 3,000,000 bytes for number 0 to 300,000 for number 9. Later ones
    // upload faster, so messages sent as soon as their picture is ready would overtake earlier
    // ones.
    writeFileSync(mediaPath, Buffer.alloc((10 - n) * 300_000, n));
    onPhone('wechat', { do: 'message', conversationId: 'family', senderName: 'Bo', content: `Nr. ${n}`, mediaPath });
  }
  await expect.poll(() => arrived('wechat').length).toBe(10);
  expect(arrived('wechat').map(({ content }) => content)).toEqual(Array.from({ length: 10 }, (_, n) => `Nr. ${n}`));
  expect(arrived('wechat')[3]).toMatchObject({ mediaStatus: 'available', mediaFilename: 'picture-3.png' });
  // The picture goes to the service by name; its path on this computer must not.
  expect(JSON.stringify(arrived('wechat'))).not.toContain(desk.folder);
  // The agent answers in the same chat.
  await expect.poll(() => sent('wechat').length).toBeGreaterThan(0);
  expect(sent('wechat')[0]).toMatchObject({ type: 'reply', conversationId: 'family' });
});

test('what is written while the service is away or refuses for a while reaches the agent once, and in order', async () => {
  const { control } = service;
  const [main] = control.threads(user.userId).filter(({ isDefault }) => isDefault);
  // The transcript keeps growing through this test, so the slices below count from its start: 10
  // messages from the test before, then "One" to "Three" at 10 to 12, then "Four" and "Five" from
  // 13.
  const heard = () =>
    control
      .transcript(main!.threadId)
      .filter(({ type }) => type === 'user_message')
      .map(({ data }) => data.content);
  await expect.poll(() => heard().length).toBe(10);
  const inbound = { method: 'POST', path: '/api/channels/wechat/bridge-inbound' };
  // The sender gets no answer here and has to try again, and the agent must still hear the message
  // once. The two refusals after it are of the passing kind and call for another try as well.
  control.fail({ ...inbound, dropAnswer: true });
  control.fail({ ...inbound, status: 429 });
  control.fail({ ...inbound, status: 502, body: '<html>Bad gateway</html>' });
  control.fail({ method: 'POST', path: '/api/channels/media/upload', status: 503 });
  const write = (content: string, file = {}) =>
    onPhone('wechat', { do: 'message', conversationId: 'family', senderName: 'Bo', content, ...file });
  // Its picture meets the failing upload too. It must arrive as available all the same, and "Two"
  // may not pass it meanwhile.
  write('One', { mediaPath: join(desk.folder, 'picture-9.png') });
  write('Two');
  await expect.poll(() => heard().length).toBe(12);
  expect(arrived('wechat').at(-1)).toMatchObject({ content: 'Two' });
  expect(arrived('wechat').at(-2)).toMatchObject({ content: 'One', mediaStatus: 'available' });
  await control.goDown();
  write('Three');
  // Waiting for this line proves that an attempt has failed before the service returns, so "Three"
  // really arrives by a later try.
  await expect.poll(() => application.output()).toContain('trying again: fetch failed');
  await control.comeBack();
  await expect.poll(() => heard().slice(10)).toEqual(['One', 'Two', 'Three']);

  await control.goDown();
  write('Four');
  write('Five');
  const waiting = join(folderOf('wechat'), 'kavu-waiting');
  // Each waiting message has an entry of its own in this folder. Quitting before both are there
  // would test nothing about what survives a restart.
  await expect.poll(() => readdirSync(waiting).length).toBe(2);
  await application.quit();
  await control.comeBack();
  await start();
  await expect.poll(() => heard().slice(13)).toEqual(['Four', 'Five']);
  // Delivered messages must leave the folder, or the next start would find them again.
  await expect.poll(() => readdirSync(waiting)).toEqual([]);
});

test('a file without an end is left out', async () => {
  // The response never ends. A full buffer makes `write` return false, and the next piece then
  // waits for `drain`; otherwise `setImmediate` lets other work run between pieces and keeps the
  // stack from growing.
  const storage = createServer((_, response) => {
    const pour = () =>
      void (response.write(Buffer.alloc(1_000_000)) ? setImmediate(pour) : response.once('drain', pour));
    pour();
  });
  // Port 0 lets the system pick a free one, which is read back for the address below.
  await new Promise<void>((resolve) => storage.listen(0, '127.0.0.1', resolve));
  const mediaUrl = `http://127.0.0.1:${(storage.address() as AddressInfo).port}/film`;
  onPhone('wechat', { do: 'message', conversationId: 'family', senderName: 'Bo', content: 'A film', mediaUrl });
  // The words still arrive; just the file is reported as unavailable.
  await expect.poll(() => arrived('wechat').at(-1)).toMatchObject({ content: 'A film', mediaStatus: 'unavailable' });
  // The endless response would hold its connection open, and closing the server alone waits for
  // connections to finish.
  storage.closeAllConnections();
  storage.close();
});

test('requests of the service are answered, refused ones and those without a bridge too', async () => {
  await pair('whatsapp');
  onPhone('whatsapp', { do: 'message', conversationId: 'team', senderName: 'Cy', content: 'Hello' });
  await expect.poll(() => arrived('whatsapp').length).toBe(1);
  const machineId = await page.evaluate(() => (globalThis as PageScope).desktopBridge.getMachineId());
  // Events are pushed over this stream, so it has to be open before the first one is sent.
  await service.control.streamOpened(machineId);
  const answers = () =>
    service.control.requests('POST', '/api/desktop/control/response').map(({ body }) => body as { request_id: string });
  // Each question carries a fresh id, and the answer is found by it among those of earlier
  // questions. `data` is spread last, so a caller can replace the account, as the question for
  // "nobody" does.
  const ask = async (type: string, data: Record<string, unknown>) => {
    const request_id = crypto.randomUUID();
    service.control.pushDesktopControl(machineId, type, { request_id, account_id: 'ada', ...data });
    await expect.poll(() => answers().some((answer) => answer.request_id === request_id)).toBe(true);
    return answers().find((answer) => answer.request_id === request_id);
  };
  expect(await ask('whatsapp_history', { chat_id: 'team' })).toMatchObject({
    success: true,
    data: { messages: [{ content: 'Hello' }] },
  });
  const reply = { conversation_id: 'family', text: 'Good night' };
  expect(await ask('wechat_reply', reply)).toMatchObject({ success: true, data: { delivery: 'confirmed' } });
  onPhone('wechat', { do: 'refuse', error: 'blocked' });
  // The bridge reads the phone's file in its own time, so the first replies may still go through.
  // Each poll therefore asks anew until one is refused.
  await expect
    .poll(async () => (await ask('wechat_reply', reply)) as object)
    .toMatchObject({
      success: false,
      error: 'REFUSED: blocked',
    });
  expect(await ask('wechat_reply', { conversation_id: 'family' })).toMatchObject({
    error: 'Malformed wechat_reply event: missing required fields',
  });
  expect(await ask('wechat_reply', { ...reply, account_id: 'nobody' })).toMatchObject({
    error: 'No running bridge stdin for nobody',
  });
});

test('an answer that finds the bridge gone reaches the chat when it is back', async () => {
  onPhone('whatsapp', { do: 'crash' });
  // The push must find no running bridge, so the crash has to be noticed first. The payload may
  // not get lost and must reach the chat unchanged after the bridge has returned.
  await expect.poll(() => stateOf('whatsapp')).toMatchObject({ status: 'stopped' });
  const machineId = await page.evaluate(() => (globalThis as PageScope).desktopBridge.getMachineId());
  await service.control.streamOpened(machineId);
  const payload = { type: 'send', chatId: 'team', text: 'Here I am' };
  service.control.pushDesktopControl(machineId, 'whatsapp_send', { account_id: 'ada', payload });
  await expect.poll(() => sent('whatsapp')).toContainEqual(payload);
});

test('a bridge that dies is gone at once and comes back by itself, also with the next start, until its account is off', async () => {
  const { pid } = await stateOf('wechat');
  // A paused process cannot react to a request to end, so stopping the bridge must not depend on
  // its help.
  process.kill(pid!, 'SIGSTOP');
  await page.evaluate(() => (globalThis as PageScope).desktopBridge.wechat.stopBridge('ada'));
  // Signal 0 sends nothing and just asks whether the process exists; ESRCH means it does not.
  // There is no polling, so it must be gone by the time `stopBridge` has resolved.
  expect(() => process.kill(pid!, 0)).toThrow('ESRCH');
  await page.evaluate(() => (globalThis as PageScope).desktopBridge.wechat.startBridge('ada'));
  await expect.poll(() => stateOf('wechat')).toMatchObject({ status: 'connected' });
  await page.evaluate(() => {
    // The list is put on the page's global object because the polls below read it in later calls.
    // It records each change, while asking for the status now and then could miss a short
    // "stopped".
    const told: string[] = [];
    (globalThis as PageScope).desktopBridge.wechat.onStatus(({ status }) => told.push(status));
    Object.assign(globalThis, { told });
  });
  onPhone('wechat', { do: 'crash' });
  await expect
    .poll(() => page.evaluate(() => (globalThis as unknown as { told: string[] }).told))
    .toEqual(['stopped', 'connecting', 'connected']);
  // The application is killed here and quits in an orderly way further down. The bridges must be
  // running again after either, without being started by hand.
  await application.kill();
  await start();
  await expect.poll(() => stateOf('wechat')).toMatchObject({ status: 'connected' });
  await expect.poll(() => stateOf('whatsapp')).toMatchObject({ status: 'connected' });
  await application.quit();

  // This goes straight to the service while the application is closed, as a switch made on another
  // device would. The application learns of it at its next start.
  const switchElsewhere = (enabled: boolean) =>
    fetch(`${service.url}/api/channels/wechat/toggle`, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${service.control.issueTokens(user.userId).accessToken}`,
        'Content-Type': 'application/json',
      },
      body: JSON.stringify({ agent_slug: 'main', account_id: 'ada', enabled }),
    });
  await switchElsewhere(false);
  await start();
  // WhatsApp is awaited first as a sign that this start has brought bridges up. "stopped" read any
  // earlier could just mean that nothing has started yet.
  await expect.poll(() => stateOf('whatsapp')).toMatchObject({ status: 'connected' });
  await expect.poll(() => stateOf('wechat')).toMatchObject({ status: 'stopped' });
  await application.quit();
  await switchElsewhere(true);
  await start();
  await expect.poll(() => stateOf('wechat')).toMatchObject({ status: 'connected' });
});

test('who logs an account out has to pair it again, unless another agent has it, too', async () => {
  await page.evaluate(async () => {
    const { agents } = (globalThis as PageScope).desktopBridge;
    await agents.create('second', {} as never, {} as never);
    // The second agent gets the same account with its channel switched off. That must not stop the
    // bridge, which the first agent still uses.
    await agents.saveChannelConfig('second', 'whatsapp', 'ada', {});
    await agents.toggleChannel('second', 'whatsapp', 'ada', false);
  });
  expect(await stateOf('whatsapp')).toMatchObject({ status: 'connected' });
  const logOutAndStart = (slug: string) =>
    page.evaluate(async (name) => {
      const { agents, whatsapp } = (globalThis as PageScope).desktopBridge;
      await agents.logoutChannel(name, 'whatsapp', 'ada');
      // The status is read between logging out and starting again, so the value returned tells
      // whether the logout stopped the bridge.
      const { status } = await whatsapp.getStatus('ada');
      await whatsapp.startBridge('ada');
      return status;
    }, slug);
  // The bridge stops but connects again without a scan, because the second agent still has the
  // account. After that one logs out too, a new code is asked for.
  expect(await logOutAndStart('main')).toBe('stopped');
  await expect.poll(() => stateOf('whatsapp')).toMatchObject({ status: 'connected' });
  await logOutAndStart('second');
  await expect.poll(() => stateOf('whatsapp')).toMatchObject({ status: 'qr' });
  // The account is paired again for the tests that follow.
  onPhone('whatsapp', { do: 'scan' });
  await expect.poll(() => stateOf('whatsapp')).toMatchObject({ status: 'connected' });
});

test('the account of a deleted agent is logged out of, wherever the agent was deleted', async () => {
  const state = join(desk.userData, 'wechat', 'bo');
  const statusOfBo = () => page.evaluate(() => (globalThis as PageScope).desktopBridge.wechat.getStatus('bo'));
  const pairForHelper = async () => {
    await page.evaluate(async () => {
      const { agents, wechat } = (globalThis as PageScope).desktopBridge;
      await agents.create('helper', {} as never, {} as never);
      // The helper shares "ada" with the main agent and has "bo" to itself. Deleting it must
      // therefore log out "bo" and leave "ada" connected.
      for (const account of ['ada', 'bo']) await agents.saveChannelConfig('helper', 'wechat', account, {});
      await wechat.startBridge('bo');
    });
    await expect.poll(statusOfBo).toMatchObject({ status: 'qr' });
    // `onPhone` writes to the folder of "ada", so the scan for "bo" is written directly.
    appendFileSync(join(state, 'phone.jsonl'), '{"do":"scan"}\n');
    await expect.poll(statusOfBo).toMatchObject({ status: 'connected' });
  };
  await pairForHelper();
  await page.evaluate(() => (globalThis as PageScope).desktopBridge.agents.delete('helper'));
  expect(await statusOfBo()).toEqual({ accountId: 'bo', status: 'stopped' });
  // What the pairing left in the folder is gone, the phone's file included.
  expect(readdirSync(state)).toEqual(['kavu-user']);
  expect(await stateOf('wechat')).toMatchObject({ status: 'connected' });

  await pairForHelper();
  // This time the agent is deleted while the application is closed, so the logout has to follow at
  // the next start.
  await application.quit();
  const { accessToken } = service.control.issueTokens(user.userId);
  const headers = { Authorization: `Bearer ${accessToken}` };
  await fetch(`${service.url}/api/agents/helper`, { method: 'DELETE', headers });
  await start();
  await expect.poll(() => readdirSync(state)).toEqual(['kavu-user']);
  await expect.poll(() => stateOf('wechat')).toMatchObject({ status: 'connected' });
});

test('no message goes out in the name of the next user, who has no way into the chats of the last one', async () => {
  await expect.poll(() => stateOf('whatsapp')).toMatchObject({ status: 'connected' });
  const before = arrived('whatsapp').length;
  const uploads = () => service.control.requests('POST', '/api/channels/media/upload').length;
  const uploadsBefore = uploads();
  // The slow upload holds the message back for 1.5 seconds. The user changes once the upload has
  // begun, so the message is caught halfway.
  service.control.fail({ method: 'POST', path: '/api/channels/media/upload', answerDelayMs: 1500 });
  const mediaPath = join(desk.folder, 'picture-0.png');
  onPhone('whatsapp', { do: 'message', conversationId: 'team', senderName: 'Cy', content: 'Secret', mediaPath });
  await expect.poll(uploads).toBeGreaterThan(uploadsBefore);
  await page.evaluate(() => (globalThis as PageScope).desktopBridge.auth.clearSession());
  await signIn(page, service, service.control.createAccount({ name: 'Bo' }).email);
  expect(await stateOf('whatsapp')).toEqual({ accountId: 'ada', status: 'stopped' });
  // That nothing arrives cannot be polled for. Two seconds reach past the 1.5 of the upload, so a
  // message still on its way would have come by then.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  expect(arrived('whatsapp')).toHaveLength(before);
  await page.evaluate(() => (globalThis as PageScope).desktopBridge.whatsapp.startBridge('ada'));
  // The account has the same name as before, yet the new user is asked to scan and does not get
  // the old login.
  await expect.poll(() => stateOf('whatsapp')).toMatchObject({ status: 'qr' });
});

test('what the last user deleted while the service hung takes nothing from the next one', async () => {
  const left = service.control.holdAnswer({ method: 'DELETE', path: '/api/agents/helper' });
  // Both users run this with the same agent and account names, so a late end of the first user's
  // deletion could hit what the second has set up.
  const reachHelper = () =>
    page.evaluate(async () => {
      const { agents, whatsapp } = (globalThis as PageScope).desktopBridge;
      await agents.create('helper', {} as never, {} as never);
      await agents.saveChannelConfig('helper', 'whatsapp', 'cy', {});
      await whatsapp.startBridge('cy');
    });
  const statusOfCy = () => page.evaluate(() => (globalThis as PageScope).desktopBridge.whatsapp.getStatus('cy'));
  await reachHelper();
  // Earlier tests deleted a helper as well; without this the count below would include their
  // requests.
  service.control.clearRequests();
  await page.evaluate(() => {
    const scope = globalThis as PageScope & { deletion?: Promise<unknown> };
    // The promise is stored and not returned, as `evaluate` would otherwise wait for an answer
    // that is being held. Turning a failure into text keeps the later wait for it from throwing.
    scope.deletion = scope.desktopBridge.agents.delete('helper').catch(String);
  });
  await expect.poll(() => service.control.requests('DELETE', '/api/agents/helper')).toHaveLength(1);
  await page.evaluate(() => (globalThis as PageScope).desktopBridge.auth.clearSession());
  await signIn(page, service, service.control.createAccount({ name: 'Cy' }).email);
  await reachHelper();
  await expect.poll(statusOfCy).toMatchObject({ status: 'qr' });
  // The old deletion gets its answer after the new user's bridge is up. It is awaited to its end
  // before the last look, so whatever it still does has been done by then.
  left();
  await page.evaluate(() => (globalThis as PageScope & { deletion?: Promise<unknown> }).deletion);
  expect(await statusOfCy()).toMatchObject({ status: 'qr' });
});
