/*
 * Lists an agent's schedules and lets people create them, delete them and look at their past runs.
 * The list arrives through `content` and isn't edited here: creating and deleting go to the
 * server, and `onRefresh` then has the schedules read again. Each card holds its own state for
 * deletion and for its history, which is mounted only while it is open.
 */
import { CalendarClock, History, Trash2 } from 'lucide-react';
import { useCallback, useState } from 'react';
import type { AgentEditorTabContent, AgentRecord, AgentSchedule } from '../../../../shared/types';
import { formatCount } from '../../../lib/format';
import { useChange } from '../../../lib/useChange';
import { useReading } from '../../../lib/useReading';
import { apiJson } from '../../../services/api-client';
import { keptDraft } from '../../../services/drafts';
import { useAppStore } from '../../../store/useAppStore';
import { usePanelStore } from '../../../store/usePanelStore';
import { fetchScheduleRunsList } from '../../../store/usePanelStore/schedule-runs';
import { Button } from '../../shared/Button';
import { ConfirmButton } from '../../shared/ConfirmButton';
import { EmptyState } from '../../shared/EmptyState';
import { Loaded } from '../../shared/Loaded';
import { MessageBox } from '../../shared/MessageBox';
import { RetryBox } from '../../shared/RetryBox';
import { Chip } from '../../sidebar/Chip';
import { CreateScheduleDialog, scheduleDraft } from './CreateScheduleDialog';
import { describeScheduleThreadScope, ScopeIcon } from './ScheduleThread';
import { describeSchedule, formatScheduleTime } from './schedule-rules';

interface SchedulesPanelProps {
  content: AgentEditorTabContent;
  agent: AgentRecord;
  /** Reads the schedules again. */
  onRefresh: () => Promise<void>;
}

/** What the agent does by itself at set times. */
export function SchedulesPanel({ content, agent, onRefresh }: SchedulesPanelProps) {
  const { schedules = [], schedulesError } = content;
  // A kept draft opens the dialog as soon as the panel mounts, so an interrupted form comes back
  // by itself. This is looked up only once; afterwards the button and the dialog's callbacks
  // decide.
  const [isCreating, setCreating] = useState(() => keptDraft(scheduleDraft(agent)) !== undefined);
  // Kept in a variable because the buttons stand in one of two places: inside the empty state or
  // above the list. The store is reached through `getState()`, as nothing drawn here depends on it
  // and no subscription is needed.
  const actions = (
    <div className="flex flex-wrap gap-2">
      <Button size="sm" onClick={() => setCreating(true)}>
        Create schedule
      </Button>
      <Button
        size="sm"
        variant="secondary"
        onClick={() => void usePanelStore.getState().fetchScheduleRunsAll(agent.slug)}
      >
        View all runs
      </Button>
    </div>
  );
  // An error and a list can be shown together when `content` carries both. With an error and no
  // schedules, the empty state changes its title, so that a failed read isn't taken for an agent
  // without schedules.
  return (
    <div className="flex flex-col gap-4">
      <p className="text-sm text-pretty text-ink-500">
        Schedules let this agent run prompts automatically at set times or intervals. Use them for recurring reviews,
        follow-ups, and time-based workflows.
      </p>
      {schedulesError && <RetryBox onRetry={() => void onRefresh()}>{schedulesError}</RetryBox>}
      {schedules.length === 0 ? (
        <EmptyState
          Icon={CalendarClock}
          title={schedulesError ? 'Unable to load scheduled tasks right now.' : 'No scheduled tasks yet.'}
          action={actions}
        />
      ) : (
        <>
          {actions}
          <ul aria-label="Schedules" className="flex flex-col gap-3">
            {schedules.map((schedule) => (
              <ScheduleCard key={schedule.id} schedule={schedule} agent={agent} onRefresh={onRefresh} />
            ))}
          </ul>
        </>
      )}
      {isCreating && (
        <CreateScheduleDialog
          agent={agent}
          schedules={schedules}
          onClose={() => setCreating(false)}
          onCreated={() => void onRefresh()}
        />
      )}
    </div>
  );
}

/**
 * The keys must be lower case, because the badge lower-cases the status before looking it up. A
 * status without an entry, such as `pending`, gets no extra class.
 */
const SCHEDULE_STATUS_CLASSES: Readonly<Record<string, string>> = {
  running: 'bg-success/10 text-success',
  ok: 'bg-success/10 text-success',
  failed: 'bg-error/9 text-error',
  error: 'bg-error/9 text-error',
};

export const ScheduleStatusBadge = ({ status }: { status?: string }) => {
  // A missing or empty status is shown as `pending`. `OK` becomes `ok` and so finds its colour.
  const word = (status || 'pending').toLowerCase();
  return <Chip className={SCHEDULE_STATUS_CLASSES[word]}>{word}</Chip>;
};

/**
 * Read once when the module loads, for comparison with the timezone of each schedule.
 */
const ownZone = Intl.DateTimeFormat().resolvedOptions().timeZone;
/**
 * Passed on as the `limit` of the request; the list itself draws whatever comes back.
 */
const RUNS_SHOWN = 10;

interface ScheduleCardProps {
  schedule: AgentSchedule;
  agent: AgentRecord;
  onRefresh: () => Promise<void>;
}

function ScheduleCard({ schedule, agent, onRefresh }: ScheduleCardProps) {
  const { id, name, instruction, schedule_type, timezone, last_error } = schedule;
  const sessions = useAppStore((state) => state.sessions);
  // Null when the thread can't be named, and the card then leaves out the line about it.
  const scope = describeScheduleThreadScope(schedule.thread_id, sessions, agent.project?.thread_id.trim() ?? '');
  const [isHistoryOpen, setHistoryOpen] = useState(false);
  // The message of a failed deletion takes the place of `last_error` on the card, so that the
  // answer to what was just pressed is the one seen.
  const { isBusy, error, run } = useChange({ failure: 'Failed to delete schedule', done: 'Deleted.' });
  const remove = () =>
    run(async () => {
      const query = `agent_slug=${encodeURIComponent(agent.slug)}&delete=true`;
      // There is no `catch`, so a failed request still reaches `run` as an error after the
      // refresh. Awaiting the refresh keeps it part of the same change, and the button stays
      // disabled until it has finished. Should `onRefresh` throw as well, its error replaces the
      // first one.
      try {
        await apiJson(`/api/schedule/${encodeURIComponent(id)}?${query}`, { method: 'DELETE' });
      } finally {
        // After a failure it may be gone all the same.
        await onRefresh();
      }
    });
  const title = name || 'Unnamed task';
  // The card puts the schedule's own timezone next to its description, so the next and last times
  // need a note when they follow another one. A schedule in `Asia/Tokyo` gets that note on a
  // computer set to `Europe/Paris`.
  const isElsewhere = timezone !== ownZone;
  const times = [
    `Next ${formatScheduleTime(schedule.next_run)}`,
    `Last ${formatScheduleTime(schedule.last_run)}`,
    formatCount(schedule.run_count, 'run'),
  ];
  return (
    <li className="flex min-w-0 flex-col gap-2 rounded-lg border border-line p-3">
      <div className="flex flex-wrap items-start gap-2">
        <div className="min-w-0 flex-1 basis-48">
          <h2 className="flex flex-wrap items-center gap-2 font-medium wrap-anywhere text-ink-800">
            {title}
            <ScheduleStatusBadge status={schedule.status} />
          </h2>
          <p className="text-sm text-ink-600">
            {schedule_type === 'one_time' ? 'One Time' : 'Recurring'} • {describeSchedule(schedule)} ({timezone})
          </p>
        </div>
        <Button
          size="sm"
          variant="ghost"
          title="Toggle inline history"
          aria-label={`History of ${title}`}
          aria-expanded={isHistoryOpen}
          onClick={() => setHistoryOpen(!isHistoryOpen)}
        >
          <History size={13} aria-hidden="true" />
          History
        </Button>
        <ConfirmButton
          size="sm"
          title="Delete schedule"
          aria-label={`Delete ${title}`}
          disabled={isBusy}
          onConfirm={() => void remove()}
        >
          <Trash2 size={13} aria-hidden="true" />
          {isBusy ? '...' : 'Delete'}
        </ConfirmButton>
      </div>
      {scope && (
        <p className="flex items-center gap-1.5 text-sm text-ink-600">
          <ScopeIcon {...scope} />
          <span className="truncate">{scope.label}</span>
        </p>
      )}
      <p className="line-clamp-2 rounded-md bg-surface-secondary px-2.5 py-1.5 font-mono text-sm wrap-anywhere text-ink-700">
        {instruction}
      </p>
      <p className="text-sm text-ink-500">
        {times.join(' · ')}
        {isElsewhere && ' · in your own time'}
      </p>
      {(last_error || error) && <MessageBox tone="error">{error || last_error}</MessageBox>}
      {isHistoryOpen && <RunHistory agentSlug={agent.slug} taskId={id} />}
    </li>
  );
}

/**
 * Closing the history unmounts this, so each opening starts with a fresh component and keeps
 * nothing of the runs shown before.
 */
function RunHistory({ agentSlug, taskId }: { agentSlug: string; taskId: string }) {
  // `useCallback` keeps the same function until the agent or the task changes. `useReading`
  // receives it as its input, and a new function on each render could set off the reading again.
  const read = useCallback(() => fetchScheduleRunsList({ agentSlug, taskId, limit: RUNS_SHOWN }), [agentSlug, taskId]);
  const reading = useReading(read, 'Failed to load run history');
  // A run without a status is labelled `unknown`, since the badge's own fallback, `pending`, would
  // say that it is still to come. A run without an end time gets a dash.
  return (
    <div className="border-t border-line pt-2">
      <Loaded reading={reading} loading="Loading runs..." failed="Run history could not be loaded">
        {(runs) =>
          runs.length === 0 ? (
            <p className="text-sm text-ink-500">No runs yet.</p>
          ) : (
            <ul aria-label="Runs" className="flex flex-col gap-2">
              {runs.map(({ run_id, status, ended_at_ms, summary, error }) => (
                <li key={run_id} className="text-sm text-ink-600">
                  <ScheduleStatusBadge status={status || 'unknown'} />{' '}
                  {ended_at_ms ? new Date(ended_at_ms).toLocaleString() : '-'}
                  {summary && <p className="wrap-anywhere">{summary}</p>}
                  {error && <p className="wrap-anywhere text-error">{error}</p>}
                </li>
              ))}
            </ul>
          )
        }
      </Loaded>
    </div>
  );
}
