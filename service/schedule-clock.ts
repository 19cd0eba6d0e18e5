/** Does the agents' tasks when their time comes: a task is a prompt to its conversation. */
import { Cron } from 'croner';
import { askAgent } from './ask-agent';
import { areaState, newId, nowText, type Service } from './service';
import { agentsOf } from './state/agents';
import { type Schedule, schedulesOf } from './state/schedules';
import { threadsOf } from './state/threads';

/**
 * What the clock needs of a job, so that a Cron and the result of once can stand for each other. A
 * null nextRun means that no run is left.
 */
interface Job {
  stop(): void;
  nextRun(): Date | null;
}

/** Timers can't wait longer. */
const LONGEST_WAIT_MS = 2 ** 31 - 1;

/**
 * Keeps a job for each started schedule, under the schedule's id. A job holds only that id: run
 * reads the schedule afresh, prompts its agent, and saves the outcome and a run record.
 */
class ScheduleClock {
  private readonly jobs = new Map<string, Job>();

  constructor(private readonly service: Service) {
    for (const schedule of schedulesOf(service).all()) {
      // Its time may have come while the service was down.
      if (schedule.schedule_type === 'recurring' || !schedule.run_count) this.start(schedule);
    }
  }

  /** Fails when the time makes no sense; one that has passed is now. */
  start({ id, schedule_type, cron_expression = '', execute_at = '', timezone }: Schedule): void {
    const run = () =>
      this.run(id).catch((error: Error) => this.service.print(`A scheduled task failed: ${error.stack}`));
    // With protect, a cron time that comes while the last run is still going is skipped; for that,
    // run has to return its promise. unref lets the process end while jobs wait.
    const job =
      schedule_type === 'recurring'
        ? new Cron(cron_expression, { timezone, protect: true, unref: true }, run)
        : once(new Date(execute_at), run);
    // A well-formed pattern can still have no date, such as 31 February in '0 0 31 2 *'. The throw
    // keeps such a job out of the map.
    if (!job.nextRun()) throw new Error('This time never comes.');
    this.jobs.set(id, job);
  }

  stop(id: string): void {
    this.jobs.get(id)?.stop();
    this.jobs.delete(id);
  }

  nextRun(id: string): string | undefined {
    return this.jobs.get(id)?.nextRun()?.toISOString();
  }

  close(): void {
    for (const id of [...this.jobs.keys()]) this.stop(id);
  }

  private async run(id: string): Promise<void> {
    const schedules = schedulesOf(this.service);
    const schedule = schedules.get(id);
    const agent = schedule && agentsOf(this.service).find(schedule.userId, schedule.agentId);
    // Without its schedule or agent a recurring job would keep firing for nothing, so it is
    // stopped here.
    if (!schedule || !agent) return this.stop(id);
    const started_at_ms = Date.now();
    schedules.save({ ...schedule, status: 'running' });
    const { summary, error } = await this.prompt(schedule);
    // Deleted while it ran.
    if (!schedules.get(id)) return;
    const outcome = error ? 'failed' : 'completed';
    schedules.addRun(agent.id, {
      run_id: newId('run'),
      job_id: id,
      job_name: schedule.name,
      status: outcome,
      summary,
      error,
      started_at_ms,
      ended_at_ms: Date.now(),
    });
    // A recurring task is 'active' again even after a failure. A one-time task keeps its outcome,
    // and its run_count of 1 keeps the constructor from starting it after a restart.
    schedules.save({
      ...schedule,
      status: schedule.schedule_type === 'recurring' ? 'active' : outcome,
      run_count: schedule.run_count + 1,
      last_run_at: nowText(),
      last_error: error,
    });
  }

  /** Gives what the agent said last, or why it failed. */
  private async prompt({ userId, agentId, thread_id, instruction }: Schedule) {
    const threads = threadsOf(this.service);
    const agents = agentsOf(this.service);
    const agent = agents.find(userId, agentId);
    // When the task's own conversation is gone, the agent's default one takes the prompt.
    const thread = threads.get(thread_id) ?? (agent && agents.defaultThread(agent));
    if (!thread) return { error: 'The agent is gone.' };
    return askAgent(this.service, thread, { content: instruction });
  }
}

/**
 * Waits in stretches of at most LONGEST_WAIT_MS, about 24.8 days. A date 60 days off takes two
 * full stretches and one of about 10 days; after each, the due time is compared with the clock. A
 * time already past gives a wait of 0.
 */
function once(due: Date, run: () => Promise<void>): Job {
  let hasRun = false;
  const wait = (): NodeJS.Timeout =>
    setTimeout(
      () => {
        hasRun = due.getTime() <= Date.now();
        if (hasRun) void run();
        else timer = wait();
      },
      Math.min(Math.max(0, due.getTime() - Date.now()), LONGEST_WAIT_MS),
    ).unref();
  let timer = wait();
  // stop reads timer when it is called, so it clears the current stretch and not just the first.
  return { stop: () => clearTimeout(timer), nextRun: () => (hasRun ? null : due) };
}

export const scheduleClockOf = areaState((service) => new ScheduleClock(service));
