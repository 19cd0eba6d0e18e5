/** What can't be done, or not yet, says so where it was asked for. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalService } from '../service';
import { openWindow, press, signIn } from './application';
import { conversationPage } from './conversation-page';

let service: LocalService;
let page: Page;
let close: () => Promise<void>;
let talk: ReturnType<typeof conversationPage>;

beforeAll(async () => {
  ({ service, page, close } = await openWindow());
  talk = conversationPage(page);
});
afterAll(() => close());

test('a delivery, and the devices when they cannot be asked about', async () => {
  const { control } = service;
  const { email, userId, accessToken } = control.createAccount();
  await fetch(`${service.url}/api/chat/message`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({
      thread_id: 'earlier',
      agent_slug: 'main',
      content: '#delivery',
      workspace_id: `${userId}/shed/plans`,
      workspace_path: '/srv/plans',
      machine_name: 'Shed',
    }),
  });
  // The message was posted over HTTP before anybody signed in here, so the session and its
  // delivery are already there when the page first loads the account, and nothing has to be typed.
  await signIn(page, service, email);
  await page.locator('[data-message-key] ::-p-text(View delivery)').click();
  await talk.see('Contracts are not here yet');

  await press(page, 'Projects & Devices');
  await page.waitForSelector('button[title="/srv/plans"]');
  // Access to another computer ends there.
  expect(await page.$('button[aria-label^="Close access"]')).toBeNull();
  // The failure is asked for without an end, since a single one could be followed by a refresh
  // that works and takes the notice away before it is seen. Waiting for the folder's button once
  // more then shows that a failed refresh keeps the list instead of emptying it.
  control.fail({ path: '/api/workspaces', status: 503, times: Number.POSITIVE_INFINITY });
  await talk.see('Project status refresh failed. Showing last known device state.');
  await page.waitForSelector('button[title="/srv/plans"]');
});

test('a link that leads nowhere, also where the panel is closed', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  // A fresh id makes this a session of its own, begun at the service. The link's target is never
  // created by the test, so opening it has to fail.
  control.prompt(userId, crypto.randomUUID(), '#repeat See `~/gone.txt`');
  await signIn(page, service, email);
  await page.locator('[data-message-key] a').click();
  await talk.see('Could not open ~/gone.txt. There is no such file on this computer.');
  await page.waitForSelector('::-p-aria([name="Copy address"][role="button"])');
});
