/** Keeps the session encrypted in a settings file of its own for each service, or in memory where nothing encrypts. */
import { createHash } from 'node:crypto';
import { openSettingsFile, secureStorage } from '../../../platform';
import type { SettingsFile } from '../../../platform/types';
import { reportHandled } from '../../../shared/report-handled';
import { BACKEND_URL } from '../../config';
import { parseTokenPayload } from './token-payload';

export interface AuthState {
  accessToken?: string;
  refreshToken?: string;
  /** All that is left of a session whose refresh token was refused: tells whether the next sign-in is another user's. */
  lastUserId?: string;
}

const AUTH_STORE_KEY = 'encryptedAuthState';
/** Where the session lay when all services shared one store. */
const SHARED_STORE = 'auth';
const ISSUER_TIMEOUT_MS = 5_000;

let store: SettingsFile | undefined;
let warned = false;
let writes: Promise<void> = Promise.resolve();

function authStoreName(backendUrl: string): string {
  let address = backendUrl.trim().toLowerCase();
  try {
    address = new URL(backendUrl).origin.toLowerCase();
  } catch (error) {
    reportHandled(error);
  }
  return `auth-${createHash('sha256').update(address).digest('hex').slice(0, 12)}`;
}

function authStore(): SettingsFile {
  store ??= openSettingsFile(authStoreName(BACKEND_URL));
  return store;
}

async function canEncrypt(): Promise<boolean> {
  try {
    return await secureStorage.isAvailable();
  } catch (error) {
    reportHandled(error);
    return false;
  }
}

export async function storageMode(): Promise<string> {
  return (await canEncrypt()) ? 'encrypted local auth store' : 'session-only auth state';
}

export async function warnWhenMemoryOnly(): Promise<void> {
  if (warned || (await canEncrypt())) return;
  warned = true;
  console.warn('[auth] Secure storage is unavailable; the auth session will not persist across launches.');
}

export async function readAuthState(): Promise<AuthState> {
  // Asking whether it can encrypt may already make the system ask the user: only where there is something to read.
  if (!authStore().get(AUTH_STORE_KEY) && !openSettingsFile(SHARED_STORE).get(AUTH_STORE_KEY)) return {};
  await warnWhenMemoryOnly();
  if (!(await canEncrypt())) return {};
  const encrypted = await loadEncryptedAuthState();
  return encrypted ? decryptAuthState(encrypted) : {};
}

/** Writes in the order of the calls. Fails when the system refuses to encrypt or the file cannot be written. */
export function writeAuthState(state: AuthState): Promise<void> {
  return queueWrite(async () => {
    if (!(await canEncrypt())) return;
    if (!state.accessToken && !state.refreshToken && !state.lastUserId) {
      authStore().delete(AUTH_STORE_KEY);
      return;
    }
    authStore().set(AUTH_STORE_KEY, (await secureStorage.encrypt(JSON.stringify(state))).toString('base64'));
  });
}

/** Works without encryption too: what an earlier run stored must not outlive a sign-out. */
export function deleteAuthState(): Promise<void> {
  return queueWrite(async () => authStore().delete(AUTH_STORE_KEY));
}

function queueWrite(write: () => Promise<void>): Promise<void> {
  const result = writes.then(write);
  writes = result.catch((error) => reportHandled(error));
  return result;
}

/** Takes over the session of the shared store when it belongs to this service. */
async function loadEncryptedAuthState(): Promise<string | undefined> {
  const own = authStore().get<string>(AUTH_STORE_KEY);
  if (own) return own;
  const shared = openSettingsFile(SHARED_STORE);
  const encrypted = shared.get<string>(AUTH_STORE_KEY);
  if (!encrypted) return undefined;
  const { accessToken } = await decryptAuthState(encrypted);
  const issuer = accessToken && parseTokenPayload(accessToken)?.iss;
  if (!issuer || (await fetchIssuer()) !== issuer) return undefined;
  authStore().set(AUTH_STORE_KEY, encrypted);
  shared.delete(AUTH_STORE_KEY);
  return encrypted;
}

async function fetchIssuer(): Promise<unknown> {
  try {
    const response = await fetch(`${BACKEND_URL}/auth/issuer`, { signal: AbortSignal.timeout(ISSUER_TIMEOUT_MS) });
    return response.ok ? ((await response.json()) as { issuer?: unknown } | null)?.issuer : undefined;
  } catch (error) {
    reportHandled(error);
    return undefined;
  }
}

async function decryptAuthState(encrypted: string): Promise<AuthState> {
  try {
    const state: unknown = JSON.parse(await secureStorage.decrypt(Buffer.from(encrypted, 'base64')));
    return state && typeof state === 'object' && !Array.isArray(state) ? (state as AuthState) : {};
  } catch (error) {
    reportHandled(error);
    // Only the kind of the error: the message of a parse failure quotes the decrypted text.
    console.error(
      '[auth] Failed to decrypt persisted auth state:',
      error instanceof Error ? error.name : 'unknown error',
    );
    return {};
  }
}
