/*
 * Collects the details of a new schedule for an agent and posts them to the server. Each edit
 * passes through `change`, which updates the state and the kept draft together; Cancel and success
 * discard that draft, while closing the dialog otherwise leaves it. On submit `timesOf` turns the
 * form into either a moment or a cron expression, and `createSchedule` sends it. After a failed
 * attempt the agent's schedules are read first, so that a request whose answer was lost isn't
 * simply sent again.
 */
import { useMemo, useState } from 'react';
import type { AgentRecord, AgentSchedule } from '../../../../shared/types';
import { useChange } from '../../../lib/useChange';
import { apiJson, jsonRequest } from '../../../services/api-client';
import { desktopBridge } from '../../../services/desktop-bridge';
import { keepDraft, keptDraft } from '../../../services/drafts';
import { agentKey } from '../../../store/agent-records';
import { useAppStore } from '../../../store/useAppStore';
import { Button } from '../../shared/Button';
import { ChoiceGroup } from '../../shared/ChoiceGroup';
import { Dialog } from '../../shared/Dialog';
import { Field } from '../../shared/Field';
import { Input } from '../../shared/Input';
import { MessageBox } from '../../shared/MessageBox';
import { NumberInput } from '../../shared/NumberInput';
import { SearchSelect } from '../../shared/SearchSelect';
import { Spinner } from '../../shared/Spinner';
import { Textarea } from '../../shared/Textarea';
import { listScheduleThreads } from './ScheduleThread';
import {
  buildScheduleCron,
  canSubmit,
  daysOfMonth,
  executeAt,
  padTwoDigits,
  SCHEDULE_FORM_DEFAULTS,
  type ScheduleFormState,
  withDate,
} from './schedule-rules';

interface CreateScheduleDialogProps {
  agent: AgentRecord;
  /** Those that the agent has. */
  schedules: readonly AgentSchedule[];
  onClose: () => void;
  /**
   * Called after `onClose`, once the schedule exists.
   */
  onCreated: () => void;
}

/** Under which the form of an agent's next schedule is kept. */
export const scheduleDraft = (agent: AgentRecord): string => `agent-schedule:${agentKey(agent)}`;

/**
 * Both ends are included, and the values are padded strings: `numbers(1, 12)` runs from `01` to
 * `12`. The form stores these strings as they are, so its date parts must have the same padding to
 * match an option.
 */
const numbers = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => {
    const value = padTwoDigits(from + index);
    return { value, label: value };
  });

/** Asks what an agent is to do by itself, and when. What is typed stays until it is created or given up. */
export function CreateScheduleDialog({ agent, schedules, onClose, onCreated }: CreateScheduleDialogProps) {
  const draftName = scheduleDraft(agent);
  // Falsy when the agent has no home thread yet; `createSchedule` then asks for one to be made.
  const home = agent.project?.thread_id.trim() ?? '';
  // Runs once, when the dialog opens. A kept draft wins as a whole, its timezone included. Without
  // one the zone is that of the computer, or UTC if the platform names none.
  const [form, setForm] = useState(
    () =>
      keptDraft<ScheduleFormState>(draftName) ?? {
        ...SCHEDULE_FORM_DEFAULTS,
        timezone: Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC',
      },
  );
  const { isBusy, error, run } = useChange({ failure: 'Failed to create schedule', done: 'Schedule created.' });
  // The ids known when the dialog opened, held in state so that they don't follow the `schedules`
  // prop. If the list were refreshed after an attempt whose answer was lost, the new schedule
  // would otherwise count as an old one, and `isCreated` would miss it.
  const [before] = useState(() => schedules.map(({ id }) => id));
  const sessions = useAppStore((state) => state.sessions);
  const threads = useMemo(() => listScheduleThreads(sessions, agent.slug, home), [sessions, agent.slug, home]);

  // State and draft receive the same `next`, so what is shown and what is kept can't drift apart.
  // It builds on the `form` of the current render: fields that change together belong in one
  // patch, because a second call in the same event would start from the old form and drop the
  // first.
  const change = (patch: Partial<ScheduleFormState>) => {
    const next = withDate(form, patch);
    setForm(next);
    keepDraft(draftName, next);
  };
  // Discards the draft before closing. `SchedulesPanel` opens the dialog on mounting whenever a
  // draft is kept, so one left behind would bring the form back. The dialog's own `onClose`
  // doesn't pass through here, which is how an unfinished form survives being closed.
  const giveUp = () => {
    keepDraft(draftName, undefined);
    onClose();
  };
  const create = async () => {
    // `error` is that of the previous attempt as this render saw it, so a first attempt posts
    // without looking. If the look itself throws, nothing is posted and the attempt fails.
    const isDone = await run(async () => {
      // It may have been created, and only the answer was lost.
      if (!error || !(await isCreated(agent.slug, form, before))) await createSchedule(agent.slug, home, form);
    });
    // After a failure the dialog stays open with its draft, ready for another attempt.
    if (!isDone) return;
    giveUp();
    onCreated();
  };

  // The thread field stores the home thread as no id at all and fills it in again for display,
  // just as `createSchedule` does for sending. A draft therefore follows the agent's current home
  // thread and isn't tied to the one it had when the draft was typed.
  return (
    <Dialog
      open
      size="md"
      title="Create schedule"
      description="Create a one-time or recurring task for this agent."
      isBusy={isBusy}
      closeOnOutsidePress={false}
      onClose={onClose}
      onSubmit={() => void create()}
      footer={
        <>
          <Button variant="secondary" disabled={isBusy} onClick={giveUp}>
            Cancel
          </Button>
          <Button type="submit" disabled={isBusy || !canSubmit(form)}>
            {isBusy && <Spinner />}
            Create schedule
          </Button>
        </>
      }
    >
      <Field label="Name">
        <Input
          value={form.name}
          placeholder="Daily standup"
          onChange={({ target }) => change({ name: target.value })}
        />
      </Field>
      <Field label="Thread" hint="The conversation thread this schedule will run in.">
        <SearchSelect
          value={form.threadId || home}
          options={threads}
          searchPlaceholder="Search threads..."
          onChange={(threadId) => change({ threadId: threadId === home ? '' : threadId })}
        />
      </Field>
      <Field label="Instruction">
        <Textarea
          rows={3}
          value={form.instruction}
          placeholder="Describe what this schedule should do. Include any standing instructions directly here."
          onChange={({ target }) => change({ instruction: target.value })}
          className="max-h-60"
        />
      </Field>
      <ChoiceGroup
        inline
        label="Schedule type"
        choices={[
          { value: 'one_time', label: 'One-time' },
          { value: 'recurring', label: 'Recurring' },
        ]}
        value={form.scheduleType}
        onChange={(scheduleType) => change({ scheduleType })}
      />
      <Field label="Timezone">
        <SearchSelect
          value={form.timezone}
          options={timeZones()}
          searchPlaceholder="Search timezones..."
          onChange={(timezone) => change({ timezone })}
        />
      </Field>
      {form.scheduleType === 'one_time' ? (
        <MomentFields form={form} change={change} />
      ) : (
        <RepetitionFields form={form} change={change} />
      )}
      {error && <MessageBox tone="error">{error}</MessageBox>}
    </Dialog>
  );
}

/**
 * Filled on first use and then kept for as long as the module lives, since the list doesn't depend
 * on the form.
 */
let zones: { value: string; label: string }[] | undefined;

function timeZones() {
  // UTC is put in explicitly because the form falls back to it, and it has to be among the options
  // to be shown as selected. The set removes the duplicate where the platform lists UTC too, and
  // keeps the first position.
  zones ??= [...new Set(['UTC', ...Intl.supportedValuesOf('timeZone')])].map((value) => ({ value, label: value }));
  return zones;
}

interface PartProps {
  form: ScheduleFormState;
  change: (patch: Partial<ScheduleFormState>) => void;
}

function MomentFields({ form, change }: PartProps) {
  // Offers the current year and the two after it: in 2030 these are 2030, 2031 and 2032.
  const thisYear = new Date().getFullYear();
  const years = [0, 1, 2].map((more) => ({ value: String(thisYear + more), label: String(thisYear + more) }));
  // `name` picks the label, the value and, as a computed key, the field to patch, so one function
  // serves all five parts of the moment.
  const select = (name: 'year' | 'month' | 'day' | 'hour' | 'minute', placeholder: string, options: typeof years) => (
    <SearchSelect
      aria-label={{ year: 'Year', month: 'Month', day: 'Day', hour: 'Hour', minute: 'Minute' }[name]}
      value={form[name]}
      options={options}
      placeholder={placeholder}
      onChange={(value) => change({ [name]: value })}
      className="w-auto min-w-16"
    />
  );
  // The days on offer depend on the year and month selected, so the list is built anew on each
  // render.
  return (
    <fieldset className="flex min-w-0 flex-wrap items-center gap-2">
      <legend className="mb-1.5 font-medium text-ink-800">Execute at</legend>
      {select('year', 'Year', years)}
      {select('month', 'Month', numbers(1, 12))}
      {select('day', 'Day', numbers(1, daysOfMonth(form.year, form.month)))}
      at
      {select('hour', 'HH', numbers(0, 23))}:{select('minute', 'MM', numbers(0, 59))}
    </fieldset>
  );
}

function RepetitionFields({ form, change }: PartProps) {
  // True while just one end of the window is filled in, as with `09:00` and nothing after it.
  // People pass through this state as they type, so the warning below is held back.
  const hasHalfWindow = (form.windowStart === '') !== (form.windowEnd === '');
  const outcome = buildScheduleCron(form);
  // Either false or the message to show. An emptied interval counts as 0 and gives no warning, for
  // the same reason as a half-typed window.
  const problem = !hasHalfWindow && (form.intervalValue ?? 0) > 0 && 'error' in outcome && outcome.error;
  return (
    <>
      <fieldset className="flex min-w-0 flex-wrap items-center gap-2">
        <legend className="mb-1.5 font-medium text-ink-800">Every</legend>
        <NumberInput
          aria-label="Interval"
          min={1}
          value={form.intervalValue}
          onChange={(intervalValue) => change({ intervalValue })}
          className="w-20"
        />
        <ChoiceGroup
          inline
          hideLabel
          label="Unit"
          choices={[
            { value: 'minutes', label: 'minutes' },
            { value: 'hours', label: 'hours' },
          ]}
          value={form.intervalUnit}
          onChange={(intervalUnit) => change({ intervalUnit })}
        />
      </fieldset>
      <fieldset className="min-w-0">
        <legend className="mb-1.5 font-medium text-ink-800">Between (optional)</legend>
        <div className="flex items-center gap-2">
          <Input
            aria-label="From"
            value={form.windowStart}
            placeholder="09:00"
            onChange={({ target }) => change({ windowStart: target.value.trim() })}
            className="w-20"
          />
          to
          <Input
            aria-label="Until"
            value={form.windowEnd}
            placeholder="17:00"
            onChange={({ target }) => change({ windowEnd: target.value.trim() })}
            className="w-20"
          />
        </div>
        <p className="mt-1.5 text-sm text-ink-500">Window uses whole hours (e.g. 09:00–17:00).</p>
      </fieldset>
      {problem && <MessageBox tone="warning">{problem}</MessageBox>}
    </>
  );
}

/**
 * Builds the part of the request that says when to run: a result has either `execute_at` or
 * `cron_expression`, not both. A form that yields neither throws, and the message ends up in the
 * dialog. `createSchedule` and `isCreated` both use it, so the times searched for are the times
 * that would be sent.
 */
function timesOf(form: ScheduleFormState): Pick<AgentSchedule, 'schedule_type' | 'execute_at' | 'cron_expression'> {
  const schedule_type = form.scheduleType;
  if (schedule_type === 'one_time') {
    const execute_at = executeAt(form);
    if (!execute_at) throw new Error('Select a date and time.');
    return { schedule_type, execute_at };
  }
  const repetition = buildScheduleCron(form);
  if ('error' in repetition) throw new Error(repetition.error);
  return { schedule_type, cron_expression: repetition.cron };
}

/**
 * Looks for a schedule that is new since the dialog opened and agrees with the form in
 * instruction, timezone and times; name and thread aren't compared. A reported read error is
 * thrown and not answered with false, because false leads to another POST. Without a desktop
 * bridge there is no list to search, and the answer is false.
 */
async function isCreated(slug: string, form: ScheduleFormState, before: readonly string[]): Promise<boolean> {
  const { execute_at = '', cron_expression } = timesOf(form);
  const content = await desktopBridge()?.agents.getEditorTabContent(slug, 'schedules');
  if (content?.schedulesError) throw new Error(content.schedulesError);
  // `Object.is` matters for recurring schedules: they have no moment, so both sides parse to NaN,
  // and `NaN === NaN` is false. Comparing parsed times also lets two spellings of one moment
  // match, such as `09:00Z` and `10:00+01:00` on the same day.
  return (content?.schedules ?? []).some(
    (one) =>
      !before.includes(one.id) &&
      one.instruction.trim() === form.instruction.trim() &&
      one.timezone === form.timezone &&
      one.cron_expression === cron_expression &&
      Object.is(Date.parse(one.execute_at ?? ''), Date.parse(execute_at)),
  );
}

async function createSchedule(slug: string, home: string, form: ScheduleFormState): Promise<void> {
  // Comes before the thread is settled, so that a form without usable times fails before a thread
  // is made for it.
  const times = timesOf(form);
  // The selected thread goes first, then the home thread; only when there is neither is a
  // dedicated one requested.
  const threadId = form.threadId || home || (await desktopBridge()?.agents.ensureDedicatedThread(slug));
  if (!threadId) throw new Error('Could not create a dedicated thread. Is the server running?');
  await apiJson(
    `/api/schedule?agent_slug=${encodeURIComponent(slug)}`,
    jsonRequest('POST', {
      name: form.name || undefined,
      thread_id: threadId,
      history_mode: 'LATEST',
      ...times,
      timezone: form.timezone || 'UTC',
      instruction: form.instruction,
      auto_accepted_plan: true,
    }),
  );
}
