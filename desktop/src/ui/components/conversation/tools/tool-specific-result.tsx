/** Results of the agent's own tools, each in the form that reads best. */
import type { ReactNode } from 'react';
import { type Fields, recordsOf } from '../../../../shared/values';
import { redactSecrets } from '../../../lib/redact';
import { OutputBlock } from './OutputBlock';
import { parseTaskOutputText } from './task-output';
import { describeUiControlAction, describeUiPanelAction, type UiActionText } from './ui-actions';
import { asRecord, parseJsonText, prettyJson, textMember } from './values';

/**
 * Undefined says that the text or input doesn't fit this form, the same answer that a tool without
 * a renderer gets.
 */
type Render = (text: string, input: Fields | undefined) => ReactNode | undefined;

const Strong = ({ children }: { children: ReactNode }) => <p className="font-medium text-ink-800">{children}</p>;

const Stack = ({ children }: { children: ReactNode }) => <div className="flex flex-col gap-1">{children}</div>;

/**
 * Text that isn't a JSON object or array, or that is cut off like `{"a": `, comes back unchanged,
 * so a broken record can still be read.
 */
const jsonOrText = (text: string): string => {
  const parsed = parseJsonText(text);
  return parsed === undefined ? text : prettyJson(parsed);
};

/**
 * Renders nothing for an empty text, so callers may pass '' without a test of their own.
 */
const Output = ({ text, label, size }: { text: string; label: string; size?: 'small' | 'medium' }) =>
  text ? <OutputBlock label={label} lines={text.split('\n')} size={size ?? 'medium'} /> : null;

/** The rows whose value isn't blank; nothing when none is left. */
export function labeledRows(pairs: readonly (readonly [label: string, value: string | undefined])[]): ReactNode {
  // A value of spaces counts as blank, but a kept value is shown untrimmed. Labels double as React
  // keys and so must differ within one call.
  const rows = pairs.filter(([, value]) => value?.trim());
  if (!rows.length) return null;
  return rows.map(([label, value]) => (
    <p key={label}>
      <span className="text-ink-500">{label}:</span> {value}
    </p>
  ));
}

/**
 * The detail lines serve as their own keys, so they must differ within one action.
 */
const ActionText = ({ title, details = [] }: UiActionText) => (
  <>
    <Strong>{title}</Strong>
    {details.map((line) => (
      <p key={line}>{line}</p>
    ))}
  </>
);

/**
 * Keyed by unknown so that an unchecked status can be looked up directly; one that isn't listed,
 * or is missing, is shown as `[ ]`.
 */
const TASK_MARKS = new Map<unknown, string>([
  ['completed', '[x]'],
  ['in_progress', '[~]'],
]);

/**
 * Draws the list from the call's input and ignores the answer's text. An item without a subject is
 * named by its place: the second becomes `Task 2`.
 */
const taskList: Render = (_text, input) => {
  const items = recordsOf(input?.items);
  if (!items.length) return undefined;
  return (
    <Stack>
      <Strong>Updated task list</Strong>
      <p className="text-ink-500">Tasks panel refreshed</p>
      <ul>
        {items.map((item, index) => (
          <li key={index}>
            <span className="font-mono text-sm">{TASK_MARKS.get(item.status) ?? '[ ]'}</span>{' '}
            {textMember(item, 'subject') ?? `Task ${index + 1}`}
          </li>
        ))}
      </ul>
    </Stack>
  );
};

/**
 * The first line that isn't blank is the heading, and the others lose a leading dash: `Jobs`, an
 * empty line and `- daily` give the heading `Jobs` and one line `daily`. A blank text gives
 * undefined.
 */
const schedule: Render = (text) => {
  const [heading, ...lines] = text.split('\n').filter((line) => line.trim());
  if (heading === undefined) return undefined;
  return (
    <Stack>
      <Strong>{heading}</Strong>
      {lines.map((line, index) => (
        <p key={index}>{line.replace(/^- /, '')}</p>
      ))}
    </Stack>
  );
};

/**
 * The arguments go through `redactSecrets` before they become text; printing `input.args` directly
 * would show a password held in an address. The test against null still lets `{}`, 0 and false be
 * shown as arguments.
 */
const mcpCall: Render = (text, input) => (
  <Stack>
    {labeledRows([
      ['Server', textMember(input, 'server')],
      ['Tool', textMember(input, 'tool')],
      ['Target', textMember(input, 'workspace')],
    ])}
    {input?.args != null && (
      <>
        <p className="text-ink-500">Args:</p>
        <Output label="Args" text={prettyJson(redactSecrets(input.args))} size="small" />
      </>
    )}
    {text && (
      <>
        <p className="text-ink-500">Result:</p>
        <Output label="Result" text={text} />
      </>
    )}
  </Stack>
);

/**
 * Relies on the parser to refuse a text whose first line doesn't begin with `[Task `. A missing
 * output is passed on as '', which draws no block.
 */
const taskOutput: Render = (text) => {
  const parsed = parseTaskOutputText(text);
  if (!parsed) return undefined;
  return (
    <Stack>
      <Strong>{parsed.statusLine}</Strong>
      <Output label="Task output" text={parsed.output ?? ''} />
      {parsed.more && <p className="text-sm text-ink-500">{parsed.more}</p>}
    </Stack>
  );
};

/**
 * Makes a renderer for tools that differ in their heading alone; the heading also labels the
 * output block.
 */
const underHeading =
  (heading: string): Render =>
  (text) => (
    <Stack>
      <Strong>{heading}</Strong>
      <Output label={heading} text={jsonOrText(text)} />
    </Stack>
  );

/**
 * A map finds nothing for a name such as `constructor`, where a plain object would return an
 * inherited member. `satisfies` gives the inline functions their parameter types.
 */
const RENDERERS = new Map<string, Render>(
  Object.entries({
    TodoWrite: taskList,
    SetDefaultWorkspace: (text, input) => (
      <Stack>
        <Strong>Default project updated</Strong>
        <p>{textMember(input, 'workspace') ?? text}</p>
      </Stack>
    ),
    Scheduler: schedule,
    // A single line reads as a sentence; an empty answer or one with a line break, such as a table
    // of rows, gives undefined.
    SQL: (text) => (text && !text.includes('\n') ? <Strong>{text}</Strong> : undefined),
    MCP: mcpCall,
    // Needs the text as well as the input, because a screenshot's size and the number of elements
    // read stand in the result.
    UIControl: (text, input) => (
      <Stack>
        <ActionText {...describeUiControlAction(input, text)} />
        <Output label="Result" text={jsonOrText(text)} />
      </Stack>
    ),
    UIPanel: (text, input) => (
      <Stack>
        <ActionText {...describeUiPanelAction(input)} />
        {text && <p className="whitespace-pre-wrap">{text}</p>}
      </Stack>
    ),
    TaskOutput: taskOutput,
    KillShell: (text) => <Strong>{text}</Strong>,
    Git: underHeading('History search'),
    GetChangeContext: underHeading('Change context'),
    GetMessage: underHeading('Message details'),
    GrepMessages: underHeading('Message search'),
    Sqlite: underHeading('Local conversation query'),
  } satisfies Record<string, Render>),
);

/**
 * An input that isn't a record reaches the renderer as undefined, so renderers read its members
 * with `?.` or `textMember`.
 */
export const renderToolSpecificResult = (toolName: string, text: string, input: unknown): ReactNode | undefined =>
  RENDERERS.get(toolName)?.(text, asRecord(input));
