/*
 * Runs scripted turns against a local service, breaks their event streams at chosen points, and
 * compares what reached the client with the service's own transcript. One service and one
 * signed-in client serve both tests, and the sessions of the first test run side by side. A turn
 * halts at #wait until the test releases it, which separates what was sent before from what comes
 * after.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalService } from '../../service';
import { randomNumbers } from '../../service/random-numbers';
import { type Client, startSignedIn } from './client';
import { ofEvents, ofPage, ofService } from './transcript';

const RUNS = 100;
const SEED = 20_240_607;

let service: LocalService;
let client: Client;

beforeAll(async () => {
  ({ service, client } = await startSignedIn());
});

afterAll(async () => {
  client.quit();
  await service.close();
});

/** A turn that speaks, uses tools, waits until all of that has arrived, and then does the same again. */
async function runWithCuts(cuts: number[]): Promise<void> {
  const id = await client.start('#stream:40 #command #read #wait #edit #stream:40');
  for (const cutAfterBytes of cuts) service.control.fail({ path: `/api/chat/events/${id}`, cutAfterBytes });
  await client.until(() => client.session(id)?.messages.filter(({ type }) => type === 'user').length === 2);
  expect(client.session(id)?.status).toBe('running');
  service.control.release(id);
  await service.control.settled(id);
  const transcript = ofService(service.control.transcript(id));
  // The wait uses >= so that a doubled event ends it and fails the comparison below, where an
  // exact match could be overshot and time out.
  await client.until(
    () => client.session(id)?.status === 'idle' && ofEvents(client.events, id).length >= transcript.length,
  );
  expect(ofEvents(client.events, id)).toEqual(transcript);
  expect(ofPage(client.session(id)?.messages)).toEqual(transcript);
}

test(`nothing is lost or doubled when the connection breaks, in ${RUNS} places`, async () => {
  const random = randomNumbers(SEED);
  // Without a break, 100 runs need about 100 stream requests; the check below asks for more than
  // 150, so over 50 must be reconnections.
  await Promise.all(Array.from({ length: RUNS }, () => runWithCuts([random(9000), random(9000)])));
  // Proof that the cuts were made.
  expect(service.control.requests('GET', '/api/chat/events/').length).toBeGreaterThan(1.5 * RUNS);
});

test('a stream that is taken up again tells nothing of local agents that it has told', async () => {
  const id = await client.start('#local-agent #wait');
  service.control.fail({ path: `/api/chat/events/${id}`, cutAfterEvents: 20 });
  const told = () => client.events.flatMap(({ type, payload }) => (type === 'local_agent.event' ? payload : []));
  await client.until(() => told().some(({ event }) => event.type === 'completed'));
  service.control.release(id);
  await client.idle(id);
  expect(service.control.requests('GET', `/api/chat/events/${id}`).length).toBeGreaterThan(1);
  const ids = told().map(({ eventId }) => eventId);
  // A Set keeps the first of each id in order, so the lists are equal only if no id came twice.
  expect(ids).toEqual([...new Set(ids)]);
});
