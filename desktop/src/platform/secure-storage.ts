/** Encrypts texts under one random key that only the system's credential store keeps. */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { reportHandled } from '../shared/report-handled';
import { credentials } from './credentials';
import type { SecureStorage } from './types';

const SERVICE = 'Kavu';
const ACCOUNT = 'Secure storage';
const KEY_BYTES = 32;

/** First byte of what is stored; then nonce, authentication tag and cipher text. */
const FORMAT = 1;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

let loading: Promise<Buffer> | null = null;
let isReported = false;

function key(): Promise<Buffer> {
  loading ??= loadKey().catch((error) => {
    // The user may unlock the store later on.
    loading = null;
    throw error;
  });
  return loading;
}

async function loadKey(): Promise<Buffer> {
  let stored = await credentials.get(SERVICE, ACCOUNT);
  if (stored === null) {
    await credentials.set(SERVICE, ACCOUNT, randomBytes(KEY_BYTES).toString('base64'));
    stored = await credentials.get(SERVICE, ACCOUNT);
  }
  const bytes = Buffer.from(stored ?? '', 'base64');
  if (bytes.length !== KEY_BYTES) throw new Error('The key in the credential store is damaged');
  return bytes;
}

export const secureStorage: SecureStorage = {
  async isAvailable() {
    try {
      await key();
      return true;
    } catch (error) {
      // A system without a credential store is asked at every turn; once says it all.
      if (!isReported) reportHandled(error);
      isReported = true;
      return false;
    }
  },
  async encrypt(text) {
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv('aes-256-gcm', await key(), nonce);
    const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([Buffer.of(FORMAT), nonce, cipher.getAuthTag(), content]);
  },
  async decrypt(bytes) {
    const start = 1 + NONCE_BYTES + TAG_BYTES;
    if (bytes[0] !== FORMAT || bytes.length < start) throw new Error('Not a text of this secure storage');
    const nonce = bytes.subarray(1, 1 + NONCE_BYTES);
    const decipher = createDecipheriv('aes-256-gcm', await key(), nonce, { authTagLength: TAG_BYTES });
    decipher.setAuthTag(bytes.subarray(1 + NONCE_BYTES, start));
    return Buffer.concat([decipher.update(bytes.subarray(start)), decipher.final()]).toString('utf8');
  },
};
