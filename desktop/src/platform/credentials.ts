/** Single secrets in the system's own credential store. Without one every call fails; nothing is kept elsewhere. */
import type { CredentialStore } from './types';

async function withEntry<Result>(
  service: string,
  account: string,
  use: (entry: import('@napi-rs/keyring').AsyncEntry) => Promise<Result>,
): Promise<Result> {
  try {
    const { AsyncEntry } = await import('@napi-rs/keyring');
    // Unless it is named, Linux falls back to the kernel's keyring, which forgets all at the next start.
    return await use(new AsyncEntry(service, account, { linux: { store: 'secret-service' } }));
  } catch (error) {
    // The reason is in the words of some library; it is logged as the cause.
    throw new Error("The system's credential store cannot be used. Unlock it or set one up, then try again.", {
      cause: error,
    });
  }
}

export const credentials: CredentialStore = {
  get: (service, account) => withEntry(service, account, (entry) => entry.getPassword()),
  set: (service, account, secret) => withEntry(service, account, (entry) => entry.setPassword(secret)),
  delete: (service, account) =>
    withEntry(service, account, async (entry) => {
      await entry.deleteCredential();
    }),
};
