/*
 * Checks that a login attempt takes a single answer, and only one carrying the state it began
 * with. Cancelling, replacing or outliving the attempt closes it, and the link parser supplies the
 * tokens and state that such an answer consists of.
 */
import { expect, test, vi } from 'vitest';
import { LoginAttempt, parseLoginCallback } from './login-attempt';

const DAY = 86_400_000;
const tokens = { accessToken: 'access', refreshToken: 'refresh' };

function begin() {
  let number = 0;
  // States are numbered, so the first attempt has state-1 and a replacement state-2, which keeps
  // them distinguishable.
  const attempt = new LoginAttempt(() => `state-${++number}`, DAY);
  return { attempt, state: attempt.begin(), onAccept: vi.fn() };
}

test('one answer with the right state is accepted', async () => {
  const { attempt, state, onAccept } = begin();
  expect(await attempt.accept({ ...tokens, state: 'other' }, onAccept)).toBe(false);
  expect(await attempt.accept(tokens, onAccept)).toBe(false);
  // Both calls start before either is awaited, so the second must be refused even while the first
  // is still in progress.
  const both = [attempt.accept({ ...tokens, state }, onAccept), attempt.accept({ ...tokens, state }, onAccept)];
  expect(await Promise.all(both)).toEqual([true, false]);
  expect(onAccept.mock.calls).toEqual([['access', 'refresh']]);
});

// Each row ends the attempt in its own way. The last moves the clock by exactly DAY, so the limit
// itself already counts as too old.
test.each<[string, (attempt: LoginAttempt, state: string) => void]>([
  ['cancelled', (attempt) => attempt.cancel()],
  ['cancelled by its state', (attempt, state) => attempt.cancel(state)],
  ['replaced', (attempt) => void attempt.begin()],
  ['a day old', () => vi.setSystemTime(Date.now() + DAY)],
])('an attempt that was %s accepts nothing', async (_, end) => {
  // Only Date is faked, and before the attempt begins, so its start and its end are read from the
  // same clock.
  vi.useFakeTimers({ toFake: ['Date'] });
  const { attempt, state, onAccept } = begin();
  end(attempt, state);
  expect(await attempt.accept({ ...tokens, state }, onAccept)).toBe(false);
  expect(onAccept).not.toHaveBeenCalled();
  vi.useRealTimers();
});

test('ending an attempt by its state leaves a newer one', async () => {
  const { attempt, state, onAccept } = begin();
  const newer = attempt.begin();
  attempt.cancel(state);
  expect(await attempt.accept({ ...tokens, state: newer }, onAccept)).toBe(true);
});

test('a link carries the answer', () => {
  expect(parseLoginCallback('kavu://auth-callback?access_token=a%2Bb&refresh_token=r&state=s')).toEqual({
    accessToken: 'a+b',
    refreshToken: 'r',
    state: 's',
  });
  // Missing tokens become empty strings, but a missing state stays undefined, which the first test
  // shows being refused.
  expect(parseLoginCallback('kavu://auth-callback')).toEqual({ accessToken: '', refreshToken: '', state: undefined });
});
