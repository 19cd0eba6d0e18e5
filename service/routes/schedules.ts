import type { Context } from 'hono';
import { readBody, refuse, required, textOf, wholeNumber } from '../answers';
import type { Table } from '../data-file';
import { type App, type Env, newId, type Service } from '../service';
import { agentsOf } from '../state/agents';
import { scheduleRunsOf } from '../state/schedule-runs';

interface Schedule {
  id: string;
  userId: string;
  agent_slug: string;
  [field: string]: unknown;
}

export function register(app: App, service: Service): void {
  const schedules: Table<Schedule> = service.data.table('schedules');

  const wire = ({ userId, ...schedule }: Schedule) => schedule;

  app.get('/api/schedule', (c) => {
    const slug = c.req.query('agent_slug');
    const own = schedules.all().filter(({ userId, agent_slug }) => userId === c.var.userId && agent_slug === slug);
    return c.json({ tasks: own.map(wire) });
  });

  app.post('/api/schedule', async (c) => {
    const body = await readBody(c);
    const slug = c.req.query('agent_slug') ?? '';
    const agent = agentsOf(service).find(c.var.userId, slug) ?? refuse(404, 'Agent not found');
    const id = newId('schedule');
    const schedule = schedules.set(id, {
      id,
      userId: c.var.userId,
      agent_slug: slug,
      name: textOf(body.name),
      instruction: required(body, 'instruction'),
      schedule_type: textOf(body.schedule_type) || 'one_time',
      cron_expression: body.cron_expression,
      execute_at: body.execute_at,
      timezone: textOf(body.timezone) || 'UTC',
      status: 'pending',
      next_run_at: body.execute_at,
      run_count: 0,
      thread_id: textOf(body.thread_id) || agentsOf(service).defaultThread(agent).id,
    });
    return c.json(wire(schedule), 201);
  });

  const runsOf = (c: Context<Env>) => {
    const limit = wholeNumber(c.req.query('limit'), 'limit') ?? 100;
    const runs = scheduleRunsOf(service).of(c.var.userId, c.req.query('agent_slug') ?? '');
    const taskId = c.req.param('id');
    return runs.filter(({ job_id }) => !taskId || job_id === taskId).slice(0, limit);
  };
  app.get('/api/schedule/runs', (c) => c.json({ runs: runsOf(c) }));
  app.get('/api/schedule/:id/runs', (c) => c.json({ runs: runsOf(c) }));

  app.delete('/api/schedule/:id', (c) => {
    const schedule = schedules.get(c.req.param('id'));
    if (schedule?.userId !== c.var.userId) refuse(404, 'Schedule not found');
    schedules.delete(schedule.id);
    return c.json({ deleted: true });
  });
}
