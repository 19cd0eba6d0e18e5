/** Takes the README's picture from the running application: `npm run picture`. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { openWindow, press, signIn, startSession } from './application';

test('an agent at work', async () => {
  const { service, page, close } = await openWindow();
  try {
    const { control } = service;
    const account = control.createAccount({ name: 'Ada' });
    // Seeded before signing in, so that the list of sessions is filled in the picture.
    for (const title of ['Porto in spring', 'Letter to the landlord', 'Quarterly figures']) {
      control.seedThread(account.userId, { title, messages: 4 });
    }
    await signIn(page, service, account.email);
    await press(page, 'New Project');
    await startSession(page, 'Please get the meeting notes into shape #write #panel #read #command #edit-approval');
    await page.locator('::-p-aria([name="Steps"][role="tab"])').click();
    // The picture waits for the decision to be on screen, so it shows the agent in the middle of
    // its work.
    await page.waitForSelector('[data-decision]');
    // In the corner the pointer leaves no button looking hovered.
    await page.mouse.move(0, 0);
    // What has just come fades in.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    const folder = join(import.meta.dirname, '../docs');
    // With `recursive`, a folder that already exists is no error.
    mkdirSync(folder, { recursive: true });
    await page.screenshot({ path: join(folder, 'kavu.png') });
  } finally {
    // Runs after a failed step too, so no window stays behind.
    await close();
  }
});
