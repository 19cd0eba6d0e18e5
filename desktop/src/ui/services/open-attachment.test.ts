/*
 * Drives openAttachment with both bridge functions faked, so no file is fetched and no browser
 * opens. One service path and one web address must each reach their own function, while every
 * other form of address is rejected.
 */
import { expect, test, vi } from 'vitest';
import { overrideBridge } from './desktop-bridge';
import { openAttachment } from './open-attachment';

test('what comes with a message opens as a download or a web page, and as nothing else', async () => {
  const downloadAndOpenAttachment = vi.fn(async () => ({ path: '' }));
  const openExternal = vi.fn(async () => undefined);
  const restore = overrideBridge({ downloadAndOpenAttachment, openExternal });
  await openAttachment({ uri: '/api/a2a/attachments/7', title: 'a.pdf' });
  await openAttachment({ uri: 'https://example.com/a.pdf', title: 'a.pdf' });
  for (const uri of ['/usr/bin/halt', 'file:///usr/bin/halt', 'smb://host/run.exe', '~/run.sh', 'httpsx']) {
    await expect(openAttachment({ uri, title: 'a' }), uri).rejects.toThrow('Unsupported attachment URI');
  }
  expect(downloadAndOpenAttachment).toHaveBeenCalledWith({ uri: '/api/a2a/attachments/7', filename: 'a.pdf' });
  // Comparing the whole call list also proves that none of the rejected addresses got this far.
  expect(openExternal.mock.calls).toEqual([['https://example.com/a.pdf']]);
  restore();
});
