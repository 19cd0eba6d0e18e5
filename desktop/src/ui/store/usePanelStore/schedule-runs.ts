/** The past runs of an agent's scheduled tasks. */
import { newestWins, withTimeout } from '../../../shared/async';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { ScheduleRun } from '../../../shared/types';
import { desktopBridge } from '../../services/desktop-bridge';
import { apiGet, assertStatus } from './agent-files';
import { noScheduleRuns } from './initial-data';
import { type PanelAccess, SCHEDULE_RUNS_TAB, type Slice } from './slice';

/**
 * Bounds the wait in `fetchScheduleRunsList` for the desktop bridge; the request over HTTP is not
 * given this limit.
 */
const LOAD_LIMIT_MS = 2000;

interface RunsQuery {
  agentSlug: string;
  /** Without one, the runs of all the agent's tasks. */
  taskId?: string;
  limit: number;
}

/**
 * Asks the desktop bridge where there is one and the HTTP API otherwise. An empty `taskId` counts
 * as none on both routes, so it gives the runs of all tasks.
 */
export async function fetchScheduleRunsList({ agentSlug, taskId, limit }: RunsQuery): Promise<ScheduleRun[]> {
  const agents = desktopBridge()?.agents;
  if (agents) {
    const runs = taskId
      ? agents.fetchScheduleRuns(agentSlug, taskId, limit)
      : agents.fetchScheduleRunsAll(agentSlug, limit);
    return withTimeout(runs, LOAD_LIMIT_MS, 'Loading schedule runs timed out');
  }
  const task = taskId ? `/${encodeURIComponent(taskId)}` : '';
  const query = `agent_slug=${encodeURIComponent(agentSlug)}&limit=${limit}&event=finish`;
  const reply = await assertStatus(await apiGet(`/api/schedule${task}/runs?${query}`));
  // A reply without `runs` gives an empty list, not an error.
  return (await reply.json()).runs ?? [];
}

export function scheduleRuns({
  set,
}: PanelAccess): Slice<
  'fetchScheduleRuns' | 'fetchScheduleRunsAll' | 'setScheduleRunsFilters' | 'clearScheduleRuns' | 'setScheduleRunsAgent'
> {
  // One counter serves both fetch actions, so a load for all tasks also supersedes one for a
  // single task, and the other way round.
  const loads = newestWins();

  async function load(query: RunsQuery, task: { id: string; name: string } | null): Promise<void> {
    const isCurrent = loads.begin();
    // Happens before the wait, so the tab opens at once in its loading state. The empty values are
    // spread first so that the fields after them win.
    set({
      ...noScheduleRuns,
      scheduleRunsTask: task,
      scheduleRunsLoading: true,
      scheduleRunsAgentSlug: query.agentSlug,
      activeTabId: SCHEDULE_RUNS_TAB,
      isOpen: true,
    });
    const end = { scheduleRunsLoading: false, scheduleRunsLoaded: true };
    try {
      const runs = await fetchScheduleRunsList(query);
      // A load that was superseded or cleared must not write, not even its loading flag, which by
      // then belongs to a newer load.
      if (isCurrent()) set({ ...end, scheduleRuns: runs });
    } catch (error) {
      reportHandled(error);
      if (isCurrent()) set({ ...end, scheduleRunsError: errorText(error, 'Failed to load schedule runs') });
    }
  }

  return {
    fetchScheduleRuns: (agentSlug, taskId, taskName) =>
      load({ agentSlug, taskId, limit: 100 }, { id: taskId, name: taskName }),
    fetchScheduleRunsAll: (agentSlug) => load({ agentSlug, limit: 200 }, null),
    setScheduleRunsFilters: ({ status, query }) => set({ scheduleRunsFilters: { status, query } }),
    clearScheduleRuns: () => {
      // Without this, a reply still on its way would fill the list again after it was emptied.
      loads.cancel();
      set(noScheduleRuns);
    },
    setScheduleRunsAgent: (scheduleRunsAgentSlug) => set({ scheduleRunsAgentSlug }),
  };
}
