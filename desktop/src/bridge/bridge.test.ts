/*
 * Builds the bridge script once and runs the built text anew for each fake page, so the tests see
 * what a real page would. Whatever the page's object sends is parsed from JSON into `sent`. What
 * the back end would send goes in through `push`, which calls the function that the script handed
 * to `receive` while it ran.
 */
import { beforeAll, expect, it, vi } from 'vitest';
import type { DesktopBridge } from '../shared/bridge';
import { buildBridgeScript } from './build.fixture';

let script: string;
beforeAll(async () => {
  script = await buildBridgeScript();
});

/** Runs the script as on a fresh page of a system, and gives its object with what it sends. */
function bridgeOn(platform: string) {
  const sent: { channel: string; args?: unknown[]; payload?: unknown }[] = [];
  // Stays empty until the script runs and puts its own function here; `push` reads the variable at
  // each call, so it reaches that one.
  let receive: (texts: string[]) => void = () => undefined;
  const transport = {
    platform,
    send: (text: string) => sent.push(JSON.parse(text)),
    receive: (take: typeof receive) => {
      receive = take;
    },
  };
  const page: { desktopBridge?: DesktopBridge } = {};
  // The parameters shadow the real globals, so the script publishes on `page` and two bridges in
  // one test share nothing.
  new Function('globalThis', 'kavuTransport', script)(page, transport);
  const push = (message: object) => receive([JSON.stringify({ kind: 'push', ...message })]);
  return { bridge: page.desktopBridge!, sent, push };
}

it('sends each call on its channel', () => {
  const { bridge, sent } = bridgeOn('linux');
  const options = { apiKey: 'key' } as never;
  // No answer ever comes, so these promises stay pending; the message itself goes out within the
  // call, which is why `sent` can be checked without waiting.
  void bridge.settings.testConnection('one');
  void bridge.settings.testConnection('one', options);
  void bridge.agents.listFiles('ada');
  void bridge.agents.listFiles('ada', 'docs');
  void bridge.productAnalytics.cancel('7');
  void bridge.updater.getStatus();
  bridge.sendClientEvent({ type: 'ui.ready' } as never);
  expect(sent.map(({ channel, args, payload }) => [channel, args ?? payload])).toEqual([
    ['settings:testConnection', ['one']],
    ['settings:testConnectionWithOptions', ['one', options]],
    ['agents:listFiles', ['ada', '.']],
    ['agents:listFiles', ['ada', 'docs']],
    ['analytics:cancel', ['7']],
    ['updater:get-status', []],
    ['client-event', { type: 'ui.ready' }],
  ]);
});

it('offers to share receipts on macOS alone', () => {
  expect(bridgeOn('linux').bridge).not.toHaveProperty('shareReceiptPdf');
  expect(bridgeOn('darwin').bridge).toHaveProperty('shareReceiptPdf');
});

it('calls back with the payload alone, and with nothing where there is none', () => {
  const { bridge, push } = bridgeOn('linux');
  const [issue, expired] = [vi.fn(), vi.fn()];
  bridge.onBackgroundBridgeIssue(issue);
  bridge.auth.onAuthExpired(expired);
  // The script looks for the key and not for a value: null arrives as one argument, a message
  // without `payload` as none.
  push({ channel: 'bridge:issue', payload: null });
  push({ channel: 'auth-expired' });
  expect(issue.mock.calls).toEqual([[null]]);
  expect(expired.mock.calls).toEqual([[]]);
});
