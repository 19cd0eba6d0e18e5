/** How the service wishes a tool call to be shown: its own title and summary, and the form of the output. */
import { asRecord } from './values';

export const TOOL_ACTIVITY_KINDS = [
  'command',
  'read_file',
  'write_file',
  'edit_file',
  'search',
  'web_search',
  'python',
  'message',
  'generic',
] as const;
const INPUT_FORMATS = ['json', 'text'] as const;
const OUTPUT_FORMATS = ['command', 'diff', 'json', 'markdown', 'text'] as const;

export interface ToolActivityOutput {
  format: (typeof OUTPUT_FORMATS)[number];
  content?: string;
  preview?: string;
  stdout?: string;
  stderr?: string;
  path?: string;
  hidden_line_count?: number;
  exit_code?: number;
}

export interface ToolActivityDisplay {
  version: 1;
  kind: (typeof TOOL_ACTIVITY_KINDS)[number];
  title: string;
  summary?: string;
  status?: 'completed' | 'failed';
  is_error?: boolean;
  input?: { format: (typeof INPUT_FORMATS)[number]; content: string };
  output?: ToolActivityOutput;
}

/**
 * Compares strictly, so a value of another type can't match, and returns the listed entry, which
 * narrows the unknown input to T without a cast.
 */
const oneOf = <T extends string>(values: readonly T[], value: unknown): T | undefined =>
  values.find((known) => known === value);

/** The named members that have the wanted type; the others are left out. */
function pick(record: Record<string, unknown>, type: 'string' | 'number', names: string[]): Record<string, unknown> {
  // Tests the type and not the truth of a value, so an empty `stdout` and an `exit_code` of 0 are
  // kept.
  return Object.fromEntries(names.filter((name) => typeof record[name] === type).map((name) => [name, record[name]]));
}

function parseInput(value: unknown): ToolActivityDisplay['input'] {
  const input = asRecord(value);
  const format = oneOf(INPUT_FORMATS, input?.format);
  // An empty `content` is accepted here, since its type alone is tested; an unknown format drops
  // the whole input.
  return format && typeof input?.content === 'string' ? { format, content: input.content } : undefined;
}

function parseOutput(value: unknown): ToolActivityOutput | undefined {
  const output = asRecord(value);
  const format = oneOf(OUTPUT_FORMATS, output?.format);
  // A known format is enough. With no other usable member the result is just `{ format }`, so
  // readers must expect both `content` and `stdout` to be missing.
  if (!output || !format) return undefined;
  return {
    format,
    ...pick(output, 'string', ['content', 'preview', 'stdout', 'stderr', 'path']),
    ...pick(output, 'number', ['hidden_line_count', 'exit_code']),
  };
}

export function parseToolActivityDisplay(value: unknown): ToolActivityDisplay | undefined {
  const record = asRecord(value);
  const kind = oneOf(TOOL_ACTIVITY_KINDS, record?.kind);
  // These three decide whether the record is used at all. `version` must be the number 1; the text
  // '1' fails.
  if (record?.version !== 1 || typeof record.title !== 'string' || !kind) return undefined;
  // Gives false for a non-text and '' for a blank one. Spreading either below adds no key, so
  // `summary` is absent rather than empty.
  const summary = typeof record.summary === 'string' && record.summary.trim();
  const status = oneOf(['completed', 'failed'] as const, record.status);
  const input = parseInput(record.input);
  const output = parseOutput(record.output);
  return {
    version: 1,
    kind,
    title: record.title.trim() || 'Tool',
    ...(summary && { summary }),
    ...(status && { status }),
    ...(typeof record.is_error === 'boolean' && { is_error: record.is_error }),
    ...(input && { input }),
    ...(output && { output }),
  };
}

/**
 * Takes the whole display value of a tool call and parses its `tool_activity` member; a display
 * that is no record gives undefined.
 */
export const toolActivityDisplay = (display: unknown): ToolActivityDisplay | undefined =>
  parseToolActivityDisplay(asRecord(display)?.tool_activity);
