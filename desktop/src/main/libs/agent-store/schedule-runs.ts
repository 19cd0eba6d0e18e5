/** The finished runs of an agent's scheduled tasks. */
import type { ScheduleRun } from '../../../shared/types';
import { pathSegment } from '../backend-client';
import { backendFetchWithTimeout, bodyRecord } from './request';

/**
 * Fetches finished runs for one task or for all tasks of an agent; the two exported functions
 * differ in the path segment that they hand to `fetchRuns`. A timeout or a refusal throws, while a
 * body without a `runs` list counts as no runs.
 */
const LIMIT_MS = 5000;

export const fetchScheduleRunsAll = (slug: string, limit: number): Promise<ScheduleRun[]> => fetchRuns('', slug, limit);

export const fetchScheduleRuns = (slug: string, taskId: string, limit: number): Promise<ScheduleRun[]> =>
  fetchRuns(`/${pathSegment(taskId)}`, slug, limit);

async function fetchRuns(task: string, slug: string, limit: number): Promise<ScheduleRun[]> {
  const query = new URLSearchParams({ agent_slug: slug, limit: String(limit), event: 'finish' });
  const failure = 'Failed to load schedule runs';
  const path = `/api/schedule${task}/runs?${query}`;
  const reply = await backendFetchWithTimeout(path, LIMIT_MS, `${failure}: request timed out`);
  if (!reply.ok) throw new Error(`${failure}: ${reply.status}`);
  // `bodyRecord` gives null for an unreadable body, hence the optional access.
  const runs = (await bodyRecord(reply))?.runs;
  return Array.isArray(runs) ? runs : [];
}
