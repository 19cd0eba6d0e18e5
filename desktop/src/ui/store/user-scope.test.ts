/*
 * Checks in one run how the guards from userScope turn false: `newest` when a later request of its
 * kind starts or `overtake` is called, and all of them, along with the owner, once the user's data
 * is reset.
 */
import { expect, test, vi } from 'vitest';
import { resetUserData } from './user-reset';
import { userScope } from './user-scope';

test('an answer counts for the user who asked, and the newest of its kind alone', () => {
  const empty = vi.fn();
  const user = userScope(empty);
  const isSame = user.same();
  const [first, second, other] = [user.newest('list'), user.newest('list'), user.newest('count')];
  expect([isSame(), first(), second(), other()]).toEqual([true, false, true, true]);
  user.overtake('list');
  expect([second(), other()]).toEqual([false, true]);

  const before = user.owner();
  resetUserData();
  expect(empty).toHaveBeenCalledOnce();
  expect([isSame(), other(), user.owner() === before]).toEqual([false, false, false]);
});
