/*
 * Lists, creates and deletes the schedules of an agent and shows their runs. The store holds the
 * schedules while the clock starts and stops them and knows when each runs next, so the two have
 * to be kept in step. A new schedule is saved only after the clock has taken it, and a deleted one
 * is stopped before its record goes. Creating and listing find the agent by the slug in the query,
 * among the user's own.
 */
import type { Context } from 'hono';
import { readBody, refuse, required, textOf, wholeNumber } from '../answers';
import { scheduleClockOf } from '../schedule-clock';
import { type App, type Env, newId, type Service } from '../service';
import { type Agent, agentsOf } from '../state/agents';
import { type Schedule, schedulesOf } from '../state/schedules';
import { ownThread } from '../thread-access';

/** The form gives minutes: the one that has just begun still counts. */
const LATEST_MS = 60_000;

export function register(app: App, service: Service): void {
  const schedules = schedulesOf(service);
  const clock = scheduleClockOf(service);

  const agentOf = (c: Context<Env>): Agent =>
    agentsOf(service).find(c.var.userId, c.req.query('agent_slug') ?? '') ?? refuse(404, 'Agent not found');

  // Leaves out the ids of user and agent and adds the next run. The clock is asked for it, so a
  // new schedule must be started before it is passed here.
  const wire = ({ userId, agentId, ...schedule }: Schedule) => ({
    ...schedule,
    next_run_at: clock.nextRun(schedule.id),
  });

  app.get('/api/schedule', (c) => {
    const limit = wholeNumber(c.req.query('limit'), 'limit') ?? 100;
    return c.json({ tasks: schedules.of(agentOf(c).id).slice(0, limit).map(wire) });
  });

  app.post('/api/schedule', async (c) => {
    const body = await readBody(c);
    const agent = agentOf(c);
    // Anything but "recurring" is a single run. That decides which field is required, the cron
    // expression or the time, and whether the status begins as active or pending.
    const isRecurring = body.schedule_type === 'recurring';
    const schedule: Schedule = {
      id: newId('schedule'),
      userId: c.var.userId,
      agentId: agent.id,
      name: textOf(body.name),
      instruction: required(body, 'instruction'),
      schedule_type: isRecurring ? 'recurring' : 'one_time',
      ...(isRecurring
        ? { cron_expression: required(body, 'cron_expression') }
        : { execute_at: required(body, 'execute_at') }),
      timezone: textOf(body.timezone) || 'UTC',
      status: isRecurring ? 'active' : 'pending',
      run_count: 0,
      thread_id: body.thread_id
        ? ownThread(service, c.var.userId, textOf(body.thread_id)).id
        : agentsOf(service).defaultThread(agent).id,
    };
    // Written as a negated comparison so that an unreadable time, which parses to NaN, is refused
    // too. At 12:00:30 a choice of 12:00 is 30 seconds old and passes; from 12:01:00 on it is
    // refused.
    if (schedule.execute_at && !(Date.parse(schedule.execute_at) > Date.now() - LATEST_MS)) {
      refuse(422, 'Choose a time to come.');
    }
    try {
      // What the clock throws becomes a 422 with its message, and as saving comes later, nothing
      // of the schedule is stored.
      clock.start(schedule);
    } catch (error) {
      refuse(422, `This schedule can't be kept: ${(error as Error).message}`);
    }
    return c.json(wire(schedules.save(schedule)), 201);
  });

  const runsOf = (c: Context<Env>) => {
    const limit = wholeNumber(c.req.query('limit'), 'limit') ?? 100;
    const taskId = c.req.param('id');
    const runs = schedules.runsOf(agentOf(c).id);
    // On the route without an id, taskId is undefined and the agent's runs all pass. The limit is
    // applied after the filter, so it counts the runs of the wanted schedule.
    return runs.filter(({ job_id }) => !taskId || job_id === taskId).slice(0, limit);
  };
  app.get('/api/schedule/runs', (c) => c.json({ runs: runsOf(c) }));
  app.get('/api/schedule/:id/runs', (c) => c.json({ runs: runsOf(c) }));

  app.delete('/api/schedule/:id', (c) => {
    const schedule = schedules.get(c.req.param('id'));
    // A missing schedule gives undefined here, so it gets the same 404 as one of another user.
    if (schedule?.userId !== c.var.userId) refuse(404, 'Schedule not found');
    clock.stop(schedule.id);
    schedules.delete(schedule.id);
    return c.json({ deleted: true });
  });
}
