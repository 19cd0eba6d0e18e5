/*
 * Checks two conversions by value: a permission result into the feedback to a question, and a
 * folder's path into a workspace id.
 */
import { expect, test, vi } from 'vitest';
import { convertPermissionToFeedback } from './questions';
import { buildWorkspaceId } from './threads';

vi.mock('../../platform', () => ({ app: {} }));

const answers = [{ header: 'Report', label: 'Quick' }];

// A cancel wins over answers given with it, and given answers pass unchanged even on a denial.
// Without either, one answer is made from the behaviour, and a denial without a message gets "User
// denied".
test.each([
  [{ behavior: 'allow', updatedInput: { cancel: true, answers } }, { cancel: true }],
  [{ behavior: 'deny', updatedInput: { answers } }, { answers }],
  [{ behavior: 'allow' }, { answers: [{ header: 'Action', label: 'Allow' }] }],
  [{ behavior: 'deny' }, { answers: [{ header: 'Action', label: 'Deny', message: 'User denied' }] }],
  [{ behavior: 'deny', message: 'No' }, { answers: [{ header: 'Action', label: 'Deny', message: 'No' }] }],
] as const)('the answer to a question: %j', (result, feedback) => {
  expect(convertPermissionToFeedback(result as never)).toEqual(feedback);
});

test('a folder has one workspace id however its path is written', () => {
  const id = buildWorkspaceId('user', 'machine', '/home/kim/notes');
  expect(id).toMatch(/^user\/machine\/[0-9a-f]{8}$/);
  // Backslashes count as separators and `letters\..` cancels out, which leaves `/home/kim/notes`.
  expect(buildWorkspaceId('user', 'machine', '\\home\\kim\\letters\\..\\notes')).toBe(id);
});
