/*
 * Settles one kind for a tool call, which decides its label and how its title is made.
 * resolveToolKind goes from the surest sign to the weakest: the kind meant for display, then a
 * patch or diff in the call itself, then the reported kind, and a guess from name and input only
 * where that is empty or 'other'.
 */
import { type Fields, recordsOf } from '../../../../../shared/values';
import { capitalizeFirst, firstNonEmptyField, type LocalToolCall, parseToolRawInput } from './tool-call';

export const TOOL_KIND_LABELS = new Map([
  ['read', 'Read'],
  ['edit', 'Edit'],
  ['write', 'Write'],
  ['delete', 'Delete'],
  ['execute', 'Run'],
  ['bash', 'Bash'],
  ['command', 'Run'],
  ['terminal', 'Terminal'],
  ['search', 'Search'],
  ['web', 'Web'],
  ['fetch', 'Fetch'],
  ['agent', 'Agent'],
  ['think', 'Think'],
  ['move', 'Move'],
  ['other', 'Tool'],
]);

/** Their titles are file paths. */
export const FILE_TOOL_KINDS: ReadonlySet<string> = new Set(['read', 'edit', 'write', 'delete']);
export const SHELL_TOOL_KINDS: ReadonlySet<string> = new Set([
  'execute',
  'bash',
  'command',
  'terminal',
  'exec_command',
  'run_command',
  'shell',
]);

/**
 * An unlisted kind is spelled out, so 'custom_tool' becomes 'Custom tool'.
 */
export const toolKindLabel = (kind: string | undefined): string =>
  kind ? (TOOL_KIND_LABELS.get(kind) ?? capitalizeFirst(kind).replaceAll('_', ' ')) : 'Tool';

const patchTextOf = (input: Fields) => [input.patchText, input.patch_text].find((t) => typeof t === 'string');

export const isApplyPatchToolCall = (kind: string, name: string, rawInput: unknown): boolean =>
  (kind === 'other' || kind === '') &&
  /apply|patch/i.test(name) &&
  patchTextOf(parseToolRawInput(rawInput)) !== undefined;

export const diffContentPaths = (content: unknown): string[] =>
  recordsOf(content).flatMap(({ type, path }) =>
    type === 'diff' && typeof path === 'string' && path.trim() ? [path.trim()] : [],
  );

/** What agents of different makers call by different names, told by the name of the tool and its input. */
function guessKind(name: string, input: Fields): string {
  const has = (...fields: string[]) => firstNonEmptyField(input, fields) !== undefined;
  if (/^(pwd|ls|exec_command|run_command)$/i.test(name)) return 'execute';
  // 'Edit src/a.ts' gives 'edit', while a bare 'Edit' goes on to the tests below.
  const fileWord = /^(edit|write|delete)\s+\S/i.exec(name)?.[1];
  if (fileWord) return fileWord.toLowerCase();
  // Looked for before file paths, since a search may name a file as well: pattern with file_path
  // is 'search', not 'read'.
  if (/search/i.test(name) || has('query', 'pattern')) return 'search';
  if (/fetch|open/i.test(name) || has('url')) return 'fetch';
  if (has('file_path', 'filePath')) return 'read';
  if (/bash|terminal/i.test(name) || has('command')) return 'execute';
  return 'other';
}

export function resolveToolKind({ name, kind, rawInput, content, displayKind }: LocalToolCall): string {
  if (displayKind) return displayKind;
  if (isApplyPatchToolCall(kind, name, rawInput) || diffContentPaths(content).length) return 'edit';
  // All shell names become 'execute', so a call reported as 'bash' is labelled Run.
  if (SHELL_TOOL_KINDS.has(kind)) return 'execute';
  return kind && kind !== 'other' ? kind : guessKind(name, parseToolRawInput(rawInput));
}
