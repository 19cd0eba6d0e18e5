/*
 * Runs the real profile store against a fake desktop bridge whose `fetch` answers only when a test
 * says so. Every request lands in `requests` with an `answer` function, so a test decides in which
 * order overlapping calls finish and with what status. The store is shared by the whole module, so
 * each test ends by resetting it and putting the bridge back. Most tests load the same profile
 * first, begin one or more actions, answer them and then read the state.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ApiFetchRequest, ApiFetchResponse } from '../../shared/types';
import { overrideBridge } from '../services/desktop-bridge';
import { emailPreferenceValue, needsOnboarding, useProfileStore, validateOnboardingProfile } from './useProfileStore';

interface Request extends ApiFetchRequest {
  answer: (body: object, status?: number) => Promise<void>;
}

const store = () => useProfileStore.getState();
const ada = { user_id: 'ada', username: 'ada', preferences: { language: 'pl' } };
let requests: Request[];
let restore: () => void;

beforeEach(() => {
  requests = [];
  const fetch = (request: ApiFetchRequest) =>
    new Promise<ApiFetchResponse>((resolve) => {
      // Resolves the request, then waits one turn of the event loop so that the store's promise
      // chain has run before the test looks at the state.
      const answer = async (body: object, status = 200) => {
        const headers = { 'content-type': 'application/json' };
        resolve({ status, statusText: '', headers, body: JSON.stringify(body) });
        await new Promise((settled) => setImmediate(settled));
      };
      requests.push({ ...request, answer });
    });
  restore = overrideBridge({ api: { fetch } });
});
afterEach(() => {
  store().resetProfile();
  restore();
});

async function loadAda(): Promise<void> {
  // Not awaited, because the load can't finish before the next line answers its request.
  void store().loadProfile('ada');
  await requests.shift()!.answer(ada);
}

test('simultaneous loads share one request, and a profile of another account is refused', async () => {
  void store().loadProfile('ada');
  void store().loadProfile('ada');
  expect(requests).toHaveLength(1);
  await requests.shift()!.answer(ada);
  // The font size is not in the reply; it is a default filled in when the profile is normalized.
  expect(store()).toMatchObject({ loading: false, profile: { user_id: 'ada', preferences: { font_size: 'medium' } } });
  void store().loadProfile('ben');
  // The old account's profile goes as soon as the load begins, before any answer. The answer is
  // then again that of `ada`, which does not belong to `ben`.
  expect(store().profile).toBeNull();
  await requests.shift()!.answer(ada);
  expect(store()).toMatchObject({ profile: null, error: 'Profile did not match the signed-in account.' });
});

test.each<[string, () => unknown]>([
  ['a load', () => store().loadProfile('ada')],
  ['a change', () => store().updateProfile({ username: 'ada_l' })],
  ['new links', () => store().updateIdentityLinks({ slack: 'a1' })],
  [
    'a preference',
    () =>
      store()
        .updatePreference('language', 'en')
        .catch(() => {}),
  ],
  ['a shuffled avatar', () => store().shuffleAvatar()],
])('what %s answers after a reset changes nothing', async (_name, begin) => {
  // A success and a failure take different branches in the store, and both must stay silent after
  // the reset. The empty queue also shows that no follow-up load was sent, which a shuffle
  // answered without a picture would otherwise cause.
  for (const status of [200, 500]) {
    await loadAda();
    void begin();
    store().resetProfile();
    await requests.shift()!.answer(ada, status);
    expect(store()).toMatchObject({ profile: null, loading: false, saving: false, avatarSaving: false, error: null });
    expect(requests).toHaveLength(0);
  }
});

test('a failed preference takes back its own key alone, and tells the caller', async () => {
  await loadAda();
  const failing = store().updatePreference('language', 'en');
  const succeeding = store().updatePreference('email_offers', false);
  expect(store().profile?.preferences).toMatchObject({ language: 'en', email_offers: false });
  expect(JSON.parse(requests[0]!.body!)).toEqual({ preferences: { language: 'en' } });
  // The second change is answered first, so the first one fails when the other is already settled.
  await requests[1]!.answer(ada);
  await succeeding;
  // The expectation is attached before the answer, so that the rejection has a handler when it
  // comes.
  const refused = expect(failing).rejects.toThrow('Not now.');
  await requests[0]!.answer({ detail: 'Not now.' }, 503);
  await refused;
  expect(store().profile?.preferences).toMatchObject({ language: 'pl', email_offers: false });
});

test('what a refused change has said stays while the profile is read again, and an answer is not waited for without end', async () => {
  await loadAda();
  void store().updateProfile({ username: 'ben' });
  await requests.shift()!.answer({ detail: 'Taken.' }, 409);
  // Neither a successful nor a failed load may replace the message of the refused change.
  for (const status of [200, 503]) {
    void store().loadProfile('ada');
    await requests.shift()!.answer(ada, status);
    expect(store()).toMatchObject({ loading: false, error: 'Taken.' });
  }
  store().resetProfile();
  // Fake timers start only after the last `answer`, which itself waits on a real `setImmediate`.
  vi.useFakeTimers();
  void store().loadProfile('ada');
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(store()).toMatchObject({ loading: false, error: 'The service does not answer.' });
});

test('a load that began before a write does not bring the old profile back', async () => {
  await loadAda();
  void store().loadProfile('ada');
  const saved = store().completeOnboarding({ display_name: ' Ada ', username: 'Ada_L' });
  const [load, write] = requests;
  expect(JSON.parse(write!.body!)).toEqual({
    display_name: 'Ada',
    username: 'ada_l',
    preferences: { onboarded: true },
  });
  // The write is answered before the older load, whose reply still lacks `onboarded`.
  await write!.answer({ ...ada, preferences: { onboarded: true } });
  await load!.answer(ada);
  expect(await saved).toBe(true);
  expect(needsOnboarding(store().profile, 'ada')).toBe(false);
  expect(store().loading).toBe(false);
});

test('a load that began before a preference was chosen does not bring the old one back', async () => {
  await loadAda();
  void store().loadProfile('ada');
  const chosen = store().updatePreference('language', 'en');
  const [load, write] = requests;
  // Here the load answers first, while the write is still out. Its Polish must already be ignored,
  // since the choice was shown at once. The write's reply says `pl` too, but its body is not used.
  await load!.answer(ada);
  await write!.answer(ada);
  await chosen;
  expect(store()).toMatchObject({ loading: false, profile: { preferences: { language: 'en' } } });
});

test('a shuffle that answers without a picture loads the profile', async () => {
  await loadAda();
  void store().shuffleAvatar();
  await requests.shift()!.answer({});
  expect(requests).toMatchObject([{ path: '/api/user/profile', method: 'GET' }]);
});

test('what a profile must hold before it is sent', () => {
  const refused = 'Usernames are 3-64 characters: lowercase letters, numbers, hyphens, underscores.';
  // In turn: too short at 2 characters, too long at 65, a hyphen in front, an underscore at the
  // end, and a dot.
  for (const username of ['ab', 'a'.repeat(65), '-ada', 'ada_', 'a.da']) {
    expect(() => validateOnboardingProfile({ display_name: 'Ada', username })).toThrow(refused);
  }
  // Both fields are wrong here, and the display name is reported first.
  expect(() => validateOnboardingProfile({ display_name: ' ', username: '-' })).toThrow('Enter a display name.');
  // A stored value that is not a boolean counts as on, so 'no' gives true, while a real false
  // stays false.
  expect(emailPreferenceValue({ email_offers: 'no', email_payments: false }, 'email_offers')).toBe(true);
  expect(emailPreferenceValue({ email_offers: 'no', email_payments: false }, 'email_payments')).toBe(false);
});
