/*
 * Checks that the parser leaves out a malformed optional piece but rejects the whole record when
 * version, kind or title is wrong.
 */
import { expect, test } from 'vitest';
import { toolActivityDisplay } from './tool-activity';

const activity = (fields: object) =>
  toolActivityDisplay({ tool_activity: { version: 1, kind: 'python', title: 'Run', ...fields } });

test('what the service says about a call is taken piece by piece, a wrong piece left out', () => {
  // The blank title becomes `Tool`; `odd`, 1 and `xml` fail their own checks and add no key.
  expect(
    activity({ title: ' ', summary: ' sum ', status: 'odd', is_error: 1, input: { format: 'xml', content: '' } }),
  ).toEqual({
    version: 1,
    kind: 'python',
    title: 'Tool',
    summary: 'sum',
  });
  expect(activity({ output: { format: 'command', stdout: 'a', stderr: 1, exit_code: 0, other: 1 } })?.output).toEqual({
    format: 'command',
    stdout: 'a',
    exit_code: 0,
  });
  for (const wrong of [{ version: 2 }, { kind: 'magic' }, { title: 7 }]) expect(activity(wrong)).toBeUndefined();
  expect(toolActivityDisplay([])).toBeUndefined();
});
