import { expect, it, vi } from 'vitest';

// A file of its own: a process that has once reached a credential store keeps the connection.
it.runIf(process.platform === 'linux')('says so without a credential store, and encrypts nothing', async () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere');
  const { secureStorage } = await import('./secure-storage');
  const report = vi.fn();
  vi.stubGlobal('__kavuReportHandledError', report);
  for (let asked = 0; asked < 3; asked += 1) expect(await secureStorage.isAvailable()).toBe(false);
  expect(report).toHaveBeenCalledOnce();
  await expect(secureStorage.encrypt('a token')).rejects.toThrow(/credential store cannot be used/);
});
