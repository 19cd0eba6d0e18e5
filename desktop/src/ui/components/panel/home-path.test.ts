/*
 * Checks that a home folder is shortened to a tilde, both when it is known and when only its place
 * in the path shows it.
 */
import { expect, test } from 'vitest';
import { abbreviateHomeFolder, homeRelativePath } from './home-path';

// The folder must end at a separator: /home/adam/x stays whole although it starts with /home/ada.
test.each([
  ['/home/ada', '/home/ada', '~'],
  ['/home/ada/.kavu', '/home/ada', '~/.kavu'],
  ['/home/adam/x', '/home/ada', '/home/adam/x'],
  ['C:\\Users\\ada\\x', 'C:\\Users\\ada', '~\\x'],
  ['/srv', null, '/srv'],
  [null, '/home/ada', ''],
])('%s of a user at %s is %s', (path, home, text) => expect(homeRelativePath(path, home)).toBe(text));

test.each([
  ['/Users/u1/work/app', '~/work/app'],
  ['/home/u1', '~'],
  ['/opt/app', '/opt/app'],
  ['/homes/u1/x', '/homes/u1/x'],
])('%s on another computer is %s', (path, text) => expect(abbreviateHomeFolder(path)).toBe(text));
