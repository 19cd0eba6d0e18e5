/** Takes the README's picture from the running application: `npm run picture`. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openWindow, press, signIn, startSession } from './application';

test('an agent at work', async () => {
  const { service, page, close } = await openWindow();
  try {
    const { control } = service;
    const account = control.createAccount({ name: 'Ada' });
    for (const title of ['Porto in spring', 'Letter to the landlord', 'Quarterly figures']) {
      control.seedThread(account.userId, { title, messages: 4 });
    }
    await signIn(page, service, account.email);
    await press(page, 'New Project');
    await startSession(page, 'Please get the meeting notes into shape #read #edit #command #markdown');
    await expect.poll(() => page.$('table'), { timeout: 20_000 }).not.toBeNull();
    const folder = join(import.meta.dirname, '../docs');
    mkdirSync(folder, { recursive: true });
    await page.screenshot({ path: join(folder, 'kavu.png') });
  } finally {
    await close();
  }
});
