/** What came of scheduled tasks. Nothing runs by the clock here: agents report their runs when they are told to. */
import type { ScheduleRun } from '../../desktop/src/shared/types';
import type { Table } from '../data-file';
import { areaState, type Service } from '../service';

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
