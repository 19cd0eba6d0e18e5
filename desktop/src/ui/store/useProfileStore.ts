/**
 * The signed-in user's own profile. Loads are numbered, and only the newest may write; whatever was begun before
 * the profile was reset (sign-out, another user) changes nothing afterwards.
 */
import { create } from 'zustand';
import { singleFlight, withTimeout } from '../../shared/async';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import { apiJson, jsonRequest, uploadThroughDesktop } from '../services/api-client';
import { desktopBridge } from '../services/desktop-bridge';
import { type OnboardingInput, validateOnboardingProfile } from './onboarding';
import { DEFAULT_PROFILE_PREFERENCES, normalizeProfile, type UserProfile } from './profile-record';
import { useAuthStore } from './useAuthStore';
import { userScope } from './user-scope';

export * from './onboarding';
export * from './profile-record';

export interface ProfileState {
  profile: UserProfile | null;
  loading: boolean;
  saving: boolean;
  /**
   * Kept apart from `saving`, so that a picture on its way does not mark the other fields as being
   * saved.
   */
  avatarSaving: boolean;
  error: string | null;
  /** Why the profile could not be read the last time; `error` may also be that of a change. */
  loadError: string | null;

  loadProfile: (userId?: string) => Promise<void>;
  resetProfile: () => void;
  /** True when saved, as with the next one. */
  updateProfile: (patch: Partial<Pick<UserProfile, 'display_name' | 'username'>>) => Promise<boolean>;
  completeOnboarding: (input: OnboardingInput) => Promise<boolean>;
  /** Null takes a channel away. */
  updateIdentityLinks: (changes: Record<string, string | null>) => Promise<void>;
  /** The one action whose failure also reaches the caller. */
  updatePreference: (key: string, value: unknown) => Promise<void>;
  uploadAvatar: (file: File) => Promise<void>;
  shuffleAvatar: () => Promise<void>;
}

const PATH = '/api/user/profile';
/** The first screen waits for the profile; without an answer it opens all the same. */
const ANSWER_MS = 10_000;
/**
 * Holds data fields only; `setState` merges them, so a reset leaves the actions in place.
 */
const EMPTY = { profile: null, loading: false, saving: false, avatarSaving: false, error: null, loadError: null };

/**
 * Replaced by a new one whenever running loads become outdated, so that the next load sends its
 * own request instead of joining an old one.
 */
let loadOnce = singleFlight<string, UserProfile>();

const user = userScope(() => {
  loadOnce = singleFlight();
  useProfileStore.setState(EMPTY);
});

const sendChange = (change: object) => apiJson(PATH, jsonRequest('PATCH', change));
const patchProfile = async (change: object): Promise<UserProfile> => normalizeProfile(await sendChange(change));

/**
 * Simultaneous calls with the same ID share one request and one time limit. A call without an ID
 * has a key of its own, so it does not join one that names the user.
 */
export const loadProfileOnce = (userId?: string): Promise<UserProfile> =>
  loadOnce(userId ?? '__current_user__', async () =>
    normalizeProfile(await withTimeout(apiJson(PATH), ANSWER_MS, 'The service does not answer.')),
  );

/** What a refused change of the profile that is shown has said. */
export const profileChangeError = ({ profile, error, loadError }: ProfileState): string | null =>
  profile && error !== loadError ? error : null;

export const useProfileStore = create<ProfileState>()((set, get) => {
  /** A load that is still out may have been answered before the change; its reply would bring the old values back. */
  const replaceProfile = (profile: UserProfile) => {
    // The overtaken load will return without touching the state, so `loading` has to be cleared
    // here as well.
    user.overtake();
    loadOnce = singleFlight();
    set({ profile, loading: false });
  };
  const changeProfile = (change: (profile: UserProfile) => Partial<UserProfile>) => {
    // Without a profile there is nothing to change, and a load that is out stays valid.
    const { profile } = get();
    if (profile) replaceProfile({ ...profile, ...change(profile) });
  };

  /** A write that shows its result only once the service has confirmed it. */
  async function write(
    flag: 'saving' | 'avatarSaving',
    fallback: string,
    run: () => Promise<() => void>,
  ): Promise<unknown> {
    // Taken before the request goes out, so that a reset during the wait is noticed. That is also
    // why `run` hands back a function instead of changing the state itself: it is called only
    // after this check.
    const isSame = user.same();
    set({ [flag]: true, error: null });
    try {
      const apply = await run();
      if (isSame()) {
        set({ [flag]: false });
        apply();
      }
      return null;
    } catch (error) {
      reportHandled(error);
      if (isSame()) set({ [flag]: false, error: errorText(error, fallback) });
      // Failures are returned, not thrown, and null means success. The fallback keeps a thrown
      // null or undefined from passing for success.
      return error ?? new Error(fallback);
    }
  }

  /** What a refused change has said stays while the profile is read again behind the user's back. */
  const withLoadError = (error: string | null): Partial<ProfileState> => {
    const held = get();
    // The message may be replaced if there is none or if it came from a load. With `error`
    // 'Taken.' and `loadError` null the two differ, so 'Taken.' stays and only `loadError`
    // changes.
    const isOwn = held.error === null || held.error === held.loadError;
    return { loadError: error, ...(isOwn ? { error } : {}) };
  };

  return {
    ...EMPTY,

    loadProfile: async (userId) => {
      const held = get().profile;
      // Another account's profile is dropped before this load takes its number, so the reset can't
      // invalidate the load itself. Without a `userId` the held profile stays until the reply.
      if (userId !== undefined && held && held.user_id !== userId) user.reset();
      const isCurrent = user.newest();
      set({ loading: true, ...withLoadError(null) });
      try {
        const profile = await loadProfileOnce(userId);
        if (!isCurrent()) return;
        // Without a given ID the signed-in user's is expected; where neither is known, the reply
        // is taken as it is.
        const expected = userId ?? useAuthStore.getState().user?.id;
        if (expected && profile.user_id !== expected) {
          set({ profile: null, loading: false, error: 'Profile did not match the signed-in account.' });
        } else {
          set({ profile, loading: false });
        }
      } catch (error) {
        reportHandled(error);
        if (isCurrent()) set({ loading: false, ...withLoadError(errorText(error, 'Failed to load profile')) });
      }
    },

    resetProfile: user.reset,

    updateProfile: async (patch) => {
      const failure = await write('saving', 'Failed to update profile', async () => {
        const profile = await patchProfile(patch);
        return () => replaceProfile(profile);
      });
      return failure === null;
    },

    completeOnboarding: async (input) => {
      const failure = await write('saving', 'Failed to save profile', async () => {
        // Validation runs inside `write`, so bad input sends no request and ends as `error` and a
        // false result, like a refusal by the service.
        const profile = await patchProfile(validateOnboardingProfile(input));
        return () => replaceProfile(profile);
      });
      return failure === null;
    },

    updateIdentityLinks: async (changes) => {
      // The links are shown at once and put back on failure, unless the profile was reset
      // meanwhile.
      const isSame = user.same();
      const before = get().profile?.identity_links;
      // Null entries are left out of what is shown but are still sent, as they tell the service
      // what to remove. Links { slack: 'a1', mail: 'b2' } with the change { slack: null } show as
      // { mail: 'b2' }.
      const withChanges = (links: Record<string, string | null>) =>
        Object.fromEntries(
          Object.entries({ ...links, ...changes }).filter((entry): entry is [string, string] => entry[1] !== null),
        );
      changeProfile((profile) => ({ identity_links: withChanges(profile.identity_links) }));
      const failure = await write('saving', 'Failed to update identity links', async () => {
        const profile = await patchProfile({ identity_links: changes });
        return () => replaceProfile(profile);
      });
      if (failure && before && isSame()) changeProfile(() => ({ identity_links: before }));
    },

    updatePreference: async (key, value) => {
      const isSame = user.same();
      // Remembers this key alone, not all preferences, so that taking it back leaves other changes
      // made meanwhile untouched.
      const before = (get().profile?.preferences ?? DEFAULT_PROFILE_PREFERENCES)[key];
      changeProfile(({ preferences }) => ({ preferences: { ...preferences, [key]: value } }));
      const failure = await write('saving', 'Failed to update preference', async () => {
        await sendChange({ preferences: { [key]: value } });
        // Nothing to apply: the value is already shown, and the whole profile from the reply could
        // undo another preference that is still being saved.
        return () => {};
      });
      if (!failure) return;
      if (isSame()) {
        changeProfile(({ preferences }) =>
          preferences[key] === value ? { preferences: { ...preferences, [key]: before } } : {},
        );
      }
      // Thrown even after a reset, so the caller's promise does not resolve as if the value had
      // been saved.
      throw failure;
    },

    uploadAvatar: async (file) => {
      await write('avatarSaving', 'Failed to upload avatar', async () => {
        const { avatar_url } = await sendAvatar(file);
        return () => {
          // Looks at the profile when the upload is done, not when it began. With none to put the
          // picture into, the whole profile is loaded.
          if (get().profile) changeProfile(() => ({ avatar_url }));
          else void get().loadProfile();
        };
      });
    },

    shuffleAvatar: async () => {
      await write('avatarSaving', 'Failed to shuffle avatar', async () => {
        const reply = await apiJson<{ profile?: UserProfile; avatar_url?: unknown } | undefined>(
          `${PATH}/avatar/shuffle`,
          { method: 'POST' },
        );
        const avatar_url = reply?.avatar_url;
        return () => {
          // A full profile in the reply wins over a bare picture address. With neither, or with an
          // address but no profile to hold it, the profile is loaded again.
          if (typeof reply?.profile === 'object' && reply.profile) replaceProfile(normalizeProfile(reply.profile));
          else if (get().profile && typeof avatar_url === 'string') changeProfile(() => ({ avatar_url }));
          else void get().loadProfile();
        };
      });
    },
  };
});

async function sendAvatar(file: File): Promise<{ avatar_url: string }> {
  const path = `${PATH}/avatar`;
  // The desktop app takes the upload where its bridge supports it; otherwise the file goes as form
  // data under the name `file`.
  if (desktopBridge()?.api.uploadFile) return uploadThroughDesktop(path, file);
  const body = new FormData();
  body.append('file', file);
  return apiJson(path, { method: 'POST', body });
}
