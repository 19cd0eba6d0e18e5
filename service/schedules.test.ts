/*
 * Tests scheduled tasks through the HTTP API of one service that both tests share. The first
 * follows one-time tasks from creation to their run records and through changes to their agent;
 * the second checks recurring times and refused input. Each test makes its own client, so the
 * second still finds an agent called main after the first has renamed its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '.';
import { TestClient } from './test-client';

let service: LocalService;
beforeAll(async () => {
  service = await startService({ pace: 0, quiet: true });
});
afterAll(() => service.close());

/**
 * It has to lie ahead, since a one-time task in the past is refused, as the last test shows.
 */
const soon = () => new Date(Date.now() + 1000).toISOString();

test('a task is done when its time has come, and tells what came of it', async () => {
  const client = new TestClient(service);
  const create = async (instruction: string) => {
    const schedule = { instruction, execute_at: soon() };
    const { status, body } = await client.request('POST', '/api/schedule?agent_slug=main', schedule);
    expect(status).toBe(201);
    return body;
  };
  const runsOf = async ({ id }: { id: string }) =>
    (await client.request('GET', `/api/schedule/${id}/runs?agent_slug=main`)).body.runs;
  const done = await create('#repeat Water the garden');
  // The run happens on a timer inside the service, so the list is asked for again until the record
  // is there.
  await expect.poll(() => runsOf(done)).toMatchObject([{ status: 'completed', summary: 'Water the garden' }]);
  const failed = await create('#error-always:500');
  await expect.poll(() => runsOf(failed)).toMatchObject([{ status: 'failed', error: expect.any(String) }]);
  const { tasks } = (await client.request('GET', '/api/schedule?agent_slug=main')).body;
  // These are the fields that the clock saves after a run: a one-time task ends with its outcome
  // as status and a count of 1, and a failed one has its error in last_error.
  expect(tasks).toMatchObject([{ status: 'completed', run_count: 1 }, { last_error: expect.any(String) }]);
  expect(service.control.transcript(done.thread_id)).toContainEqual(
    expect.objectContaining({ type: 'user_message', data: expect.objectContaining({ author_role: 'self' }) }),
  );

  // A task stays with its agent through a new handle and goes with it.
  await client.request('PATCH', '/api/agents/main', { slug: 'gardener' });
  expect((await client.request('GET', '/api/schedule?agent_slug=gardener')).body.tasks).toHaveLength(2);
  await client.request('DELETE', '/api/agents/gardener');
  await client.request('POST', '/api/agents', { slug: 'gardener' });
  // The new agent has the old handle but none of its tasks, so tasks can't be tied to the handle.
  expect((await client.request('GET', '/api/schedule?agent_slug=gardener')).body.tasks).toEqual([]);
});

test('a task that comes again comes by the clock of its time zone', async () => {
  const client = new TestClient(service);
  const schedule = { instruction: 'News', schedule_type: 'recurring', timezone: 'Asia/Tokyo' };
  const ask = (more: object) =>
    client.request('POST', '/api/schedule?agent_slug=main', { ...schedule, cron_expression: '0 9 * * *', ...more });
  // Tokyo is nine hours ahead of UTC all year, so 9:00 there is midnight in UTC.
  expect((await ask({})).body.next_run_at).toMatch(/T00:00:00/);
  // In turn: no cron pattern, a date that never comes, an unknown time zone and a time that has
  // passed. ScheduleClock.start would take the last as now, so that refusal is made before the
  // clock is asked.
  for (const wrong of [
    { cron_expression: 'now' },
    { cron_expression: '0 0 31 2 *' },
    { timezone: 'Nowhere' },
    { schedule_type: 'one_time', execute_at: '2020-01-01T00:00:00Z' },
  ]) {
    expect((await ask(wrong)).status).toBe(422);
  }
});
