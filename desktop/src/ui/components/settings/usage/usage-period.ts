/**
 * Defines the periods on offer and turns a chosen key into the timestamp at which it starts. The
 * table is the single source: the key type is derived from it, so the lookup finds an entry for
 * every typed key. A null `days` means no lower limit and yields undefined.
 */
export const USAGE_PERIODS = [
  { key: '24h', label: '24h', title: 'Last 24 hours', days: 1 },
  { key: '3d', label: '3 days', title: 'Last 3 days', days: 3 },
  { key: '7d', label: '7 days', title: 'Last 7 days', days: 7 },
  { key: 'all', label: 'All', title: 'All time', days: null },
] as const;

export type UsagePeriod = (typeof USAGE_PERIODS)[number]['key'];

export const usagePeriod = (key: UsagePeriod) => USAGE_PERIODS.find((period) => period.key === key)!;

/** Whole days back from now; nothing for all time. */
export function usagePeriodSince(key: UsagePeriod): string | undefined {
  const { days } = usagePeriod(key);
  if (days === null) return undefined;
  const start = new Date();
  // Counts calendar days and rolls over months: 7 days before 3 March in a common year is 24
  // February.
  start.setDate(start.getDate() - days);
  return start.toISOString();
}
