/*
 * Checks how a schedule form becomes a moment or a cron expression, and how that expression is put
 * into words. Each case patches the default form, so what it leaves out is UTC, 60 minutes and no
 * window. The time cases cover zones and clock changes; the cron cases cover accepted intervals,
 * their description and the refused ones.
 */
import { expect, test } from 'vitest';
import type { AgentSchedule } from '../../../../shared/types';
import {
  buildScheduleCron,
  describeSchedule,
  executeAt,
  SCHEDULE_FORM_DEFAULTS,
  type ScheduleFormState,
  withDate,
} from './schedule-rules';

const form = (patch: Partial<ScheduleFormState>): ScheduleFormState => ({ ...SCHEDULE_FORM_DEFAULTS, ...patch });

// Nine in the morning is midnight UTC in Tokyo, nine hours ahead, and 03:30 in Kolkata, five and a
// half ahead. Lisbon must already count with its summer hour, hence 08:00.
test('a time counts in the chosen zone, whatever this computer shows', () => {
  const morning = { year: '2027', month: '03', day: '28', hour: '09', minute: '00' };
  const cases = {
    'Asia/Tokyo': '2027-03-28T00:00:00.000Z',
    // The clocks were put forward in this very night.
    'Europe/Lisbon': '2027-03-28T08:00:00.000Z',
    'America/New_York': '2027-03-28T13:00:00.000Z',
    'Asia/Kolkata': '2027-03-28T03:30:00.000Z',
  };
  for (const [timezone, instant] of Object.entries(cases))
    expect(executeAt(form({ ...morning, timezone }))).toBe(instant);
  // One missing part is enough for there to be no moment.
  expect(executeAt(form({ ...morning, year: '' }))).toBeUndefined();
});

// For the skipped 02:30 in New York, the earlier offset of -5 hours gives 07:30 UTC, which the
// clocks show as 03:30. For the doubled 01:30, the earlier offset of -4 gives 05:30 UTC, the first
// of the two.
test.each([
  // Left out as the clocks are put forward, and shown twice as they are put back.
  ['Europe/Lisbon', '2027-03-28 01:30', '2027-03-28T01:30:00.000Z'],
  ['Europe/Lisbon', '2027-10-31 01:30', '2027-10-31T00:30:00.000Z'],
  ['America/New_York', '2027-03-14 02:30', '2027-03-14T07:30:00.000Z'],
  ['America/New_York', '2027-11-07 01:30', '2027-11-07T05:30:00.000Z'],
  ['Asia/Tokyo', '2027-03-28 01:30', '2027-03-27T16:30:00.000Z'],
])('in %s, %s is %s', (timezone, time, instant) => {
  const [year, month, day, hour, minute] = time.split(/[- :]/);
  expect(executeAt(form({ year, month, day, hour, minute, timezone }))).toBe(instant);
});

// The day is cut to the last of the new month, whether the month changes or the year takes the
// 29th away.
test('a date stays one that exists', () => {
  const january = form({ year: '2027', month: '01', day: '31' });
  expect(withDate(january, { month: '02' }).day).toBe('28');
  expect(withDate(form({ year: '2028', month: '02', day: '29' }), { year: '2029' }).day).toBe('28');
});

// Sixty minutes turn into an hourly step, and 2.7 is cut to 2.
test.each<[Partial<ScheduleFormState>, string, string]>([
  [{ intervalValue: 15 }, '*/15 * * * *', 'Every 15 minutes'],
  [{ intervalValue: 60 }, '0 */1 * * *', 'Every 1 hour'],
  [{ intervalValue: 2.7, intervalUnit: 'hours' }, '0 */2 * * *', 'Every 2 hours'],
  [
    { intervalValue: 30, windowStart: '09:00', windowEnd: '17:00' },
    '*/30 9-17 * * *',
    'Every 30 minutes between 09:00–17:00',
  ],
  [
    { intervalValue: 2, intervalUnit: 'hours', windowStart: '09:00', windowEnd: '17:00' },
    '0 9-17/2 * * *',
    'Every 2 hours between 09:00–17:00',
  ],
])('%o repeats as it reads', (patch, cron, text) => {
  expect(buildScheduleCron(form(patch))).toEqual({ cron });
  // The text is made from the cron expression alone, so this also proves that the built
  // expressions can be read back.
  expect(describeSchedule({ schedule_type: 'recurring', cron_expression: cron } as AgentSchedule)).toBe(text);
});

// Cron counts afresh each hour and each day: a step of 45 would run at minutes 0 and 45, then at 0
// again. 90 minutes and 30 hours fit neither count; the windows fail for a half hour and for
// ending before they begin.
test.each([
  { intervalValue: 45 },
  { intervalValue: 90 },
  { intervalValue: 30, intervalUnit: 'hours' },
  { intervalValue: 30, windowStart: '09:00', windowEnd: '17:30' },
  { intervalValue: 30, windowStart: '17:00', windowEnd: '09:00' },
] as Partial<ScheduleFormState>[])('%o is refused before it would run at other times', (patch) => {
  expect(buildScheduleCron(form(patch))).toHaveProperty('error');
});
