import { expect, it, vi } from 'vitest';

// A file of its own: a process that has once reached a credential store keeps the connection.
it.runIf(process.platform === 'linux')('says so without a credential store, and encrypts nothing', async () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere');
  const { secureStorage } = await import('./secure-storage');
  expect(await secureStorage.isAvailable()).toBe(false);
  await expect(secureStorage.encrypt('a token')).rejects.toThrow(/credential store cannot be used/);
});
