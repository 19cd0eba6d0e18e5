/** The tasks that agents do by the clock, and what came of them. */
import type { ScheduleRun } from '../../desktop/src/shared/types';
import type { Table } from '../data-file';
import { areaState, type Service } from '../service';
import { agentsOf } from './agents';

export interface Schedule {
  id: string;
  userId: string;
  agentId: string;
  name: string;
  instruction: string;
  schedule_type: 'one_time' | 'recurring';
  cron_expression?: string;
  execute_at?: string;
  timezone: string;
  status: string;
  thread_id: string;
  run_count: number;
  last_run_at?: string;
  last_error?: string;
}

class Schedules {
  private readonly schedules: Table<Schedule>;
  /** By agent. */
  private readonly runs: Table<ScheduleRun[]>;

  constructor(service: Service) {
    this.schedules = service.data.table('scheduled-tasks');
    this.runs = service.data.table('scheduled-runs');
  }

  all(): Schedule[] {
    return this.schedules.all();
  }

  of(agentId: string): Schedule[] {
    // Schedules are keyed by their own id, so finding an agent's means going through all of them.
    return this.all().filter((schedule) => schedule.agentId === agentId);
  }

  get(id: string): Schedule | undefined {
    return this.schedules.get(id);
  }

  save(schedule: Schedule): Schedule {
    return this.schedules.set(schedule.id, schedule);
  }

  delete(id: string): void {
    // Runs are kept by agent and not by schedule, so those already reported outlive the schedule
    // until the agent is forgotten.
    this.schedules.delete(id);
  }

  addRun(agentId: string, run: ScheduleRun): void {
    this.runs.push(agentId, run);
  }

  /** Newest first. */
  runsOf(agentId: string): ScheduleRun[] {
    // New runs are pushed at the end. reverse() works in place, so it is given a copy and the
    // stored order stays oldest first.
    return [...(this.runs.get(agentId) ?? [])].reverse();
  }

  forget(agentId: string): void {
    // The filtered list is a separate array, so deleting from the table does not disturb the loop.
    for (const { id } of this.of(agentId)) this.delete(id);
    this.runs.delete(agentId);
  }
}

export const schedulesOf = areaState((service) => {
  const schedules = new Schedules(service);
  // Ties the cleanup to the creation of this state: once it exists, deleting an agent also removes
  // its schedules and runs, which are found by the agent's id alone.
  agentsOf(service).onDeleted(({ id }) => schedules.forget(id));
  return schedules;
});
