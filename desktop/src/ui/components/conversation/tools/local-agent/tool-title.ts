/*
 * Finds the words that stand beside a call's kind label. toolCallTitle sends file kinds to
 * fileToolTitle, which gathers paths from input, diffs and titles; for other kinds a title meant
 * for display wins over anything read from the input. cleanToolTitle runs on the result
 * afterwards, and may leave it empty where it would only repeat the label.
 */
import { recordsOf } from '../../../../../shared/values';
import { textMember } from '../values';
import { capitalizeFirst, firstNonEmptyField, type LocalToolCall, parseToolRawInput } from './tool-call';
import { diffContentPaths, FILE_TOOL_KINDS, isApplyPatchToolCall, SHELL_TOOL_KINDS, toolKindLabel } from './tool-kinds';
import {
  dedupePaths,
  patchFilePaths,
  shortenToolTitlePaths,
  stripToolKindPrefix,
  titlePathCandidates,
} from './tool-paths';

/**
 * 61 characters become 57 and three dots, so the result never exceeds 60.
 */
const cut = (text: string | undefined): string | undefined =>
  text && text.length > 60 ? `${text.slice(0, 57)}...` : text;

function joinPaths(paths: readonly string[]): string {
  const more = paths.length > 2 ? ` (+${paths.length - 2} more)` : '';
  return paths.slice(0, 2).join(', ') + more;
}

export function fileToolTitle(call: LocalToolCall, kind: string, cwd?: string): string {
  const { name, rawInput, content, displayTitle = '', displaySummary = '' } = call;
  // The order decides which form of a path survives, as dedupePaths drops later ones with the same
  // file name: '/x/a/notes.md' from the input wins over 'b/notes.md' from the title.
  const paths = dedupePaths([
    firstNonEmptyField(parseToolRawInput(rawInput), ['file_path', 'filePath', 'path']) ?? '',
    ...diffContentPaths(content),
    ...[displayTitle, displaySummary, name].flatMap((title) => titlePathCandidates(kind, title)),
  ]);
  if (paths.length) return joinPaths(paths.map((path) => shortenToolTitlePaths(path, kind, cwd)));
  return shortenToolTitlePaths(stripToolKindPrefix(kind, capitalizeFirst(name)), kind, cwd);
}

/** What a tool call is about, in one line. */
export function toolCallTitle(call: LocalToolCall, kind: string, cwd?: string): string {
  if (FILE_TOOL_KINDS.has(kind)) return fileToolTitle(call, kind, cwd);
  const { name, displayTitle, displaySummary } = call;
  const shown = displayTitle ?? displaySummary;
  if (shown) return shown;

  const input = parseToolRawInput(call.rawInput);
  const field = (key: string) => textMember(input, key);
  const title = capitalizeFirst(name);
  // A name that starts with 'tool' says nothing to the user, so search and fetch fall back to an
  // empty title instead.
  const ownTitle = /^tool/i.test(name) ? '' : title;
  // Within buildToolSpec a patch gets here only if displayKind names a non-file kind; otherwise it
  // counts as 'edit' and is handled above.
  if (isApplyPatchToolCall(call.kind, name, input)) {
    return joinPaths(patchFilePaths(firstNonEmptyField(input, ['patchText', 'patch_text']) ?? '')) || 'apply_patch';
  }
  if (SHELL_TOOL_KINDS.has(kind)) return field('description') ?? cut(field('command')) ?? title;
  if (kind === 'agent') return field('skill') ?? cut(field('description')) ?? field('subagent_type') ?? title;
  if (kind === 'search') {
    const pattern = field('pattern') ?? field('query');
    if (!pattern) return ownTitle;
    // The first that is given wins, so glob goes before type, as in 'Grep "foo" (glob: *.ts)'.
    const filter = ['glob', 'type'].find(field);
    return `${title || 'Search'} "${pattern}"${filter ? ` (${filter}: ${field(filter)})` : ''}`;
  }
  if (kind === 'fetch' || kind === 'web') {
    return cut([field('url'), field('query')].find((text) => text && text !== 'undefined')) ?? ownTitle;
  }
  if (/^skill$/i.test(name) && field('skill')) return field('skill')!;
  if (/^todowrite$/i.test(name)) return todoTitle(input.todos);
  return name;
}

function todoTitle(todos: unknown): string {
  const items = recordsOf(todos);
  if (!items.length) return 'Todo list';
  const count = (status: string) => items.filter((item) => item.status === status).length;
  const active = count('in_progress');
  return `Todo list (${count('completed')}/${items.length} done${active ? `, ${active} active` : ''})`;
}

/** Leaves out what the kind's label beside the title says already. */
export function cleanToolTitle(kind: string, title: string): string {
  const trimmed = title.trim();
  if ([kind.toLowerCase(), toolKindLabel(kind).toLowerCase()].includes(trimmed.toLowerCase())) return '';
  // A tool called Search gives 'Search "foo"', of which only '"foo"' remains beside the label
  // Search.
  return kind === 'search' && /^search ".*"$/is.test(trimmed) ? trimmed.slice('search '.length) : trimmed;
}
