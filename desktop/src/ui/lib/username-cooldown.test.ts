/*
 * Checks the thirty-day lock on name changes at its exact boundary, and which presses of Enter
 * count as submitting.
 */
import { expect, test } from 'vitest';
import { isSubmitEnterKey } from './keys';
import { isUsernameChangeLocked, usernameChangeCooldownText } from './username-cooldown';

test('a name may change again thirty days later, to the second', () => {
  const last = '2026-01-01T10:00:00Z';
  expect(isUsernameChangeLocked(last, new Date('2026-01-31T09:59:59Z'))).toBe(true);
  expect(isUsernameChangeLocked(last, new Date('2026-01-31T10:00:00Z'))).toBe(false);
  // Text that parses to no date counts as no earlier change, so nothing is locked.
  expect(isUsernameChangeLocked('never')).toBe(false);
  expect(usernameChangeCooldownText(null)).toBe('You can change this only once every 30 days after saving.');
});

test('Enter submits, but neither with Shift nor while an input method composes', () => {
  const enter = { key: 'Enter', shiftKey: false };
  expect(isSubmitEnterKey(enter)).toBe(true);
  expect(isSubmitEnterKey({ ...enter, shiftKey: true })).toBe(false);
  // Browsers report key code 229 for a press that an input method is handling.
  expect(isSubmitEnterKey({ ...enter, nativeEvent: { keyCode: 229 } })).toBe(false);
});
