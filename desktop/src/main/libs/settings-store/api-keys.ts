/** The keys of model providers. They lie in the system's credential store and nowhere else. */
import { createHash } from 'node:crypto';
import { app, credentials } from '../../../platform';
import { reportHandled } from '../../../shared/report-handled';

/** Earlier builds kept the keys under this name alone, whatever folder an installation has. */
const APPLICATION_ID = 'app.kavu.desktop';

const serviceName = (): string =>
  `${APPLICATION_ID}.${createHash('sha256').update(app.userDataFolder).digest('hex').slice(0, 8)}`;
const accountName = (providerId: string): string => `llm:${providerId}:api-key`;

export const setApiKey = (providerId: string, key: string): Promise<void> =>
  credentials.set(serviceName(), accountName(providerId), key);

export const deleteApiKey = (providerId: string): Promise<void> =>
  credentials.delete(serviceName(), accountName(providerId));

/** A key of an earlier build moves to its new place when it is first read. */
export async function getApiKey(providerId: string): Promise<string | null> {
  const account = accountName(providerId);
  const key = await credentials.get(serviceName(), account);
  if (key) return key;
  const earlier = await credentials.get(APPLICATION_ID, account);
  if (!earlier) return null;
  await setApiKey(providerId, earlier);
  try {
    await credentials.delete(APPLICATION_ID, account);
  } catch (error) {
    reportHandled(error);
  }
  return earlier;
}

/** Which providers have a key. Where the store can't be used none has, and the rest of the list still counts. */
export async function apiKeyStatus(providerIds: string[]): Promise<Record<string, boolean>> {
  const found: [string, boolean][] = [];
  try {
    for (const id of providerIds) found.push([id, Boolean(await getApiKey(id))]);
  } catch (error) {
    reportHandled(error);
    console.warn('[settings] Failed to read the keys of the providers:', error);
  }
  return { ...Object.fromEntries(providerIds.map((id) => [id, false])), ...Object.fromEntries(found) };
}

/** Answers whether it is gone: a store that is locked keeps it. */
export async function forgetApiKey(providerId: string): Promise<boolean> {
  try {
    if (await getApiKey(providerId)) await deleteApiKey(providerId);
    return true;
  } catch (error) {
    reportHandled(error);
    return false;
  }
}
