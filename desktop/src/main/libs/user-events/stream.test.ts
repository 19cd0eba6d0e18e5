/*
 * Feeds text in the form of server-sent events to processUserEventSSE and compares which handlers
 * were called, with which arguments and in which order. The event helper builds one complete
 * event, and read collects the calls it leads to.
 */
import { expect, test, vi } from 'vitest';
import { processUserEventSSE, type UserEventHandlers } from './stream';

vi.mock('../../../platform', () => ({ app: {} }));

/** Notes each call by its name, with its arguments. */
async function read(text: string): Promise<unknown[][]> {
  const calls: unknown[][] = [];
  // Answers to every handler name, so a call to the wrong handler is noted as well instead of
  // being dropped as missing.
  const handlers = new Proxy({} as UserEventHandlers, {
    get:
      (_, name) =>
      async (...args: unknown[]) =>
        void calls.push([name, ...args]),
  });
  await processUserEventSSE(new Response(text), handlers, new AbortController().signal);
  return calls;
}

/**
 * The empty line at the end is what completes an event.
 */
const event = (name: string, data: unknown) => `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`;

// The first row wraps its fields in data, the others carry them directly; both forms count. The
// deal row shows the conversions: 7 becomes '7', an empty state undefined, and a list that is none
// an empty one.
test.each([
  ['thread_started', { data: { thread_id: 't1' } }, ['onThreadStarted', 't1']],
  ['thread_stopped', { thread_id: 't1' }, ['onThreadStopped', 't1', 'completed']],
  ['a2a_updated', { conversation_id: 'c', message_id: '' }, ['onA2AUpdated', 'c', '', undefined]],
  [
    'commerce.deal_updated',
    { deal_id: 7, state: '', thread_ids: ['t1', ''], conversation_ids: 'none' },
    [
      'onCommerceDealUpdated',
      { dealId: '7', state: undefined, updatedAt: undefined, conversationIds: [], threadIds: ['t1'] },
    ],
  ],
  [
    'content_changed',
    { thread_id: 't1', tabs: ['mcp', 'weather', 'skills'], paths: ['a'] },
    ['onContentChanged', { threadId: 't1', workspaceIds: [], tabs: ['mcp', 'skills'], paths: ['a'] }],
  ],
  [
    'wallet_user_action_resolved',
    { status: 'done' },
    ['onWalletUserActionResolved', { request_id: '', status: 'done' }],
  ],
  ['marketplace_proposal', {}, ['onMarketplaceChanged']],
])('%s', async (name, data, call) => {
  expect(await read(event(name, data))).toEqual([call]);
});

test('unknown events, broken data and an unfinished last line are passed over', async () => {
  // The broken JSON is a complete event and must not stop the good one after it; the last line
  // never ends, so it makes no event.
  const text = `${event('weather', {})}event: thread_started\ndata: {"thread\n\n${event('thread_started', { thread_id: 't2' })}data: {"thr`;
  expect(await read(text)).toEqual([['onThreadStarted', 't2']]);
});
