const MINUTE = 60_000;
const DAY = 24 * 60;

/** The age of something in one word; empty for a time that can't be read. */
export function formatRelativeShort(time: number | string): string {
  const since = Date.now() - new Date(time).getTime();
  if (Number.isNaN(since)) return '';
  if (since < 0) return 'just now';
  const minutes = Math.floor(since / MINUTE);
  const days = Math.floor(minutes / DAY);
  if (minutes < 1) return 'now';
  if (minutes < 60) return `${minutes}m`;
  if (days < 1) return `${Math.floor(minutes / 60)}h`;
  if (days < 7) return `${days}d`;
  return days < 35 ? `${Math.floor(days / 7)}w` : `${Math.floor(days / 30)}mo`;
}
