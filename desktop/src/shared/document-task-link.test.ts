/*
 * Pins which contract links parse and which task references count as consistent. The accepted link
 * is built from one UUID that serves as deal and task id alike, and most refused links are that
 * link with one part changed.
 */
import { expect, test } from 'vitest';
import { normalizeCommerceTaskReference, parseDocumentTaskLink } from './document-task-link';

const ID = '0b7c1c0e-9a7e-4c54-8f3d-2f6f8f0f7a11';
const ref = `task://${ID}/version/3`;
const url = `kavu://contracts/${ID}?taskRef=${encodeURIComponent(ref)}`;

test('a contract link names a deal and a version of its task', () => {
  expect(parseDocumentTaskLink(url)).toEqual({ dealId: ID, taskRef: ref });
  expect(parseDocumentTaskLink(`${url}&from=mail`)).toEqual({ dealId: ID, taskRef: ref });
  // Scheme, reference and version word may be in capitals; the first refused case shows that the
  // host may not.
  expect(parseDocumentTaskLink(`KAVU://contracts/${ID}?taskRef=TASK://${ID}/VERSION/12`)?.taskRef).toContain('/12');
});

test.each([
  url.replace('contracts', 'CONTRACTS'),
  url.replace('kavu', 'https'),
  url.replace('contracts', 'contracts:80'),
  url.replace('contracts', 'me@contracts'),
  `${url}#top`,
  url.replace('version%2F3', 'version%2F0'),
  url.replace('version%2F3', 'version%2F03'),
  url.replace(`/${ID}`, `/${ID}1`),
  url.replace(`/${ID}`, '/%E0%A4%A'),
  `kavu://contracts/${ID}`,
  'no link',
  undefined,
])('%s is none', (link) => {
  expect(parseDocumentTaskLink(link)).toBeNull();
});

test('a reference counts when its parts belong together', () => {
  const reference = { title: 'Logo', ref, url };
  expect(normalizeCommerceTaskReference({ ...reference, more: 1 })).toEqual(reference);
  // The first 3 in the reference stands inside the UUID, so this case is a well-formed reference
  // to another task than the link names.
  for (const wrong of [{ title: ' ' }, { ref: ref.replace('3', '4') }, { url: 'https://x' }, { url: 7 }]) {
    expect(normalizeCommerceTaskReference({ ...reference, ...wrong })).toBeNull();
  }
  expect(normalizeCommerceTaskReference(null)).toBeNull();
});
