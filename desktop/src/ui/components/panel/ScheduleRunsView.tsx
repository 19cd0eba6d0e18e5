/*
 * Shows the history of an agent's scheduled tasks, with a filter by status and a search by name or
 * id. Runs, loading flag, error and filters all live in the panel store; the view only selects,
 * filters and draws them. useFirstLoad starts the loading when the tab is active and nothing is
 * known yet, and useLoadLimit turns a load that takes too long into an error. From there, Retry
 * calls loadAgain.
 */
import { useEffect } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { ScheduleRun } from '../../../shared/types';
import { usePanelStore } from '../../store/usePanelStore';
import { SCHEDULE_RUNS_TAB } from '../../store/usePanelStore/slice';
import type { ScheduleRunsFilters } from '../../store/usePanelStore/types';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { fieldLook } from '../shared/Input';
import { MessageBox } from '../shared/MessageBox';
import { mergeClassNames } from '../shared/mergeClassNames';
import { SearchField } from '../shared/SearchField';
import { SpinnerLine } from '../shared/Spinner';

/**
 * The warning logged on a timeout spells out 5s, so the two have to be changed together.
 */
const LOAD_LIMIT_MS = 5000;

/** What came of an agent's scheduled tasks: of all of them, or of a single one. */
export function ScheduleRunsView() {
  // The selector builds a new object at each call. Without the shallow comparison, every result
  // would count as a change and the view would render without end.
  const { runs, task, isLoading, error, filters } = usePanelStore(
    useShallow((state) => ({
      runs: state.scheduleRuns,
      task: state.scheduleRunsTask,
      isLoading: state.scheduleRunsLoading,
      error: state.scheduleRunsError,
      filters: state.scheduleRunsFilters,
    })),
  );
  useFirstLoad();
  useLoadLimit(isLoading);
  // Only the cards use the filtered list. Filters gets all runs, so choosing one status doesn't
  // remove the others from the menu.
  const shown = runs.filter((run) => passes(run, filters));

  return (
    <>
      <header className="shrink-0 border-b border-line px-4 pt-3 pb-3">
        <h2 className="truncate font-medium text-ink-900">{task?.name || 'Scheduled task runs'}</h2>
        {task && <div className="truncate font-mono text-sm text-ink-500">{task.id}</div>}
        <Filters runs={runs} filters={filters} />
      </header>
      <div className="min-h-0 flex-1 space-y-2 overflow-y-auto p-3">
        {isLoading && <SpinnerLine text="Loading run history..." className="justify-center py-8" />}
        {error && (
          <MessageBox
            tone="error"
            action={
              <Button variant="secondary" size="sm" onClick={loadAgain}>
                Retry
              </Button>
            }
          >
            Failed to load runs: {error}
          </MessageBox>
        )}
        {!isLoading && !error && !shown.length && (
          <EmptyState
            title={
              runs.length
                ? 'No matching runs'
                : 'No runs yet. Create scheduled tasks in chat or via the CLI — runs will appear here.'
            }
          />
        )}
        {shown.map((run) => (
          <RunCard key={run.run_id} run={run} />
        ))}
      </div>
    </>
  );
}

function loadAgain(): void {
  // Read at the moment of the click, so Retry repeats what the store points to now: the runs of
  // one task if there is one, otherwise those of the whole agent.
  const { scheduleRunsAgentSlug: slug, scheduleRunsTask: task, ...panel } = usePanelStore.getState();
  if (!slug) return;
  void (task ? panel.fetchScheduleRuns(slug, task.id, task.name) : panel.fetchScheduleRunsAll(slug));
}

function Filters({ runs, filters }: { runs: ScheduleRun[]; filters: ScheduleRunsFilters }) {
  const { setScheduleRunsFilters } = usePanelStore.getState();
  // Runs with the statuses "OK", "ok" and "error" give the options all, error, ok: case is folded,
  // doubles fall together, and runs without a status add nothing.
  const statuses = new Set(runs.map(statusOf).filter(Boolean));
  // The chosen status may not occur among the runs now loaded. It stays in the menu, as otherwise
  // the select would have a value without an option.
  if (filters.status !== 'all') statuses.add(filters.status);
  return (
    <div className="mt-2 flex gap-2">
      <select
        aria-label="Status"
        value={filters.status}
        onChange={(event) => setScheduleRunsFilters({ ...filters, status: event.target.value })}
        className={mergeClassNames(fieldLook, 'h-8 w-auto shrink-0 py-0 capitalize')}
      >
        {['all', ...[...statuses].sort()].map((status) => (
          <option key={status} value={status}>
            {status}
          </option>
        ))}
      </select>
      <SearchField
        label="Search runs"
        value={filters.query}
        onChange={(query) => setScheduleRunsFilters({ ...filters, query })}
        className="min-w-0 flex-1"
      />
    </div>
  );
}

function RunCard({ run }: { run: ScheduleRun }) {
  // Each of these may be missing, and its part of the card is then left out. With an id but no
  // name, the heading is "Task" and the id isn't shown.
  const { job_id: jobId, job_name: jobName, status, summary, error } = run;
  // The end time comes first, then the start. With neither, or with 0, NaN makes an invalid date,
  // and the card leaves the time out; toISOString would throw on it.
  const time = new Date(run.ended_at_ms || run.started_at_ms || Number.NaN);
  return (
    <article className="rounded-lg border border-line bg-panel-card px-3 py-2.5">
      {(jobName || jobId) && (
        <div className="flex items-baseline gap-2">
          <h3 className="min-w-0 flex-1 truncate font-medium text-ink-900">{jobName || 'Task'}</h3>
          {status && <span className="shrink-0 text-xs font-medium text-ink-500 uppercase">{status}</span>}
        </div>
      )}
      {jobName && jobId && <div className="truncate font-mono text-xs text-ink-500">{jobId}</div>}
      {summary && <p className="mt-1 break-words whitespace-pre-wrap text-ink-700">{summary}</p>}
      {!Number.isNaN(time.getTime()) && (
        <time dateTime={time.toISOString()} className="mt-1 block text-sm text-ink-500">
          {time.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })}
        </time>
      )}
      {error && (
        <p className="mt-2 rounded-md bg-error/9 px-2 py-1.5 break-words whitespace-pre-wrap text-error">{error}</p>
      )}
    </article>
  );
}

/**
 * Lower case for both the menu and the filter, so that the values of the menu match the runs
 * whatever their spelling.
 */
const statusOf = ({ status }: ScheduleRun): string => (status ?? '').toLowerCase();

function passes(run: ScheduleRun, { status, query }: ScheduleRunsFilters): boolean {
  if (status !== 'all' && statusOf(run) !== status) return false;
  // Name and id are searched as one text, regardless of case: "back" finds a run named "Nightly
  // Backup". A query of nothing but spaces lets every run through.
  return !query.trim() || `${run.job_name ?? ''} ${run.job_id ?? ''}`.toLowerCase().includes(query.toLowerCase());
}

/** A failed load isn't tried again by itself. */
function useFirstLoad(): void {
  // Gives the agent's slug only while a first load is due, otherwise null. Loading, loaded, an
  // error, existing runs or a single chosen task each make it null, which is what keeps the effect
  // from starting a second load.
  const slug = usePanelStore((state) => {
    const isUnread =
      !state.scheduleRunsTask &&
      !state.scheduleRunsLoading &&
      !state.scheduleRunsError &&
      !state.scheduleRunsLoaded &&
      !state.scheduleRuns.length;
    return state.activeTabId === SCHEDULE_RUNS_TAB && isUnread ? state.scheduleRunsAgentSlug : null;
  });
  useEffect(() => {
    if (slug) void usePanelStore.getState().fetchScheduleRunsAll(slug);
  }, [slug]);
}

function useLoadLimit(isLoading: boolean): void {
  useEffect(() => {
    // The clock runs only during a load. When the flag drops or the view goes away, the cleanup
    // stops the timer.
    if (!isLoading) return;
    const timer = setTimeout(() => {
      // The store is read afresh, since the values from when the timer was set are five seconds
      // old. If the load has ended, or runs or an error have come in, nothing is overwritten.
      const { scheduleRunsLoading, scheduleRuns, scheduleRunsError } = usePanelStore.getState();
      if (!scheduleRunsLoading || scheduleRuns.length || scheduleRunsError) return;
      console.warn('[ScheduleRunsView] Load timed out after 5s');
      // Setting an error and marking the load as done both hold useFirstLoad back, so the next
      // attempt is left to the user.
      usePanelStore.setState({
        scheduleRunsLoading: false,
        scheduleRunsLoaded: true,
        scheduleRunsError: 'Load timed out — try refreshing',
      });
    }, LOAD_LIMIT_MS);
    return () => clearTimeout(timer);
  }, [isLoading]);
}
