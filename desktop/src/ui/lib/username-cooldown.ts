/** A user name and an agent's handle may change once in thirty days. */
export const USERNAME_CHANGE_COOLDOWN_DAYS = 30;

export function nextUsernameChangeDate(lastChangedAt: string | null | undefined): Date | null {
  // A missing or empty value becomes NaN on purpose: `new Date(null)` would be the valid date 1
  // January 1970.
  const date = new Date(lastChangedAt || Number.NaN);
  if (Number.isNaN(date.getTime())) return null;
  // `setUTCDate` carries over into the next month: 15 January plus 30 is day 45, hence 14
  // February. Counting in UTC keeps daylight saving from shifting the hour.
  date.setUTCDate(date.getUTCDate() + USERNAME_CHANGE_COOLDOWN_DAYS);
  return date;
}

export function isUsernameChangeLocked(lastChangedAt: string | null | undefined, now = new Date()): boolean {
  const next = nextUsernameChangeDate(lastChangedAt);
  // The end is exclusive: at the very instant of `next` the name is free again.
  return next !== null && now < next;
}

export const nextUsernameChangeLabel = (lastChangedAt: string | null | undefined): string | null =>
  nextUsernameChangeDate(lastChangedAt)?.toLocaleDateString(undefined, {
    year: 'numeric',
    month: 'short',
    day: 'numeric',
  }) ?? null;

export function usernameChangeCooldownText(lastChangedAt: string | null | undefined): string {
  const label = nextUsernameChangeLabel(lastChangedAt);
  return label
    ? `You can change this only once every 30 days. Next change: ${label}.`
    : 'You can change this only once every 30 days after saving.';
}
