/** What came of scheduled tasks. Nothing runs by the clock here: agents report their runs when they are told to. */
import type { Table } from '../data-file';
import { areaState, type Service } from '../service';

export interface ScheduleRun {
  run_id: string;
  job_id: string;
  job_name: string;
  status: string;
  summary?: string;
  error?: string;
  started_at_ms: number;
  ended_at_ms: number;
}

class ScheduleRuns {
  private readonly runs: Table<ScheduleRun[]>;

  constructor(service: Service) {
    this.runs = service.data.table('schedule-runs');
  }

  add(userId: string, agentSlug: string, run: ScheduleRun): void {
    this.runs.push(`${userId}/${agentSlug}`, run);
  }

  /** Newest first. */
  of(userId: string, agentSlug: string): ScheduleRun[] {
    return [...(this.runs.get(`${userId}/${agentSlug}`) ?? [])].reverse();
  }
}

export const scheduleRunsOf = areaState((service) => new ScheduleRuns(service));
