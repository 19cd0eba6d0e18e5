/** The provider settings of the signed-in user. Changes of them take turns, each upon the outcome of the former. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { app, openSettingsFile } from '../../../platform';
import { keyedQueue } from '../../../shared/async';
import { withoutOldScheme } from '../../../shared/provider-rules';
import type { LlmSettings } from '../../../shared/types';
import { getSafeUserId } from '../auth';
import { authorize, type HeaderRecord } from '../backend-client';
import { UserChangedError } from '../session-runtime';

const KEY = 'llmSettings';

/** Ids of providers that are remembered beside the settings. */
export type ProviderNote =
  /** The service has listed it: once it no longer does, it was removed on another device. */
  | 'providersAtService'
  /** It is gone, and its key couldn't be taken out of the credential store yet. */
  | 'keysToForget';

/** One user's settings for the length of an operation, also when somebody else signs in meanwhile. */
export interface UserSettings {
  authorization: HeaderRecord;
  get: () => LlmSettings;
  set: (settings: LlmSettings) => void;
  noted: (note: ProviderNote) => string[];
  note: (note: ProviderNote, ids: string[]) => void;
}

let open: { userId: string; file: ReturnType<typeof openSettingsFile> } | null = null;

export async function getStore(): Promise<Omit<UserSettings, 'authorization'> & { userId: string }> {
  const userId = await getSafeUserId();
  if (!userId) throw new Error('[settings] Missing user_id for settings store');
  if (open?.userId !== userId) {
    const folder = join(app.userDataFolder, userId);
    mkdirSync(folder, { recursive: true });
    open = { userId, file: openSettingsFile('settings', folder) };
  }
  const { file } = open;
  const set = (settings: LlmSettings) => file.set(KEY, settings);
  return {
    userId,
    set,
    noted: (note) => file.get<string[]>(note) ?? [],
    note: (note, ids) => file.set(note, [...new Set(ids)]),
    get: () => {
      const stored = file.get<LlmSettings>(KEY) ?? { providers: {}, activeProviderId: null, roleOverrides: {} };
      const settings = withoutOldScheme(stored);
      if (settings !== stored) set(settings);
      return settings;
    },
  };
}

const inTurn = keyedQueue<string>();

export async function changeSettings<Result>(work: (settings: UserSettings) => Promise<Result>): Promise<Result> {
  const { userId, ...store } = await getStore();
  const authorization = await authorize();
  // A token that had to be renewed takes time, and may be the next user's by then.
  if ((await getSafeUserId()) !== userId) throw new UserChangedError('The signed-in user has changed');
  return inTurn(userId, () => work({ ...store, authorization }));
}
