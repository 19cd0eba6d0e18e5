/** Many sessions at once, with everything that users, other devices and networks do to them, in any order. */
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { LocalService } from '../../service';
import { randomNumbers } from '../../service/random-numbers';
import { type Client, startSignedIn } from './client';
import { ofPage, ofService } from './transcript';

const SESSIONS = 40;
const STEPS = 10;
const SEED = Number(process.env.KAVU_TEST_SEED ?? 1);
const WORK = ['#text', '#stream:30', '#command', '#read #edit', '#question', '#permission', '#error', '#notice', ''];

let service: LocalService;
let client: Client;
let userId: string;

/** Times run faster here than for a person. */
const HASTE = 10;
const PAGE = '<!doctype html><title>Sign in to this network</title>';

beforeAll(async () => {
  const limit = AbortSignal.timeout.bind(AbortSignal);
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => limit(ms / HASTE));
  ({ service, client, userId } = await startSignedIn(0.02));
  const random = randomNumbers(SEED);
  const oneIn = (many: number) => () => random(many) === 0;
  const always = { path: '/api/', times: Number.POSITIVE_INFINITY };
  service.control.lagSummaries(() => random(501));
  service.control.fail({ ...always, when: oneIn(80), status: 403, body: PAGE });
  service.control.fail({ ...always, when: oneIn(80), status: 404, body: PAGE });
  service.control.fail({ ...always, when: oneIn(80), status: 500 });
  service.control.fail({ ...always, when: oneIn(80), status: 429 });
  service.control.fail({ ...always, when: oneIn(200), delayMs: 3_600_000 });
  service.control.fail({ ...always, when: oneIn(200), answerDelayMs: 3_600_000 });
});

afterAll(async () => {
  client.quit();
  await service.close();
});

/** As the composer does: the prompt is shown as waiting until the agent takes it up. */
function send(sessionId: string, prompt: string): Promise<void> {
  const queueItemId = crypto.randomUUID();
  client
    .page()
    .setQueuedPrompt(sessionId, { id: queueItemId, content: prompt, source: 'user_message', confirmed: false });
  return client.send({ type: 'session.continue', payload: { sessionId, prompt, queueItemId } });
}

async function answer(sessionId: string): Promise<void> {
  const toolUseId = client.session(sessionId)?.permissionRequests[0]?.toolUseId;
  if (!toolUseId) return;
  const payload = { sessionId, toolUseId, result: { behavior: 'allow' as const } };
  await client.send({ type: 'permission.response', payload });
}

const threadOf = (id: string) => service.control.threads(userId).find(({ threadId }) => threadId === id);

interface Disturbed {
  id: string;
  /** The prompts that were written here. */
  written: string[];
  /** A stop waits for prompts that are under way, but not for ever: what it then gives back may still arrive. */
  wasHeldUp: boolean;
}

/** How long a stop takes at least that has waited in vain. */
const HELD_UP_MS = 2900;

async function disturb(number: number): Promise<Disturbed> {
  const { control } = service;
  const random = randomNumbers(SEED * 1000 + number);
  const written: string[] = [];
  const write = () => {
    const prompt = `${number}.${written.length} ${WORK[random(WORK.length)]} ${WORK[random(WORK.length)]}`;
    written.push(prompt);
    return prompt;
  };
  const id = await client.start(write());
  let wasHeldUp = false;
  const stop = async () => {
    const begunAt = performance.now();
    await client.send({ type: 'session.stop', payload: { sessionId: id } });
    wasHeldUp ||= performance.now() - begunAt > HELD_UP_MS;
  };
  const doings: (() => unknown)[] = [
    () => send(id, write()),
    () => send(id, write()),
    stop,
    () => client.open(id),
    () => client.send({ type: 'session.subscribe-thread', payload: { threadId: id, agentSlug: 'main' } }),
    () => answer(id),
    () => threadOf(id) && control.prompt(userId, id, `From elsewhere ${WORK[random(WORK.length)]}`),
    () => control.cutStreams(id),
    () => control.fail({ path: `/api/chat/events/${id}`, cutAfterBytes: random(6000) }),
    () => control.fail({ path: `/api/chat/events/${id}`, status: 502 }),
    () => control.fail({ path: `/api/conversations/${id}/`, status: 500 }),
    () => control.cutStreams(userId),
    () => control.fail({ path: '/api/chat/message', status: 400 }),
    () => control.fail({ path: '/api/chat/message', dropAnswer: true, times: 2 }),
    () => control.fail({ path: '/api/chat/message', delayMs: random(1000) }),
    () => client.send({ type: 'session.list' }),
  ];
  const done: unknown[] = [];
  for (let step = 0; step < STEPS; step += 1) {
    await pause(random(120));
    done.push(doings[random(doings.length)]!());
  }
  await Promise.all(done);
  return { id, written, wasHeldUp };
}

const stateOf = (id: string) => ({
  isSending: client.isSending(id),
  isExecuting: threadOf(id)?.isExecuting ?? false,
  isRunning: client.session(id)?.status === 'running',
  questions: client.session(id)?.permissionRequests.length,
  // One that is still on its way may begin a turn.
  unheard: client.session(id)?.queuedPrompts.filter(({ confirmed }) => !confirmed).length,
});

const AT_REST = { isSending: false, isExecuting: false, isRunning: false, questions: 0, unheard: 0 };
const isAtRest = (id: string) => JSON.stringify(stateOf(id)) === JSON.stringify(AT_REST);

/** The service may have refused all that was written in a session. */
const transcript = (id: string) => (threadOf(id) ? ofService(service.control.transcript(id)) : []);
const shown = (id: string) => ofPage(client.session(id)?.messages);
const isWaiting = (line: string) => line.startsWith('local-user-prompt:');

/** Answers what is asked until both sides have said everything. */
async function settle(id: string): Promise<void> {
  const isSame = () => String(shown(id).filter((line) => !isWaiting(line))) === String(transcript(id));
  const giveUpAt = Date.now() + 30_000;
  while (!(isAtRest(id) && isSame()) && Date.now() < giveUpAt) {
    await answer(id);
    const { historyRequested, retryFailedHistory } = client.page();
    retryFailedHistory(id);
    if (!client.session(id)?.hydrated && !historyRequested.has(id)) await client.open(id);
    await pause(50);
  }
  expect(stateOf(id), `seed ${SEED}, ${id} comes to rest`).toEqual(AT_REST);
}

/** Where a prompt can be seen: in the transcript, taken up or still waiting, or in the composer again. */
function placesOf(id: string, prompt: string): string[] {
  const { activeSessionId, drafts, prompt: draft } = client.page();
  const composer = (id === activeSessionId ? draft : drafts[id]) ?? '';
  return [
    ...shown(id).filter((line) => line.endsWith(` prompt ${prompt}`)),
    ...composer.split('\n\n').filter((text) => text === prompt),
  ];
}

test('both sides end with the same transcript, and no prompt is lost or doubled', async () => {
  const sessions = await Promise.all(Array.from({ length: SESSIONS }, (_, number) => disturb(number)));
  // Otherwise done twice a minute.
  const looking = setInterval(client.lookForStaleSessions, 1000);
  await Promise.all(sessions.map(({ id }) => settle(id))).finally(() => clearInterval(looking));
  for (const { id, written, wasHeldUp } of sessions) {
    expect(
      shown(id).filter((line) => !isWaiting(line)),
      `seed ${SEED}, ${written[0]}`,
    ).toEqual(transcript(id));
    for (const prompt of written) {
      const places = placesOf(id, prompt);
      expect(places, `seed ${SEED}, ${prompt}`).toHaveLength(wasHeldUp && places.length === 2 ? 2 : 1);
    }
  }
});
