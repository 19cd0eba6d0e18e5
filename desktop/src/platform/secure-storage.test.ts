/*
 * Tries the credential store and the encryption built on it against a real store, and is skipped
 * where none has been set up.
 */
import { describe, expect, it, vi } from 'vitest';
import { credentials } from './credentials';
import { secureStorage } from './secure-storage';

// Set by scripts/with-keyring, which runs the tests beside an empty credential store of their own.
describe.runIf(process.env.KAVU_TEST_KEYRING)('with a credential store', () => {
  it('keeps single secrets', async () => {
    expect(await credentials.get('Kavu test', 'ada')).toBeNull();
    await credentials.set('Kavu test', 'ada', 'pässword');
    expect(await credentials.get('Kavu test', 'ada')).toBe('pässword');
    await credentials.delete('Kavu test', 'ada');
    // Deleting an entry that is already gone must not reject.
    await credentials.delete('Kavu test', 'ada');
    expect(await credentials.get('Kavu test', 'ada')).toBeNull();
  });

  it('encrypts so that only the stored key reads it, also in a later run', async () => {
    expect(await secureStorage.isAvailable()).toBe(true);
    const bytes = await secureStorage.encrypt('a token ✓');
    expect(bytes.includes('token')).toBe(false);
    // Each call draws a new nonce, so equal texts give different bytes.
    expect(await secureStorage.encrypt('a token ✓')).not.toEqual(bytes);

    // Drops the module with its cached key, so the fresh import has to fetch the key from the
    // store.
    vi.resetModules();
    const later = (await import('./secure-storage')).secureStorage;
    expect(await later.decrypt(bytes)).toBe('a token ✓');
    // One flipped bit in the cipher text is enough for the authentication tag to fail.
    bytes[bytes.length - 1]! ^= 1;
    await expect(later.decrypt(bytes)).rejects.toThrow();
  });
});
