/*
 * Checks what remains of a channel message once headers, markers and reminder tags are gone.
 */
import { expect, test } from 'vitest';
import { extractChannelDisplayText } from './format';

// The marker case loses its sender line and two leading blanks per line. The 200,000 blanks would
// stall a pattern that rescans from each one.
test.each([
  ['headers above one line', '[WhatsApp +44]\n[2 June]  \nHello there', 'Hello there'],
  [
    'a marker with a sender',
    '[Chat]\n[New Message]\n\nAnna:\n  First\n    indented\n  last',
    'First\n  indented\nlast',
  ],
  ['a marker with one line', 'old\n[new messages]\nHi', 'Hi'],
  ['a marker in the middle of a line', 'see [new message] here', 'see [new message] here'],
  ['reminder tags', '<system-reminder>\n Kept \n</system-reminder>', 'Kept'],
  ['a wide table at once', `a${' '.repeat(200_000)}b`, `a${' '.repeat(200_000)}b`],
  ['headers alone', '[one]\n[two]', ''],
])('shows %s', (_, message, shown) => {
  expect(extractChannelDisplayText(message)).toBe(shown);
});
