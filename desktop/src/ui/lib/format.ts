/** Texts for files, machines, paths and times, the same wherever the page shows them. */

/** The lower-case ending of a file name, empty where it has none. */
export function fileExtension(fileName: string): string {
  const pieces = fileName.split('.');
  return pieces.length > 1 ? pieces.at(-1)!.toLowerCase() : '';
}

export function formatFileSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / (1024 * 1024)).toFixed(1)} MB`;
}

/** The last segment of a path of any system; the whole path where that is empty. */
export const fileBaseName = (path: string): string => path.split(/[/\\]/).at(-1) || path;

/** The last two segments of a path. */
export function shortPathLabel(path: string | null | undefined): string | undefined {
  if (!path) return undefined;
  const parts = path.split(/[/\\]+/).filter(Boolean);
  if (!parts.length) return path;
  return parts.length === 1 ? parts[0] : `…/${parts.slice(-2).join('/')}`;
}

/** "studio-3fa9" reads "studio (3fa9)": machine names end in the beginning of the machine's id. */
export function formatMachineLabel(machineName: string | null | undefined): string {
  const name = machineName?.trim() ?? '';
  if (!name) return 'Unknown';
  const [, label, id] = /^(.+)-([0-9a-f]{4,})$/i.exec(name) ?? [];
  return label ? `${label} (${id})` : name;
}

export const THIS_COMPUTER = 'This computer';

/** How a computer is named everywhere: the user's own has one name, whatever the service calls it. */
export const computerLabel = (name: string | null | undefined, machineId: string, localId: string): string =>
  machineId && machineId === localId ? THIS_COMPUTER : formatMachineLabel(name);

/** "1 file", "2 files". */
export const formatCount = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? '' : 's'}`;

type Age = { count: number; unit: 'm' | 'h' | 'd' };

/** Whole minutes, hours or days since a time; nothing under a minute, future times included. */
function ageSince(time: number): Age | null {
  const minutes = Math.floor((Date.now() - time) / 60_000);
  if (!(minutes >= 1)) return null;
  if (minutes < 60) return { count: minutes, unit: 'm' };
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? { count: hours, unit: 'h' } : { count: Math.floor(hours / 24), unit: 'd' };
}

const compact = (age: Age) => `${age.count}${age.unit}`;

export function formatCompactAge(time: number | null | undefined): string {
  if (!time) return '';
  const age = ageSince(time);
  return age ? compact(age) : 'now';
}

export function formatTimeAgo(time: number): string {
  const age = ageSince(time);
  return age ? `${compact(age)} ago` : 'just now';
}

export function formatRelativeTime(time: string, options: { shortDate?: boolean } = {}): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return '';
  const age = ageSince(date.getTime());
  if (!age) return 'just now';
  if (age.unit !== 'd' || age.count < 7) return compact(age);
  return options.shortDate
    ? date.toLocaleDateString(undefined, { month: 'short', day: 'numeric' })
    : date.toLocaleDateString();
}

/** The time of day, as the user's country writes it. */
export const formatMessageTime = (time: string): string => {
  const date = new Date(time);
  const digits = { hour: '2-digit', minute: '2-digit' } as const;
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleTimeString(undefined, digits);
};
