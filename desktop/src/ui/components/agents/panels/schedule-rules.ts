/** How a schedule is told to the service, and to people. */
import type { AgentSchedule } from '../../../../shared/types';
import { formatCount } from '../../../lib/format';

export interface ScheduleFormState {
  name: string;
  instruction: string;
  scheduleType: 'one_time' | 'recurring';
  /** "2027", "01" to "12" and "01" to "31"; empty until they are chosen. */
  year: string;
  month: string;
  day: string;
  hour: string;
  minute: string;
  intervalValue: number | null;
  intervalUnit: 'minutes' | 'hours';
  /** "09:00"; both or neither. */
  windowStart: string;
  windowEnd: string;
  timezone: string;
  /** Empty for the agent's home thread. */
  threadId: string;
}

export const SCHEDULE_FORM_DEFAULTS: ScheduleFormState = {
  name: '',
  instruction: '',
  scheduleType: 'one_time',
  ...{ year: '', month: '', day: '', hour: '', minute: '' },
  intervalValue: 60,
  intervalUnit: 'minutes',
  ...{ windowStart: '', windowEnd: '' },
  timezone: 'UTC',
  threadId: '',
};

export const padTwoDigits = (number: number): string => String(number).padStart(2, '0');

export const daysOfMonth = (year: string, month: string): number =>
  month ? new Date(Date.UTC(Number(year) || 2024, Number(month), 0)).getUTCDate() : 31;

/** With another month or year, the day stays one that exists. */
export function withDate(form: ScheduleFormState, patch: Partial<ScheduleFormState>): ScheduleFormState {
  const next = { ...form, ...patch };
  const last = daysOfMonth(next.year, next.month);
  return Number(next.day) > last ? { ...next, day: padTwoDigits(last) } : next;
}

/** How far the clocks of a time zone are ahead of UTC at a moment, in milliseconds. */
function zoneOffset(instant: number, timeZone: string): number {
  const format = new Intl.DateTimeFormat('en-US', {
    ...{ timeZone, hourCycle: 'h23', year: 'numeric', month: 'numeric', day: 'numeric' },
    ...{ hour: 'numeric', minute: 'numeric', second: 'numeric' },
  });
  const part = Object.fromEntries(format.formatToParts(instant).map(({ type, value }) => [type, Number(value)]));
  return Date.UTC(part.year!, part.month! - 1, part.day, part.hour, part.minute, part.second) - instant;
}

const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * The moment at which the clocks of the chosen zone show the chosen time, the first where they show it twice. A time
 * that they leave out comes as much later as they are put forward.
 */
export function executeAt({ year, month, day, hour, minute, timezone }: ScheduleFormState): string | undefined {
  if (!year || !month || !day || !hour || !minute) return undefined;
  const shown = Date.UTC(Number(year), Number(month) - 1, Number(day), Number(hour), Number(minute));
  const [before, after] = [-DAY_MS, DAY_MS].map((away) => shown - zoneOffset(shown + away, timezone)) as [
    number,
    number,
  ];
  const isShown = (moment: number) => moment + zoneOffset(moment, timezone) === shown;
  return new Date(!isShown(before) && isShown(after) ? after : before).toISOString();
}

/** The cron expression of a repeated schedule, or why there is none. */
export function buildScheduleCron(form: ScheduleFormState): { cron: string } | { error: string } {
  const { windowStart, windowEnd } = form;
  const value = Math.max(1, Math.trunc(form.intervalValue ?? 0));
  const isWhole = form.intervalUnit === 'hours' || value % 60 === 0;
  const step = isWhole && form.intervalUnit === 'minutes' ? value / 60 : value;
  const hasWindow = windowStart !== '' || windowEnd !== '';
  const hours = [windowStart, windowEnd].map((time) =>
    Number(/^([01]?\d|2[0-3]):00$/.exec(time.trim())?.[1] ?? Number.NaN),
  );
  const [from, to] = hours as [number, number];
  if (hasWindow && !(from < to)) {
    return { error: 'Invalid schedule window. Use whole hours (e.g. 09:00–17:00).' };
  }
  // Each hour, or each day, begins anew with the count.
  if (!isWhole && 60 % step !== 0) return { error: 'Choose minutes that divide an hour, such as 5, 15 or 30.' };
  if (isWhole && (hasWindow ? step > to - from : 24 % step !== 0)) {
    return {
      error: hasWindow
        ? 'Choose fewer hours than the window has.'
        : 'Choose hours that divide a day, such as 2, 6 or 12.',
    };
  }
  const range = `${from}-${to}`;
  if (isWhole) return { cron: `0 ${hasWindow ? range : '*'}/${step} * * *` };
  return { cron: `*/${step} ${hasWindow ? range : '*'} * * *` };
}

export const canSubmit = (form: ScheduleFormState): boolean =>
  form.instruction.trim() !== '' &&
  (form.scheduleType === 'one_time'
    ? executeAt(form) !== undefined
    : (form.intervalValue ?? 0) > 0 && (form.windowStart === '') === (form.windowEnd === ''));

/** A time as the clocks of a zone show it; without one, those of this computer. */
export function formatScheduleTime(time: string | undefined, timeZone?: string): string {
  const date = new Date(time ?? '');
  if (Number.isNaN(date.getTime())) return time || '-';
  try {
    return date.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short', timeZone });
  } catch {
    return date.toLocaleString();
  }
}

export function describeSchedule({ schedule_type, execute_at, cron_expression = '', timezone }: AgentSchedule): string {
  if (schedule_type === 'one_time') {
    return execute_at ? `Execute at ${formatScheduleTime(execute_at, timezone)}` : 'Execute once';
  }
  const fields =
    /^\*\/(?<minutes>\d+) (?:\*|(?<from>\d+)-(?<to>\d+)) \* \* \*$/.exec(cron_expression) ??
    /^0 (?:\*|(?<from>\d+)-(?<to>\d+))\/(?<hours>\d+) \* \* \*$/.exec(cron_expression);
  if (!fields?.groups) return 'Custom schedule';
  const { minutes, hours, from, to } = fields.groups;
  const every = `Every ${minutes ? formatCount(Number(minutes), 'minute') : formatCount(Number(hours), 'hour')}`;
  return from ? `${every} between ${padTwoDigits(Number(from))}:00–${padTwoDigits(Number(to))}:00` : every;
}
