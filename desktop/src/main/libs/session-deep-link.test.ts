/*
 * Pins down which links are accepted and which give null, table by table. Chat and session links
 * are lenient about case, outer slashes, query and fragment, while marketplace and request links
 * are refused with any such addition.
 */
import { expect, test } from 'vitest';
import { isValidSessionThreadId, parseSessionDeepLink } from './session-deep-link';

const ID = '0b7c1c0e-9a7e-4c54-8f3d-2f6f8f0f7a11';

// In the second row the outer slashes go first, then `t%201%20` is decoded to "t 1 " and trimmed
// to "t 1".
test.each([
  ['kavu://chat/t1', { kind: 'thread', threadId: 't1' }],
  ['KAVU://CHAT//t%201%20/?from=mail#x', { kind: 'thread', threadId: 't 1' }],
  [`kavu://chat/${'x'.repeat(256)}`, { kind: 'thread', threadId: 'x'.repeat(256) }],
  ['kavu://sessions', { kind: 'sessions' }],
  ['kavu://Sessions/', { kind: 'sessions' }],
  [`kavu://marketplace/${ID}`, { kind: 'marketplace', publicationId: ID }],
  [`kavu://requests/${ID.toUpperCase()}`, { kind: 'request', requestId: ID.toUpperCase() }],
])('%s opens its target', (link, target) => {
  expect(parseSessionDeepLink(link)).toEqual(target);
});

// Encoded separators and control characters are refused like plain ones, and 257 characters are
// one too many.
test.each([
  'kavu://chat/',
  'kavu://chat/a/b',
  'kavu://chat/a%2Fb',
  'kavu://chat/a%5Cb',
  'kavu://chat/a%09b',
  'kavu://chat/%2E%2E',
  'kavu://chat/%E0%A4%A',
  `kavu://chat/${'x'.repeat(257)}`,
  'https://chat/t1',
  'kavu://sessions/t1',
  `kavu://MARKETPLACE/${ID}`,
  `kavu://marketplace/${ID}/`,
  `kavu://marketplace/${ID}?x=1`,
  `kavu://requests/${ID}#x`,
  `kavu://requests/${ID.slice(1)}`,
  'kavu://',
  'no link',
])('%s opens nothing', (link) => {
  expect(parseSessionDeepLink(link)).toBeNull();
});

test.each(['.', '..', '', null, 7])('%j is no thread id', (id) => {
  expect(isValidSessionThreadId(id)).toBe(false);
});
