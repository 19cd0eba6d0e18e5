/** The tasks that an agent does by the clock. */
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { AgentSchedule } from '../../../shared/types';
import { type Fields, isPlainObject, isText } from '../../../shared/values';
import { backendFetchWithTimeout, describeBackendError } from './request';

/**
 * Fetches an agent's schedules, asking for 100 at most, and maps each task to the app's shape. A
 * timeout, a refusal or a body that is not JSON comes back as an empty list with a text in
 * `schedulesError`, so callers need no error handling of their own.
 */
const LIMIT_MS = 5000;
const FAILURE = 'Failed to load schedules';

/** Never fails: `schedulesError` says why there are none. */
export async function fetchSchedules(slug: string): Promise<{ schedules: AgentSchedule[]; schedulesError?: string }> {
  try {
    const path = `/api/schedule?agent_slug=${encodeURIComponent(slug)}&limit=100`;
    const reply = await backendFetchWithTimeout(path, LIMIT_MS, `${FAILURE}: request timed out`);
    if (!reply.ok) return { schedules: [], schedulesError: await describeBackendError(reply, FAILURE) };
    const body: unknown = await reply.json();
    // A readable body without a `tasks` list means no schedules and sets no error. Entries that
    // are not plain objects are skipped below.
    const tasks = isPlainObject(body) && Array.isArray(body.tasks) ? body.tasks : [];
    return { schedules: tasks.filter(isPlainObject).map(toSchedule) };
  } catch (error) {
    reportHandled(error);
    console.error(`[agents] Failed to fetch schedules for ${slug}:`, error);
    return { schedules: [], schedulesError: errorText(error, FAILURE) };
  }
}

/**
 * The status `cancelled` alone disables a schedule. A run count that is missing or not a number
 * becomes 0.
 */
function toSchedule(task: Fields): AgentSchedule {
  // Empty text counts as missing, so `''` gets the default where there is one.
  const text = (value: unknown) => (isText(value) && value ? value : undefined);
  return {
    id: String(task.id),
    name: text(task.name) ?? '',
    instruction: text(task.instruction) ?? '',
    schedule_type: text(task.schedule_type) ?? 'one_time',
    cron_expression: text(task.cron_expression),
    execute_at: text(task.execute_at),
    timezone: text(task.timezone) ?? 'UTC',
    status: text(task.status) ?? 'pending',
    enabled: task.status !== 'cancelled',
    next_run: text(task.next_run_at),
    last_run: text(task.last_run_at),
    run_count: Number(task.run_count) || 0,
    last_error: text(task.last_error),
    thread_id: text(task.thread_id),
  };
}
