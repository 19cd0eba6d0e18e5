/*
 * Turns a password into a salted scrypt key for storage, and checks a later attempt by deriving
 * again with the salt read back from the stored text.
 */
import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';

/**
 * These numbers are not stored with the hash, so changing them stops earlier hashes from matching.
 */
const COST: ScryptOptions = { N: 16384, r: 8, p: 1 };

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')}:${(await derive(password, salt)).toString('base64')}`;
}

export async function passwordMatches(password: string, stored: string | undefined): Promise<boolean> {
  // An unknown account costs as much time as a wrong password, so that the answer's speed tells nothing.
  const [salt = '', hash = ''] = (stored ?? `${Buffer.alloc(16).toString('base64')}:`).split(':');
  const actual = await derive(password, Buffer.from(salt, 'base64'));
  const expected = Buffer.from(hash, 'base64');
  // timingSafeEqual throws on buffers of different lengths, so the lengths are compared first.
  return expected.length === actual.length && timingSafeEqual(expected, actual);
}

function derive(password: string, salt: Buffer): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    // NFKC gives composed and decomposed forms of a letter the same key.
    scrypt(password.normalize('NFKC'), salt, 32, COST, (error, key) => (error ? reject(error) : resolve(key)));
  });
}
