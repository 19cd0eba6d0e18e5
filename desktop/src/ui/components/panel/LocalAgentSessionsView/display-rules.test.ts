import { ListTodo, type LucideIcon, ShieldBan, ShieldOff, SlidersHorizontal } from 'lucide-react';
import { expect, test } from 'vitest';
import { localAgentModeIcon, permissionOptionLabel, sortPermissionOptions } from './display-rules';

test.each<[id: string, name: string, LucideIcon]>([
  ['plan', 'Bypass permissions', ShieldOff],
  ['read-plan', '', ListTodo],
  ['x', "Don't ask", ShieldBan],
  ['x', 'Agents', SlidersHorizontal],
])('the mode %s "%s" has its picture', (id, name, icon) => expect(localAgentModeIcon(name, id)).toBe(icon));

test('answers to a local agent stand in their order, with plain labels', () => {
  const options = [
    ['reject_once', false],
    ['allow_always', true],
    ['custom', false],
    ['allow_once', true],
  ] as const;
  const sorted = sortPermissionOptions(
    options.map(([kind, isAllow]) => ({ id: 'x', kind, label: 'Own label', isAllow })),
  );
  expect(sorted.map(permissionOptionLabel)).toEqual(['Yes', 'Always allow', 'No', 'Own label']);
});
