/** Sequences of server events and what the page makes of them, run against the real stores. */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ServerEvent, SessionMessage, StoredSession } from '../../../shared/types';
import { overrideBridge } from '../../services/desktop-bridge';
import { usePanelStore } from '../usePanelStore';
import { resetUserData } from '../user-reset';
import { type AppState, type QueuedPrompt, type SessionState, useAppStore } from '.';

/**
 * A session in which isBegun holds, since it is no default thread, so it may be opened by itself.
 * Every session has the time 1 unless a case gives another.
 */
const stored = (id: string, fields: Partial<StoredSession> = {}): StoredSession => ({
  id,
  title: id,
  isDefaultThread: false,
  status: 'idle',
  a2aCount: 0,
  createdAt: 1,
  updatedAt: 1,
  ...fields,
});
/**
 * With a queue item id this is the answer to a start that was sent, and the session is already
 * running. Without one the session came about elsewhere and begins idle.
 */
const created = (id: string, queueItemId?: string): ServerEvent => ({
  type: 'session.created',
  payload: { session: stored(id, { status: queueItemId ? 'running' : 'idle' }), queueItemId },
});
const list = (...sessions: StoredSession[]): ServerEvent => ({ type: 'session.list', payload: { sessions } });
const status = (
  sessionId: string,
  value: StoredSession['status'],
  fields: Partial<Extract<ServerEvent, { type: 'session.status' }>['payload']> = {},
): ServerEvent => ({ type: 'session.status', payload: { sessionId, status: value, ...fields } });
const message = (sessionId: string, entry: SessionMessage): ServerEvent => ({
  type: 'stream.message',
  payload: { sessionId, message: entry },
});
/**
 * The uuid lacks the prefix of local placeholders, so isEchoed takes such an entry for the agent's
 * own record of the prompt when the queue item id matches.
 */
const prompt = (uuid: string, text: string, queueItemId?: string): SessionMessage => ({
  type: 'user_prompt',
  uuid,
  prompt: text,
  queue_item_id: queueItemId,
});
/**
 * The id serves as uuid and as message id. Two answers with one id are therefore versions of a
 * single message, which is how the tests imitate text that grows while it streams.
 */
const answer = (id: string, text: string, eventSeq?: number): SessionMessage => ({
  type: 'assistant',
  uuid: id,
  eventSeq,
  message: { id, type: 'message', role: 'assistant', content: [{ type: 'text', text }] },
});
/**
 * The message id is derived from the tool id, so different calls stay separate entries, while
 * toolData is looked up by the bare tool id: "t1" there, "call-t1" in the transcript.
 */
const toolCall = (toolId: string, name = 'Bash', input = {}): SessionMessage => ({
  type: 'assistant',
  uuid: `call-${toolId}`,
  message: {
    id: `call-${toolId}`,
    type: 'message',
    role: 'assistant',
    content: [{ type: 'tool_use', id: toolId, name, input }],
  },
});
/**
 * By default a newest page with nothing older behind it. A case for an older page overrides source
 * and beforeSeq, one with more to load sets nextBeforeSeq.
 */
const history = (
  sessionId: string,
  messages: SessionMessage[],
  fields: Partial<Extract<ServerEvent, { type: 'session.history' }>['payload']> = {},
): ServerEvent => ({
  type: 'session.history',
  payload: {
    sessionId,
    messages,
    status: 'idle',
    nextBeforeSeq: null,
    hasMore: false,
    source: 'hydrate',
    mode: 'replace',
    ...fields,
  },
});
/**
 * toolUseId names the request itself and becomes the uuid of its entry in the transcript;
 * toolCallId, where given, names the tool call that waits for the answer.
 */
const ask = (sessionId: string, toolUseId: string, toolCallId?: string): ServerEvent => ({
  type: 'permission.request',
  payload: { sessionId, toolUseId, toolCallId, toolName: 'Bash', input: {}, kind: 'interrupt' },
});
/**
 * Without fields the error names neither a session nor a start, so nothing can be matched to it.
 */
const refuse = (fields: { sessionId?: string; queueItemId?: string } = {}): ServerEvent => ({
  type: 'runner.error',
  payload: { message: 'No luck', ...fields },
});

const item: QueuedPrompt = { id: 'q1', content: 'Write the report', source: 'user_message', confirmed: false };
/**
 * The very same item object has to stand last in the list: isAwaitedStart compares by identity
 * with the last entry, and an equal copy would not count as the start that the user waits for.
 */
const starting: Partial<AppState> = { pendingStart: true, pendingStartItems: [item], pendingStartPrompt: item.content };

const app = () => useAppStore.getState();
/**
 * The assertion hides that a missing session gives undefined, so a test has to create or list a
 * session before it reads one.
 */
const session = (id = 'a'): SessionState => app().sessions[id]!;
/** Streamed pieces go in with the next frame or the next other event, whichever comes first. */
const receive = (...events: ServerEvent[]) => {
  // The closing ui.ready is such an other event: it brings in the pieces still held back, so that
  // an assertion straight after receive sees them without waiting for a frame.
  for (const event of [...events, { type: 'ui.ready' as const, payload: {} }]) app().handleServerEvent(event);
};
/**
 * One word per entry: the text of a prompt, the first text block of an answer, and the uuid for
 * everything else, such as a tool call or a request.
 */
const texts = (id = 'a') =>
  session(id).messages.map((entry) => {
    if (entry.type === 'user_prompt') return entry.prompt;
    const [block] = entry.type === 'assistant' ? entry.message.content : [];
    return block?.type === 'text' ? block.text : entry.uuid;
  });

// The stores are shared by all tests in here, so what one leaves behind would otherwise decide
// which session the next one opens.
beforeEach(resetUserData);

describe('the open session', () => {
  // The last column holds just the fields that matter to a case; toMatchObject passes over the
  // other fields of the state.
  const cases: [name: string, before: Partial<AppState>, events: ServerEvent[], after: Partial<AppState>][] = [
    [
      'is the latest of the list when the user has chosen none',
      {},
      [list(stored('a', { updatedAt: 5 }), stored('b', { updatedAt: 9 }), stored('c', { updatedAt: 9 }))],
      { activeSessionId: 'c', showStartModal: false, sessionsLoaded: true },
    ],
    [
      'is none that is called what every object has',
      {},
      [list(stored('a'), stored('constructor', { updatedAt: 9 })), created('toString'), status('__proto__', 'running')],
      { activeSessionId: 'a', sessions: { a: expect.objectContaining({ id: 'a' }) } },
    ],
    ['gives way to the start card when there is none', {}, [list()], { activeSessionId: null, showStartModal: true }],
    [
      'is not chosen for a user who is writing a first prompt',
      { prompt: 'Hello' },
      [list(stored('a')), created('b'), ask('a', 'r1')],
      { activeSessionId: null, prompt: 'Hello' },
    ],
    [
      'is not chosen over a start card that the user opened',
      { showStartModal: true, startCardOpened: true },
      [list(stored('a')), created('b'), ask('a', 'r1'), status('a', 'idle')],
      { activeSessionId: null, showStartModal: true },
    ],
    [
      'is no main thread in which nobody has written yet',
      {},
      [
        list(stored('a', { isDefaultThread: true })),
        { type: 'session.created', payload: { session: stored('b', { isDefaultThread: true }) } },
      ],
      { activeSessionId: null, showStartModal: true },
    ],
    [
      'comes with the session that the user started',
      starting,
      [created('other'), status('other', 'idle'), created('a', 'q1'), status('a', 'running')],
      { activeSessionId: 'a', pendingStart: false, pendingStartItems: [], showStartModal: false },
    ],
    [
      'stays where the user went while a start was on its way',
      { ...starting, activeSessionId: 'b' },
      [created('b'), created('a', 'q1')],
      { activeSessionId: 'b', pendingStart: false },
    ],
    [
      'stays when only others are deleted, and passes to the latest when it goes itself',
      {},
      [
        list(stored('a', { updatedAt: 9 }), stored('b', { updatedAt: 3 }), stored('c', { updatedAt: 5 })),
        { type: 'session.deleted', payload: { sessionId: 'b' } },
        { type: 'session.deleted', payload: { sessionId: 'a' } },
      ],
      { activeSessionId: 'c' },
    ],
  ];
  // The start cases turn on the id. With q1 awaited, created('other') finds no start and opens
  // nothing, while created('a', 'q1') finds the item, ends the waiting and opens a. If b is
  // already open the start ends just the same, but b stays.
  test.each(cases)('%s', (_name, before, events, after) => {
    useAppStore.setState(before);
    receive(...events);
    expect(app()).toMatchObject(after);
  });

  test('keeps a running session that a list leaves out, and drops an empty one', () => {
    // The second list names b alone. Session a survives it because it is running, not because it
    // is open, as the next round shows.
    receive(list(stored('a')), status('a', 'running'), list(stored('b')));
    expect(app().activeSessionId).toBe('a');
    // Now a is idle and has no messages, so the same list removes it. The user is left without an
    // open session; b is not put in its place.
    receive(status('a', 'idle'), list(stored('b')));
    expect(app().activeSessionId).toBeNull();
    expect(Object.keys(app().sessions)).toEqual(['b']);
  });
});

describe('a start', () => {
  test('shows its prompt at once, and the echo takes its place', () => {
    useAppStore.setState(starting);
    receive(created('a', 'q1'));
    expect(texts()).toEqual(['Write the report']);
    // The empty page does not wipe the placeholder, which has no sequence number and so can't
    // count as missing from the page. The echo e1 then matches it by the queue item id q1 and
    // replaces it, which leaves one entry rather than two.
    receive(history('a', [], { status: 'running' }), message('a', prompt('e1', 'Write the report', 'q1')));
    expect(session().messages).toMatchObject([{ uuid: 'e1' }]);
  });

  test('is ended only by its own refusal, which gives the prompt back', () => {
    useAppStore.setState(starting);
    // Neither refusal finds a start: the first has no id, the second an unknown one, and the list
    // holds q1 alone. An error from elsewhere must not end the wait.
    receive(refuse(), refuse({ queueItemId: 'other' }));
    expect(app()).toMatchObject({ pendingStart: true, prompt: '' });
    // Typed after the start was sent. The returned prompt goes in front of it with a blank line
    // between, so neither text is lost.
    useAppStore.setState({ prompt: 'And then' });
    receive(refuse({ queueItemId: 'q1' }));
    expect(app()).toMatchObject({
      pendingStart: false,
      prompt: 'Write the report\n\nAnd then',
      globalError: 'No luck',
    });
  });

  test('that is refused while another session is open waits for the next start card', () => {
    receive(list(stored('b')));
    useAppStore.setState(starting);
    // The composer belongs to b at this moment, so the returned text is held back until no session
    // is open.
    receive(refuse({ queueItemId: 'q1' }));
    expect(app().prompt).toBe('');
    app().setActiveSessionId(null);
    expect(app().prompt).toBe('Write the report');
  });

  test('that the user no longer waits for stays in the background, and gives its prompt back when refused', () => {
    // A start has to be set up anew for each round, since its answer takes the item off the list.
    // setPendingStart(false) ends the waiting but leaves the item there; without it the later
    // answer could not be matched to its prompt.
    const turnAway = () => {
      useAppStore.setState(starting);
      app().setPendingStart(false);
      app().setShowStartModal(true);
    };
    turnAway();
    // The item is found, but pendingStart is false, so isAwaitedStart fails: the session gets its
    // prompt in the transcript and the start card stays open.
    receive(created('a', 'q1'));
    expect(app()).toMatchObject({ activeSessionId: null, showStartModal: true, pendingStartItems: [] });
    expect(texts()).toEqual(['Write the report']);
    turnAway();
    receive(refuse({ queueItemId: 'q1' }));
    expect(app()).toMatchObject({ prompt: 'Write the report', pendingStartItems: [] });
  });

  test('gives its prompt back also when the user has sent another one since', () => {
    const next = { ...item, id: 'q2', content: 'Read the mail' };
    // The order counts, as the last one sent is the one awaited. After the loop that is q2, while
    // q1 still waits for its answer in the background.
    for (const start of [item, next]) app().setPendingStart(true, start);
    receive(refuse({ queueItemId: 'q1' }));
    // Refusing q1 removes that item alone. The wait goes on because q2 is still last in the list.
    expect(app()).toMatchObject({ prompt: 'Write the report', pendingStart: true });
    receive(refuse({ queueItemId: 'q2' }));
    // Each returned text goes in front of what the composer holds, so the prompt refused last
    // stands first.
    expect(app()).toMatchObject({ prompt: 'Read the mail\n\nWrite the report', pendingStart: false });
  });

  test('takes along what the user writes meanwhile', () => {
    useAppStore.setState({ ...starting, prompt: 'And then' });
    receive(created('a', 'q1'));
    // The text moves on with the user into the new session and is not also filed as a draft;
    // otherwise it would exist twice.
    expect(app()).toMatchObject({ activeSessionId: 'a', prompt: 'And then', drafts: {} });
  });
});

describe('a session', () => {
  test('keeps what is written in it, and gets back what the service has not taken', () => {
    receive(list(stored('a', { updatedAt: 9 }), stored('b')));
    const resources = [{ uri: '/files/1', title: 'plan.pdf', size: 9 }];
    app().setQueuedPrompt('a', { ...item, resources });
    app().setPrompt('For a');
    // Leaving a puts its text aside and empties the composer for b, which has no text of its own
    // yet.
    app().setActiveSessionId('b');
    expect(app().prompt).toBe('');
    app().setPrompt('For b');
    receive({
      type: 'prompt.returned',
      payload: { sessionId: 'a', prompt: item.content, queueItemId: 'q1', resources },
    });
    // Session a isn't open when its prompt comes back, so the text joins what was put aside for a.
    // Its queue entry and its placeholder go at once.
    expect(app().prompt).toBe('For b');
    expect(session()).toMatchObject({ messages: [], queuedPrompts: [] });
    app().setActiveSessionId('a');
    expect(app().prompt).toBe('Write the report\n\nFor a');
    // The attachment is built again from the resource that was queued with the prompt: the title
    // becomes the name, and it counts as uploaded already.
    expect(app().attachments.a).toMatchObject([{ name: 'plan.pdf', status: 'uploaded', resource: resources[0] }]);

    // It was only the answer that was lost.
    receive({ type: 'stream.user_prompt', payload: { sessionId: 'a', prompt: item.content, queueItemId: 'q1' } });
    // The agent reports q1 as taken after all, so the returned text and its attachment leave the
    // composer again, while what the user wrote stays. Otherwise the prompt could be sent twice.
    expect(app()).toMatchObject({ prompt: 'For a', attachments: {} });
    const waiting = { sessionId: 'a', queueItemId: 'q2' };
    receive(
      { type: 'stream.user_message_pending', payload: { ...waiting, content: 'Later' } },
      { type: 'prompt.returned', payload: { ...waiting, prompt: 'Later' } },
    );
    // The service had already reported q2 as waiting, so a later word that it was returned changes
    // neither the composer nor the queue.
    expect([app().prompt, session()?.queuedPrompts]).toMatchObject(['For a', [{ id: 'q2' }]]);

    // What was meant for a session that has gone is given to no other one.
    receive({ type: 'session.deleted', payload: { sessionId: 'a' } });
    // Session b is still there, but with text in the composer and no session open isStartHeld is
    // true, so b doesn't open by itself.
    expect(app()).toMatchObject({ activeSessionId: null, prompt: 'For a' });
  });

  test('takes in what came before it did', () => {
    receive(
      message('a', prompt('e1', '[Slack]\nFix the build\nplease')),
      status('a', 'running'),
      ask('a', 'r1'),
      created('a'),
    );
    // The created event says idle, yet the status that came earlier stands. The bracketed first
    // line is left out of lastPrompt, and the line break within the text remains.
    expect(session()).toMatchObject({ status: 'running', lastPrompt: 'Fix the build\nplease' });
    expect(session().messages.map(({ uuid }) => uuid)).toEqual(['e1', 'r1']);
  });

  test.each([
    ['idle', { reason: 'execution_suspended' as const }, 'pending'],
    ['idle', { reason: 'execution_complete' as const }, 'interrupted'],
    ['error', { error: 'Broken' }, 'interrupted'],
  ] as const)('that turns %s with %o leaves its tool %s', (value, fields, expected) => {
    // The error at the end names the session but does not end its run, so the tool has to be
    // pending still before the status comes.
    receive(created('a'), status('a', 'running'), message('a', toolCall('t1')), refuse({ sessionId: 'a' }));
    expect(session().toolData.t1?.status).toBe('pending');
    receive(status('a', value, fields));
    expect(session().toolData.t1?.status).toBe(expected);
    // The status decides which error remains: "Broken" where it brings one, none where it is idle.
    // "No luck" is gone in each case, and a further idle clears "Broken" too.
    expect(session().error).toBe('error' in fields ? 'Broken' : undefined);
    receive(status('a', 'idle'));
    expect(session().error).toBeUndefined();
  });

  test('that fails twice for one reason has failed anew; one failure told twice has not', () => {
    const failed = status('a', 'error', { error: 'Broken' });
    // Gives the id of the failure after the events, so that the rounds can be compared.
    const failureAfter = (...events: ServerEvent[]) => {
      receive(...events);
      return session().errorEventId;
    };
    const first = failureAfter(created('a'), failed);
    expect(first).toBeTruthy();
    expect(failureAfter(failed)).toBe(first);
    // The text of the error is the same; the run in between is what makes it a new failure with a
    // new id.
    expect(failureAfter(status('a', 'running'), failed)).not.toBe(first);
  });

  test('lets go of its tools also when a list was the first to tell of the end', () => {
    receive(created('a'), status('a', 'running'), message('a', toolCall('t1')), message('a', toolCall('t2')));
    // The list already sets a to idle, so the status after it brings no change, and the tools must
    // be let go all the same. t1 is interrupted; t2 stays pending because request r2 still waits
    // for the user.
    receive(ask('a', 'r2', 't2'), list(stored('a')), status('a', 'idle'));
    expect(session().toolData).toMatchObject({ t1: { status: 'interrupted' }, t2: { status: 'pending' } });
  });

  test('is read anew when it comes back after a list without it', () => {
    app().markHistoryRequested('a');
    receive(list(stored('a'), stored('b')), history('a', [answer('m1', 'Hi')]));
    // Opening b first lets the next list drop a, which by then is neither open nor running.
    app().setActiveSessionId('b');
    receive(list(stored('b')), list(stored('a'), stored('b')));
    expect(session().hydrated).toBe(false);
    // Both marks have to go together: while a still counted as requested, nothing would ask for
    // its history again.
    expect(app().historyRequested.has('a')).toBe(false);
  });

  test('keeps one request for each question and reopens its tool', () => {
    receive(
      created('a'),
      status('a', 'running'),
      message('a', toolCall('t1')),
      status('a', 'idle'),
      ask('a', 'r1', 't1'),
      ask('a', 'r1', 't1'),
      ask('a', 'r2'),
    );
    // r1 was asked twice and r2 once, which makes two requests. The idle status came before them,
    // so t1 is pending again because r1 names it.
    expect(session().permissionRequests).toHaveLength(2);
    expect(session().toolData.t1?.status).toBe('pending');
    // Without a request id the dismissal clears every request of the session, and their entries
    // leave the transcript with them.
    receive({ type: 'permission.dismissed', payload: { sessionId: 'a' } });
    expect(session().permissionRequests).toEqual([]);
    expect(session().messages.map(({ uuid }) => uuid)).toEqual(['call-t1']);
  });

  test('drops waiting prompts that the service no longer holds, not those queued since', async () => {
    // Each reply is held back until the test releases it, which opens the gap between question and
    // answer in which another prompt can be queued.
    const replies: (() => void)[] = [];
    const undo = overrideBridge({
      api: {
        fetch: () =>
          new Promise((resolve) => {
            const body = JSON.stringify({ has_pending_messages: false, queue_size: 0 });
            const headers = { 'content-type': 'application/json' };
            replies.push(() => resolve({ status: 200, statusText: 'OK', headers, body }));
          }),
      },
    });
    receive(created('a'));
    app().setQueuedPrompt('a', item);
    receive(status('a', 'idle'), { type: 'stream.user_message_pending_cleared', payload: { sessionId: 'a' } });
    // No answer has come yet, and q1 was never confirmed, so nothing may remove it so far.
    expect(session().queuedPrompts).toHaveLength(1);
    app().setQueuedPrompt('a', { ...item, id: 'q2', content: 'Next' });
    // The question was asked while q1 alone was queued. The empty queue in the reply therefore
    // speaks for q1, and q2, added afterwards, is not among the ids asked about.
    replies[0]!();
    await vi.waitFor(() => expect(session().queuedPrompts.map(({ id }) => id)).toEqual(['q2']), 15_000);
    // The check trims the queue and not the transcript, where both placeholders stand until an
    // echo or a removal comes.
    expect(texts()).toEqual(['Write the report', 'Next']);
    undo();
  });

  test('keeps a prompt that is still on its way while the service knows of none that waits', () => {
    receive(created('a'), status('a', 'running'));
    app().setQueuedPrompt('a', item);
    receive({ type: 'stream.user_message_pending_cleared', payload: { sessionId: 'a' } });
    // The item is unconfirmed: the service may not have heard of it yet, so its word that nothing
    // waits says nothing about this prompt.
    expect(session().queuedPrompts).toEqual([item]);
  });

  test('has a prompt among the waiting again that was thought to be taken up', () => {
    const pending: ServerEvent = {
      type: 'stream.user_message_pending',
      payload: { sessionId: 'a', content: item.content, queueItemId: item.id },
    };
    receive(created('a'), status('a', 'running'), pending);
    receive({ type: 'stream.user_message_pending_cleared', payload: { sessionId: 'a' } });
    // Unlike a prompt still on its way, this one was confirmed by the pending event, so the
    // clearing takes it off the queue.
    expect(session().queuedPrompts).toEqual([]);
    receive(pending);
    expect(session().queuedPrompts).toHaveLength(1);
    // The queue is already empty when the cancellation comes, but the placeholder is still in the
    // transcript and has to go by its id.
    receive(
      { type: 'stream.user_message_pending_cleared', payload: { sessionId: 'a' } },
      { type: 'stream.user_message_pending_canceled', payload: { sessionId: 'a', queueItemIds: [item.id] } },
    );
    expect(texts()).toEqual([]);
    receive(pending);
    receive(message('a', prompt('e1', item.content, item.id)));
    // The pending event comes late, after the echo. Since the transcript holds more than a
    // placeholder for this id, the prompt is not queued again, and the empty text of the take-up
    // doesn't overwrite the echoed one.
    receive({ type: 'stream.user_prompt', payload: { sessionId: 'a', prompt: '', queueItemId: item.id } }, pending);
    expect(session().queuedPrompts).toEqual([]);
    expect(texts()).toEqual([item.content]);
  });

  test('lets go of the very prompt that the agent has taken up', () => {
    const waiting = () => session().queuedPrompts.map(({ id }) => id);
    const takeUp = (queueItemId: string): ServerEvent => ({
      type: 'stream.user_prompt',
      payload: { sessionId: 'a', prompt: '', queueItemId },
    });
    receive(created('a'));
    for (const id of ['q1', 'q2', 'q3']) app().setQueuedPrompt('a', { ...item, id });
    // A repeated or foreign id must cost no other prompt its place. dequeueEchoedPrompt alone
    // would drop the oldest for an id it can't find: after q1 has gone, a second q1 would remove
    // q2.
    receive(takeUp('q1'), takeUp('q1'), takeUp('from elsewhere'));
    expect(waiting()).toEqual(['q2', 'q3']);
    // An echo that arrives inside a page of history counts as a take-up as well, so q2 leaves the
    // queue.
    receive(history('a', [prompt('e2', 'Taken', 'q2')]));
    expect(waiting()).toEqual(['q3']);
  });

  test('is the only one that its events change', () => {
    receive(list(stored('a'), stored('b')));
    const before = app().sessions;
    receive(message('a', answer('m1', 'Hi')));
    // Compared by identity: a reader that selects b is not told anew when a changes. An event that
    // changes nothing must hand back the same sessions object, as checked below.
    expect(app().sessions.b).toBe(before.b);
    const after = app().sessions;
    receive({ type: 'permission.mode.failed', payload: { sessionId: 'a' } }, { type: 'ui.ready', payload: {} });
    expect(app().sessions).toBe(after);
  });
});

describe('history', () => {
  test('joins with what streamed in, also when a newest page comes again', () => {
    receive(created('a'), message('a', answer('m3', 'three', 3)));
    receive(history('a', [answer('m1', 'one', 1), answer('m2', 'two', 2)], { hasMore: true, nextBeforeSeq: 1 }));
    // The page ends at sequence 2, so the streamed 3 is newer than all of it and stays behind it.
    expect(texts()).toEqual(['one', 'two', 'three']);
    receive(message('a', answer('m4', 'fo', 4)));
    // This page reaches up to 4 and lacks 1 and 2, so those two are dropped. The partial "fo" has
    // the same id as the full answer on the page and becomes "four".
    receive(history('a', [answer('m3', 'three', 3), answer('m4', 'four', 4)], { nextBeforeSeq: 3 }));
    expect(texts()).toEqual(['three', 'four']);
    // beforeSeq is the cursor with which the page was asked for; it has to fit where the shown
    // messages now begin.
    const older = (beforeSeq: number, ...messages: SessionMessage[]) =>
      receive(history('a', messages, { source: 'pagination', beforeSeq }));
    // Asked for before the newest page came again: "two" would be missing between them.
    older(2, answer('m1', 'one', 1));
    expect(texts()).toEqual(['three', 'four']);
    receive(message('a', answer('m2', 'two', 2)));
    // The cursor is 3 again, so the page fits. "two" has streamed in meanwhile and is also on the
    // page, yet appears once, and the sequence numbers put everything in order.
    older(3, answer('m1', 'one', 1), answer('m2', 'two', 2));
    expect(texts()).toEqual(['one', 'two', 'three', 'four']);
    receive(history('a', [answer('m3', 'three', 3)], { nextBeforeSeq: 3 }));
    receive({ type: 'session.clear_messages', payload: { sessionId: 'a' } });
    // Asked for before the thread was cleared.
    older(3, answer('m1', 'one', 1));
    // Clearing also ends the claim of pages already asked for, although the cursor 3 had been
    // right until then.
    expect(texts()).toEqual([]);
    receive(history('a', []));
    expect(texts()).toEqual([]);
  });

  test('keeps the live output of a tool that is at work while older pages come', () => {
    receive(created('a'), history('a', [toolCall('t1')], { status: 'running', nextBeforeSeq: 1 }), {
      type: 'stream.tool_progress',
      payload: { sessionId: 'a', toolCallId: 't1', content: 'line', eventId: 'p1' },
    });
    receive(history('a', [answer('m0', 'zero', 0)], { source: 'pagination', beforeSeq: 1, status: 'running' }));
    // The older page knows nothing of the progress, so tool data worked out from the messages
    // alone would lose the line.
    expect(session().toolData.t1?.items).toEqual([{ type: 'progress', content: 'line' }]);
  });

  test('that failed can be asked for again, and its error goes when it comes', () => {
    receive(created('a'));
    app().markHistoryRequested('a');
    // An idle status clears the error of a run, but not this one: the history is still missing.
    receive({ type: 'session.history_error', payload: { sessionId: 'a', message: 'Offline' } }, status('a', 'idle'));
    expect(session()).toMatchObject({ error: 'Offline', historyLoading: false, hydrated: false });
    expect(app().historyRequested.has('a')).toBe(true);
    // The session is open already. Choosing it again is what takes away the mark and so allows
    // another request.
    app().setActiveSessionId('a');
    expect(app().historyRequested.has('a')).toBe(false);
    receive(history('a', []));
    expect(session()).toMatchObject({ error: undefined, hydrated: true });
  });
});

describe('the right panel', () => {
  // The client id is set on the store by hand in here; without this the tests that follow would
  // run as that installation.
  afterEach(() => useAppStore.setState({ _clientId: null }));

  test('gets the tabs meant for this installation and reads files again that the agent writes', async () => {
    const read: string[] = [];
    const undo = overrideBridge({
      api: {
        fetch: async ({ path }) => {
          // Notes which file is asked for, taken from the query of the request.
          read.push(new URLSearchParams(path.split('?')[1]).get('path')!);
          const headers = { 'content-type': 'application/json' };
          return { status: 200, statusText: 'OK', headers, body: '{"content":"x","encoding":"utf8"}' };
        },
      },
    });
    useAppStore.setState({ _clientId: 'me' });
    const tabs = [{ id: 'f', label: 'Notes', type: 'file' as const, path: 'notes.md' }];
    receive(created('a'), { type: 'panel.update', payload: { sessionId: 'a', tabs, targetClientId: 'other' } });
    expect(usePanelStore.getState().jsonTabs).toEqual([]);
    // The entry under the installation's own id wins over the default one, which is empty here.
    receive(history('a', [], { panelTabs: { me: tabs, __default__: [] } }));
    expect(usePanelStore.getState().jsonTabs).toEqual(tabs);
    receive(
      created('b'),
      message('b', toolCall('t0', 'Write', { file_path: '/other/notes.md' })),
      message('a', toolCall('t1', 'Write', { file_path: '/work/notes.md' })),
      message('a', toolCall('t2', 'Read', { file_path: '/work/notes.md' })),
      message('a', {
        type: 'user',
        uuid: 'u1',
        message: {
          id: 'u1',
          type: 'message',
          role: 'user',
          content: [{ type: 'tool_result', tool_use_id: 't1', content: 'ok', is_error: false }],
        },
      }),
    );
    // The tab's own relative path is asked for each time, not the absolute path that the tool was
    // given.
    expect(read).toEqual(['notes.md', 'notes.md', 'notes.md']);
    await vi.waitFor(() => expect(usePanelStore.getState().fileTabContent.f?.content).toBe('x'), 15_000);
    undo();
  });

  test('has the tabs of the open session, whatever an agent has made of them', () => {
    const tabs = [{ id: 'n', label: 'Notes', type: 'markdown' as const }];
    // Shapes that the types rule out. The null and the tab without an id are dropped. The number 1
    // becomes the id "1", which also stands in for the unusable label, and of the items the bare 3
    // is dropped.
    const odd = [null, { label: 'Nameless' }, { id: 1, label: {}, type: 'tasks', items: [3, { subject: ['x'] }] }];
    receive(created('a'), created('b'), { type: 'panel.update', payload: { sessionId: 'a', tabs } });
    receive({ type: 'panel.update', payload: { sessionId: 'b', tabs: odd as never } });
    // The tabs of b are kept with b and must not show while a is open.
    expect(usePanelStore.getState().jsonTabs).toEqual(tabs);
    const told: unknown[] = [];
    const undo = overrideBridge({ sendClientEvent: (event) => told.push(event) });
    // Each query is answered for the thread that it names, open or not, and with the tabs as they
    // were tidied up, not as they were sent.
    for (const threadId of ['a', 'b']) receive({ type: 'panel.query', payload: { requestId: 'r', threadId } });
    undo();
    expect(told).toMatchObject([{ payload: { llmTabs: tabs } }, { payload: { llmTabs: [{ id: '1' }] } }]);
    app().setActiveSessionId('b');
    const task = { id: '0', subject: '', status: '', activeForm: '', depth: 0 };
    expect(usePanelStore.getState().jsonTabs).toEqual([{ id: '1', label: '1', type: 'tasks', items: [task] }]);
    app().setActiveSessionId('a');
    expect(usePanelStore.getState().jsonTabs).toEqual(tabs);
  });

  test('tells of an error once a minute, and the page of none that its session shows', () => {
    receive(created('a'), refuse({ sessionId: 'a' }), refuse({ sessionId: 'a' }));
    // Two equal errors came in straight after each other, and the second adds neither a
    // notification nor to the count.
    expect(usePanelStore.getState()).toMatchObject({ unreadCount: 1, notifications: [{ message: 'No luck' }] });
    expect(app()).toMatchObject({ globalError: 'No luck', globalErrorSessionId: 'a' });
    receive(created('b'), refuse());
    app().setActiveSessionId('b');
    expect(app().globalError).toBeNull();
  });
});

test('a burst of events is told to readers once, and what the user does at once', async () => {
  const told = vi.fn();
  const unsubscribe = useAppStore.subscribe(told);
  receive(created('a'));
  // Waits for the word of the first event to go out before the count is cleared, or it would be
  // counted with the burst.
  await vi.waitFor(() => expect(told).toHaveBeenCalled(), 15_000);
  told.mockClear();
  // Goes past receive on purpose, since its ui.ready would put the pieces in at once. The fifty
  // events are versions of one message, m1, each a character longer.
  for (let count = 1; count <= 50; count += 1) {
    app().handleServerEvent(message('a', answer('m1', 'x'.repeat(count), count)));
  }
  expect(told).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(1), 15_000);
  // A single telling is enough because it carries the last version, with nothing of the fifty
  // lost.
  expect(texts()).toEqual(['x'.repeat(50)]);
  app().setPrompt('typing');
  // Checked without waiting: a change by the user reaches readers within the call, which a
  // composer needs to keep up with the keys.
  expect(told).toHaveBeenCalledTimes(2);
  // A prompt that comes back must stand in the composer before the next key.
  app().handleServerEvent({ type: 'prompt.returned', payload: { sessionId: 'a', prompt: 'Hi', queueItemId: 'q1' } });
  // The first argument of a subscriber is the new state, so the returned text was already in what
  // the reader got, again without a wait.
  expect(told.mock.lastCall?.[0]).toMatchObject({ prompt: 'Hi\n\ntyping' });
  unsubscribe();
});
