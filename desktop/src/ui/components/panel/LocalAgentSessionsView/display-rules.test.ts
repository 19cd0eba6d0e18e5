/*
 * Pins down the rules whose result depends on order: which mode icon wins when several words
 * match, and how permission options are sorted and then labelled.
 */
import { ListTodo, type LucideIcon, ShieldBan, ShieldOff, SlidersHorizontal } from 'lucide-react';
import { expect, test } from 'vitest';
import { localAgentModeIcon, permissionOptionLabels, sortPermissionOptions } from './display-rules';

// "plan bypass permissions" matches two patterns and "read-plan" likewise; the earlier table entry
// wins. "Agents" matches none, because the pattern for "agent" wants a whole word.
test.each<[id: string, name: string, LucideIcon]>([
  ['plan', 'Bypass permissions', ShieldOff],
  ['read-plan', '', ListTodo],
  ['x', "Don't ask", ShieldBan],
  ['x', 'Agents', SlidersHorizontal],
])('the mode %s "%s" has its picture', (id, name, icon) => expect(localAgentModeIcon(name, id)).toBe(icon));

test('answers to a local agent stand in their order, with plain labels', () => {
  const labelsOf = (...options: [kind: string, isAllow: boolean, label?: string][]) =>
    permissionOptionLabels(
      sortPermissionOptions(
        options.map(([kind, isAllow, label = 'Own'], id) => ({ id: `${id}`, kind, label, isAllow })),
      ),
    );
  // 'custom' ranks with the refusals and was given after 'reject_once', so the stable sort leaves
  // it last.
  expect(labelsOf(['reject_once', false], ['allow_always', true], ['custom', false], ['allow_once', true])).toEqual([
    'Yes',
    'Always allow',
    'No',
    'Own',
  ]);
  // The plain word stays, so that no label can turn it round.
  expect(
    labelsOf(
      ['allow_once', true, 'No'],
      ['allow_once', true, 'This folder'],
      ['reject_once', false, 'No'],
      ['reject_always', false, 'Never'],
    ),
  ).toEqual(['Yes: No', 'Yes: This folder', 'No', 'No: Never']);
});
