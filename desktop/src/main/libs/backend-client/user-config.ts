/*
 * Loads and changes the user's configuration on the service. Both calls use the same path and pass
 * their response to one reader, which throws on a refusal.
 */
import { bodyText } from './body-text';
import { backendFetch, readRecord } from './request';
import type { UserConfig } from './types';

export async function getUserConfig(): Promise<UserConfig> {
  return readConfig(await backendFetch('/api/user/config'), 'Failed to load user config');
}

/** Sends the changed members and gives the configuration after the change. */
export async function updateUserConfig(patch: Partial<UserConfig> = {}): Promise<UserConfig> {
  return readConfig(
    await backendFetch('/api/user/config', { method: 'PATCH', body: patch }),
    'Failed to update user config',
  );
}

async function readConfig(answer: Response, failure: string): Promise<UserConfig> {
  // The response's own text wins; an empty one gives way to, for example, "Failed to load user
  // config (503)".
  if (!answer.ok) throw new Error((await bodyText(answer)) || `${failure} (${answer.status})`);
  return readRecord(answer);
}
