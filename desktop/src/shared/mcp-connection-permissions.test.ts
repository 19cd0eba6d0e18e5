/*
 * Checks that a slash or question mark in an assistant's id is percent-encoded, so it can't split
 * the path.
 */
import { expect, test } from 'vitest';
import { mcpPermissionsPath } from './mcp-connection-permissions';

test('the id of a connected assistant stays one segment of the path', () => {
  expect(mcpPermissionsPath('oauth:a/b?c')).toBe('/api/user/devices/oauth/a%2Fb%3Fc/permissions');
});
