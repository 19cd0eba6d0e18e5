/*
 * Checks that the start of an id picks the path, that keys are URL-encoded and that only the first
 * colon separates.
 */
import { expect, test } from 'vitest';
import { deviceRevokePath } from './user-device';

test.each([
  ['oauth:abc', 'oauth/abc'],
  ['machine:a b', 'machines/a%20b'],
  ['installation:x', 'installations/x'],
  ['legacy:sessions', 'legacy-sessions'],
  ['session:one:two', 'sessions/one%3Atwo'],
])('%s is revoked at %s', (id, path) => {
  expect(deviceRevokePath({ id })).toBe(`/api/user/devices/${path}`);
});
