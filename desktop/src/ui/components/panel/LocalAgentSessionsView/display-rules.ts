/*
 * Turns the raw values of a session, its transcript and its permission options into icons, glyphs,
 * classes, labels and order, without state or side effects. Modes and option kinds are open
 * strings, so their lookups end in a fallback, while statuses and roles are closed sets whose
 * tables must have an entry for each member. Options are meant to be sorted first and labelled
 * after, since the labels come back by index in the order given.
 */
import {
  Bot,
  Eye,
  FilePenLine,
  Hand,
  ListTodo,
  LockOpen,
  type LucideIcon,
  ShieldBan,
  ShieldOff,
  SlidersHorizontal,
} from 'lucide-react';
import type {
  LocalAgentPermissionOption,
  LocalAgentSession,
  LocalAgentStatus,
} from '../../../store/usePanelStore/types';
import type { TranscriptRole } from '../../conversation/tools/local-agent';

/**
 * The first match wins, so order matters: "don't ask" has to meet its own pattern before the one
 * for "ask", and "read-plan" counts as a plan because that stands above "read".
 */
const modeIcons: [RegExp, LucideIcon][] = [
  [/bypass/, ShieldOff],
  [/full/, LockOpen],
  [/plan/, ListTodo],
  [/accept/, FilePenLine],
  [/read/, Eye],
  [/don'?t/, ShieldBan],
  [/default|ask/, Hand],
  [/\bagent\b/, Bot],
];

/** Agents name their modes as they like; the first word that is known decides. */
export function localAgentModeIcon(name = '', id = ''): LucideIcon {
  // Id and name are searched as one text; which of them holds the word makes no difference, only
  // the place of the pattern in the table.
  const words = `${id} ${name}`.toLowerCase();
  return modeIcons.find(([known]) => known.test(words))?.[1] ?? SlidersHorizontal;
}

const statusClasses: Record<LocalAgentStatus, string> = {
  starting: 'text-success',
  running: 'text-success',
  completed: 'text-ink-500',
  cancelled: 'text-warning',
  failed: 'text-error',
};
export const localAgentStatusClass = (status: LocalAgentStatus): string => statusClasses[status];

const roleGlyphs: Record<TranscriptRole, string> = { user: '❯', assistant: '●', error: '⚠', system: '✻' };
export const transcriptRoleGlyph = (role: TranscriptRole): string => roleGlyphs[role];

/** What the agent says needs no mark; a dot only keeps its lines in row with the others. */
export const transcriptGlyphClass = (role: TranscriptRole): string =>
  role === 'assistant' ? 'text-[7px] text-ink-400' : '';

const roleClasses: Record<TranscriptRole, string> = {
  user: 'text-accent',
  assistant: 'text-ink-800',
  error: 'text-error',
  system: 'text-ink-500',
};
export const transcriptRoleClass = (role: TranscriptRole): string => roleClasses[role];

/**
 * An empty string means that there is nothing to mark, and the tool line then leaves the glyph
 * out.
 */
export const toolStatusGlyph = (status: string | undefined): string =>
  status === 'failed' ? '✗' : status === 'in_progress' ? '…' : '';

/**
 * An unknown or absent status shows the empty box, as an entry not yet begun would.
 */
export const planEntryGlyph = (status: string | undefined): string =>
  status === 'completed' ? '☑' : status === 'in_progress' ? '◐' : '☐';

export const localAgentName = ({ agent }: LocalAgentSession): string => agent || 'local agent';

export const localAgentPathLabel = ({ cwd }: LocalAgentSession): string => cwd || 'workspace path unavailable';

export function localAgentInfoRows(session: LocalAgentSession, machine?: string): [label: string, value: string][] {
  const rows: [string, string | undefined][] = [
    ['Agent', localAgentName(session)],
    ['Status', session.status],
    ['Path', session.cwd],
    ['Machine', machine],
    ['Session ID', session.localSessionId],
  ];
  // Drops empty strings as well as undefined, so no label stands without a value.
  return rows.filter((row): row is [string, string] => Boolean(row[1]));
}

/** Several transcripts share the panel; one alone is as high as it is. */
export function stackedPaneHeightClass(cardCount: number): string {
  if (cardCount <= 1) return '';
  // Two cards get h-56 each, three h-44, and four or more h-36.
  return { 2: 'h-56', 3: 'h-44' }[cardCount] ?? 'h-36';
}

const optionLabels: Readonly<Record<string, string>> = {
  allow_always: 'Always allow',
  allow_once: 'Yes',
  reject_once: 'No',
  reject_always: 'No',
  reject: 'No',
};

/**
 * `hasOwn` keeps a kind such as "toString" from finding an inherited member. An unknown kind shows
 * the agent's label, or the id if that is empty.
 */
export const permissionOptionLabel = ({ kind, label, id }: LocalAgentPermissionOption): string =>
  (Object.hasOwn(optionLabels, kind) && optionLabels[kind]) || label || id;

/** Where two would read alike, the agent's own words tell them apart. */
export function permissionOptionLabels(options: readonly LocalAgentPermissionOption[]): string[] {
  const labels = options.map(permissionOptionLabel);
  // First and last index are the same only for a label that occurs once.
  const isAlone = (label: string) => labels.indexOf(label) === labels.lastIndexOf(label);
  return options.map(({ label, id }, index) => {
    const plain = labels[index]!;
    // Two options of kind 'allow_once' labelled "No" and "This folder" both start as "Yes" and
    // become "Yes: No" and "Yes: This folder". One whose own label equals the plain word stays as
    // it is, so "No" never becomes "No: No".
    return isAlone(plain) || plain === (label || id) ? plain : `${plain}: ${label || id}`;
  });
}

/** What allows comes first, what allows for good second. */
export function permissionOptionRank({ kind, isAllow }: LocalAgentPermissionOption): 0 | 1 | 2 {
  // Has to come before the check of `isAllow`, which would put a lasting permission at rank 0
  // beside the single ones.
  if (kind === 'allow_always') return 1;
  return isAllow || kind === 'allow_once' ? 0 : 2;
}

/**
 * `toSorted` leaves the caller's array alone and is stable: options of equal rank keep the agent's
 * order.
 */
export const sortPermissionOptions = (options: readonly LocalAgentPermissionOption[]): LocalAgentPermissionOption[] =>
  options.toSorted((a, b) => permissionOptionRank(a) - permissionOptionRank(b));
