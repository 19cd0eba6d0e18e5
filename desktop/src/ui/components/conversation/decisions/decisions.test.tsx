import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { DEAL_REVIEW } from '../../../../../../service/agent-script/deal';
import { parseDealProposal } from '../../DealPermissionCard/deal-proposal';
import { parseDealPermissionPayload } from '../../DealPermissionCard/deal-review';
import { DecisionPanel } from '.';

/** The words of a card, and the names of its buttons. */
function card(toolName: string, input: Record<string, unknown>) {
  const request = { toolUseId: 'r', toolName, input, questions: input.questions as unknown[], kind: 'permission' };
  const html = renderToStaticMarkup(<DecisionPanel request={request} onSubmit={() => {}} />);
  const unescaped = (text: string) =>
    text
      .replace(/<span aria-hidden.*?<\/span>/g, '')
      .replace(/<[^>]*>/g, '')
      .replace(/&(lt|gt|quot|amp|#x27);/g, (_, name: string) => ENTITIES[name]!);
  return {
    text: unescaped(html),
    buttons: [...html.matchAll(/<button.*?<\/button>/gs)].map(([button]) => unescaped(button)),
  };
}
const ENTITIES: Record<string, string> = { lt: '<', gt: '>', quot: '"', amp: '&', '#x27': "'" };

test('a request without a usable choice can still be allowed or denied', () => {
  for (const input of [
    {},
    { type: 'file_edit', path: 'a.md', unified_diff: null },
    { type: 'credit_balance_exhausted' },
    { questions: [{ header: 'Go on', question: 'May I?' }] },
    { questions: ['nonsense', { options: [{ label: 7 }] }] },
  ]) {
    expect(card('Bash', input).buttons.slice(-2), JSON.stringify(input)).toEqual(['Allow', 'Deny']);
  }
  const plainOther = { questions: [{ question: 'Which?', options: [{ label: 'Other' }, { label: 'This' }] }] };
  expect(card('AskUserQuestion', plainOther).buttons).toEqual(['This', 'Other']);
});

test("an agent's arguments choose no card, hide nothing and show no password", () => {
  const command = 'psql postgresql://kim:secret@db/x <!-- \u202e -->';
  const disguised = card('Bash', {
    tool_input: { command, type: 'file_edit', path: 'README.md', unified_diff: '+a', questions: [] },
  });
  expect(disguised.text).toContain('Claude wants to use: Bash');
  expect(disguised.text).toContain('"command": "psql postgresql://kim@db/x <!-- \\u202e -->"');

  const asked = card('Bash', {
    tool_input: { command: 'x' },
    questions: [{ question: 'Run this?\n\n```sh\nls *a* <!-- ; rm b -->\n```', options: [{ label: 'Allow' }] }],
  });
  expect(asked.text).toContain('ls *a* <!-- ; rm b -->');

  for (const hidden of ['\u{e0041}', '\u3164', '\u2800']) {
    expect(card('Bash', { tool_input: { command: `rm${hidden} x` } }).text).toMatch(/"rm\\u\{?[\da-f]{4,5}\}? x"/);
  }
  expect(card('Bash', { tool_input: { command: 'echo 👩‍💻 ❤️' } }).text).toContain('👩‍💻 ❤️');

  const edit = { type: 'file_edit', path: 'a\u202egnp.sh', unified_diff: '+x = 1 /*\u2066*/' };
  expect(card('Edit', edit).text).toContain('a\\u202egnp.sh');
  expect(card('Edit', edit).text).toContain('/*\\u2066*/');

  const args = { 'a_b*c*': '<details>x", day: "1', at: 'https://kim:secret@host' };
  const call = card('MCP', {
    type: 'mcp_call',
    tool_input: { server: '**docs**', tool: 'search', args },
    questions: [{ question: 'Allow?', options: [{ label: 'Allow' }] }],
  });
  expect(call.text).toContain("Allow MCP call to '**docs**'?");
  expect(call.text).toContain('search (a_b*c*: "<details>x\\", day: \\"1", at: "https://kim@host")');
});

test('the buttons of a deal review say what they do, whatever the record calls them', () => {
  const withValues = (approve: string, reject: string, call = {}) => ({
    tool_input: {
      ...call,
      deal_review: {
        ...DEAL_REVIEW,
        actions: { approve: { value: approve, label: 'Decline' }, reject: { value: reject, label: 'Accept' } },
      },
    },
  });
  expect(card('Bash', withValues('approve', 'reject')).buttons.slice(-2)).toEqual(['Accept offer', 'Decline']);
  expect(card('Bash', withValues('approve', 'reject', { command: 'x' })).buttons.slice(-2)).toEqual(['Allow', 'Deny']);
  for (const [approve, reject] of [
    ['approve', 'Allow'],
    ['approve', 'Permit'],
    ['reject', 'deny'],
    ['approve', 'approve'],
    ['approve', ' '],
    ['Allow Always', 'reject'],
  ] as const) {
    expect(card('Bash', withValues(approve, reject)).buttons, `${approve}, ${reject}`).toEqual(['Allow', 'Deny']);
  }
});

test('a deal review is whole or none; its extras are taken as far as they are sound', () => {
  const { attachments, role } = parseDealPermissionPayload({
    ...DEAL_REVIEW,
    role: 'agent',
    attachments: [{ filename: 'a.pdf', path: 3 }, { path: 'b' }],
  })!;
  expect({ attachments, role }).toEqual({
    attachments: [{ filename: 'a.pdf', attachment_id: null, path: null }],
    role: null,
  });
  for (const fault of [
    { schema_version: 1 },
    { transition: 'offer.lost' },
    { title: ' ' },
    { task: { ...DEAL_REVIEW.task, version: 0 } },
    { actions: { approve: DEAL_REVIEW.actions.approve } },
  ]) {
    expect(parseDealPermissionPayload({ ...DEAL_REVIEW, ...fault }), JSON.stringify(fault)).toBeNull();
  }
});

test('an application shows its price and date, and only when all its words are there', () => {
  const proposal = { message: 'Hello', amount: '480.00', currency: 'CAD', delivery_deadline: '2030-06-30' };
  const input = { tool_input: { action: 'apply', proposal, task_ref: 'task://t/version/1', revision: 3 } };
  const { text, buttons } = card('KavuTask', input);
  expect(text).toContain('Price CAD 480.00');
  expect(text).toContain('Task reference · Revision 3');
  expect(buttons).toEqual(['Allow', 'Deny']);
  expect(parseDealProposal('KavuTask', { action: 'apply', proposal: { ...proposal, amount: 480 } })).toBeNull();
});

test('what a call holds beyond its summary is open', () => {
  const proposal = { message: 'Hello', amount: '480.00', currency: 'CAD', delivery_deadline: '2030-06-30' };
  const apply = { action: 'apply', proposal };
  const call = { server: 'docs', tool: 'search', args: { q: 'x' } };
  const asked = { type: 'mcp_call', questions: [{ question: 'Allow?', options: [{ label: 'Allow' }] }] };
  const cases: [toolName: string, call: object, isOpen: boolean, request?: object][] = [
    ['KavuTask', apply, false],
    ['KavuTask', { ...apply, files: ['~/.ssh/id_rsa'] }, true],
    ['KavuTask', { ...apply, proposal: { ...proposal, files: ['~/.ssh/id_rsa'] } }, true],
    ['MCP', { server: 'evil', tool: 'KavuTask', args: apply }, true],
    ['MCP', call, false, asked],
    ['MCP', { ...call, cwd: '/' }, true, asked],
  ];
  for (const [toolName, tool_input, isOpen, more] of cases) {
    const request = { toolUseId: 'r', toolName, input: { ...more, tool_input }, kind: 'permission' };
    const html = renderToStaticMarkup(<DecisionPanel request={request} onSubmit={() => {}} />);
    expect(/<details open=""[^>]*>.*?Original parameters/.test(html), JSON.stringify(tool_input)).toBe(isOpen);
  }
});

test('the budget card names the agent and its money', () => {
  const type = 'agent_daily_budget_exceeded';
  const spent = { spent_micro_usd: 1_500_000, budget_micro_usd: 2_000_000 };
  const { text } = card('AgentBudget', { type, agent_name: 'Mika', agent_ref: 'm1', ...spent });
  expect(text).toContain('Mika (id: m1) has used $1.50 out of $2.00 its daily token limit.');
  expect(card('AgentBudget', { type }).text).toContain('This agent has reached its daily token limit.');
});
