import { expect, test } from 'vitest';
import {
  agentMessagingRule,
  type MessagingPermissionLevels,
  matchesMessagingRule,
  recipientMessagingDecision,
  setWorkspaceMessagingDecision,
} from './messaging-rules';

test('a rule covers an agent by address, or everybody, and nobody by half a name', () => {
  expect(agentMessagingRule('@ops/planner')).toBe('AgentMessaging(ops/planner:send)');
  const covers = (target: string) => matchesMessagingRule(` AgentMessaging(${target}) `, '@ops/planner');
  const all = ['*', 'send', 'send:*', '*:send', '*:*', 'ops/planner', 'send:ops/planner', 'ops/planner:*'];
  expect(all.filter((target) => !covers(target))).toEqual([]);
  expect(['ops/writer:send', 'ops/*:send', 'ops/*', '', 'ops/planner:read', 'Send'].filter(covers)).toEqual([]);
  expect(matchesMessagingRule('agentmessaging(*)', 'ops/planner')).toBe(false);
});

test.each<[string, Partial<Record<keyof MessagingPermissionLevels, object>>, string, boolean, boolean, string | null]>([
  ['no rule', {}, 'ask', true, true, null],
  ['a refusal to everybody', { user: { deny: ['AgentMessaging(*)'] } }, 'deny', false, false, 'AgentMessaging(*)'],
  ['a wider question', { agent: { ask: ['AgentMessaging(send)'] } }, 'ask', false, true, 'AgentMessaging(send)'],
  [
    "a wider permission and the project's question",
    { system: { allow: ['AgentMessaging(*)'] }, workspace: { ask: ['AgentMessaging(ops/planner:send)'] } },
    'ask',
    true,
    true,
    null,
  ],
])('%s leaves the project what it can still decide', (_name, rules, effective, allow, ask, blockingRule) => {
  const none = { allow: [], deny: [], ask: [] };
  const level = (name: keyof MessagingPermissionLevels) => ({ ...none, ...rules[name] });
  const levels = { system: level('system'), user: level('user'), agent: level('agent'), workspace: level('workspace') };
  const result = recipientMessagingDecision(levels, '@ops/planner');
  expect(result).toEqual({ effective, available: { allow, ask, deny: true }, blockingRule });
  const decided = setWorkspaceMessagingDecision(levels, 'ops/planner', 'deny');
  expect(recipientMessagingDecision(decided, 'ops/planner').effective).toBe('deny');
});
