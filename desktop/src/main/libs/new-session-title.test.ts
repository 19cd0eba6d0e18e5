/*
 * Checks session titles against a table of prompts: leading bracketed notes and one opening
 * "please" are dropped, and a prompt with nothing left gets the default.
 */
import { expect, test } from 'vitest';
import { generateSessionTitle } from './new-session-title';

// Sixty letters are cut to fifty plus dots, a sentence at a word's end, and an emoji across the
// limit is dropped whole.
test.each([
  [undefined, 'New Session'],
  ['[Telegram 12:04]', 'New Session'],
  ['Please fix the login page', 'Fix the login page'],
  ['The build is red. Can you find out why?', 'Find out why?'],
  ['please please wait', 'Please wait'],
  ['[one]\n[two] read the notes\n', 'Read the notes'],
  ['Received 2 messages from your previous AgentMessaging call to Anna. Answer her', 'Answer her'],
  ['<system-reminder> Tidy up </system-reminder>', 'Tidy up'],
  ['x'.repeat(60), `X${'x'.repeat(49)}...`],
  ['Compare the three proposals that came in yesterday evening', 'Compare the three proposals that came in...'],
  [`${'x'.repeat(49)}🙂 and more`, `X${'x'.repeat(48)}...`],
])('the title of %j is %j', async (prompt, title) => {
  expect(await generateSessionTitle(prompt)).toBe(title);
});
