/*
 * Pins down how attachments are labelled, how unchecked message metadata is filtered, and how an
 * id is written into a download path.
 */
import { expect, test } from 'vitest';
import { a2aAttachmentUrl, getAttachmentKindLabel, getMessageAttachments } from './attachments';

// The first two rows show that either the type or the name makes an SVG. The last two have no
// type, so the ending decides, whatever its case.
test.each([
  ['image/svg+xml', 'a.png', 'SVG'],
  ['text/plain', 'a.svg', 'SVG'],
  ['image/heic', 'photo', 'Image'],
  ['IMAGE/PNG', 'a.png', 'File'],
  ['application/pdf', 'paper', 'File'],
  ['application/json', 'a.json', 'File'],
  ['', 'talk.KEY', 'Slides'],
  ['', 'a.tar.gz', 'Archive'],
])('%s named %s is a %s', (mime_type, filename, label) => {
  expect(getAttachmentKindLabel({ id: '', mime_type, filename, size_bytes: 1 })).toBe(label);
});

test('what a message says of its files is checked, and an id names one path segment', () => {
  const file = { id: 'f', filename: 'a', mime_type: '', size_bytes: 1 };
  const message = { id: 'm', from: '', content: '', created_at: '' };
  // One sound entry, one whose size is text, and a null: the bad ones drop out without taking the
  // good one along.
  const attachments = [file, { ...file, size_bytes: '1' }, null];
  expect(getMessageAttachments({ ...message, metadata: { attachments } })).toEqual([file]);
  expect(getMessageAttachments({ ...message, metadata: { attachments: 'f' } })).toEqual([]);
  expect(a2aAttachmentUrl('a b/../c', { inline: true })).toBe('/api/a2a/attachments/a%20b%2F..%2Fc?disposition=inline');
});
