/*
 * Shows the result of one tool call in the first form that fits: command output, a diff, an error
 * text, a rendering made for the tool, or folded text. Structured output found in display takes
 * part in nearly every choice, and content is used where it has nothing to offer. The fold of the
 * text form is the one state held here.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { TextLines } from '../../shared/TextLines';
import { MarkdownContent } from '../../viewer/MarkdownContent';
import { DiffView } from '../DiffView';
import { FoldButton } from './FoldButton';
import { OutputBlock } from './OutputBlock';
import { extractTagText, looksLikeMarkdown } from './text';
import { type ToolActivityOutput, toolActivityDisplay } from './tool-activity';
import { renderToolSpecificResult } from './tool-specific-result';

export const RESULT_PREVIEW_LINES = 3;
/** Beyond this a text is shown as it stands: formatting it would hold up the page. */
const MARKDOWN_LIMIT = 100_000;

export interface ToolResultBodyProps {
  content: string;
  isError: boolean;
  resultType?: string;
  path?: string;
  unifiedDiff?: string;
  toolName?: string;
  toolInput?: Record<string, unknown> | null;
  display?: unknown;
}

/** What came of a tool call. */
export function ToolResultBody(props: ToolResultBodyProps) {
  const { content, isError, toolName, toolInput } = props;
  const output = useMemo(() => toolActivityDisplay(props.display)?.output, [props.display]);
  // Compared with undefined because exit code 0 is worth showing too. A command output with
  // neither streams nor a code falls through to the forms below.
  if (output?.format === 'command' && (output.stdout || output.stderr || output.exit_code !== undefined)) {
    return <CommandResult output={output} />;
  }

  const diff = diffOf(props, output);
  const errorText = isError ? (extractTagText(content, 'tool_use_error') ?? content) : '';
  const error = errorText && <p className="whitespace-pre-wrap text-error [overflow-wrap:anywhere]">{errorText}</p>;
  if (diff) {
    return (
      <>
        <DiffView {...diff} />
        {error}
      </>
    );
  }
  if (isError) return error;
  // Errors have returned by now, so this renderer is asked only about successful calls without
  // structured output; an empty answer leads on to the text form.
  const specific: ReactNode = toolName && !output && renderToolSpecificResult(toolName, content, toolInput);
  return specific || <TextResult text={output?.content ?? content} isMarkdown={output?.format === 'markdown'} />;
}

function diffOf({ resultType, path, unifiedDiff }: ToolResultBodyProps, output: ToolActivityOutput | undefined) {
  const isDiff = output?.format === 'diff';
  const shownPath = path ?? output?.path;
  const shownDiff = unifiedDiff ?? (isDiff ? output.content : undefined);
  if (!(isDiff || resultType === 'file_edit') || shownPath === undefined || shownDiff === undefined) return undefined;
  return { path: shownPath || 'Changed file', unifiedDiff: shownDiff };
}

const CommandResult = ({ output: { stdout, stderr, exit_code } }: { output: ToolActivityOutput }) => (
  <>
    {stdout && <OutputBlock label="Output" lines={stdout.replace(/\n$/, '').split('\n')} />}
    {stderr && (
      <div>
        <p className="mb-0.5 text-sm text-ink-500">stderr</p>
        <OutputBlock label="stderr" lines={stderr.replace(/\n$/, '').split('\n')} tone="error" />
      </div>
    )}
    {exit_code !== undefined && <p className="text-sm text-ink-500 tabular-nums">exit {exit_code}</p>}
  </>
);

function TextResult({ text, isMarkdown }: { text: string; isMarkdown: boolean }) {
  const [isOpen, setOpen] = useState(false);
  const end = useRef<HTMLDivElement>(null);
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    // The effect also runs on mount, where both values are equal. Without this return every result
    // would scroll itself into view as it appears.
    if (wasOpen.current === isOpen) return;
    wasOpen.current = isOpen;
    end.current?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  }, [isOpen]);

  const lines = useMemo(() => text.split('\n'), [text]);
  // Judged by the whole text, so that folding doesn't switch the format. The length is tested
  // first to spare long texts the search.
  const isFormatted = useMemo(
    () => text.length <= MARKDOWN_LIMIT && (isMarkdown || looksLikeMarkdown(text)),
    [text, isMarkdown],
  );
  // Counted from all lines, open or not, so the button stays there to fold again: 5 lines give 2,
  // while 3 or fewer give no button.
  const hiddenCount = lines.length - RESULT_PREVIEW_LINES;
  const shown = isOpen ? lines : lines.slice(0, RESULT_PREVIEW_LINES);
  return (
    <div>
      {isFormatted ? (
        <MarkdownContent text={shown.join('\n')} compact />
      ) : (
        <div className="whitespace-pre-wrap [overflow-wrap:anywhere]">
          <TextLines lines={shown} />
        </div>
      )}
      {hiddenCount > 0 && (
        <FoldButton isOpen={isOpen} hidden={`${hiddenCount} more lines`} onToggle={() => setOpen(!isOpen)} />
      )}
      <div ref={end} />
    </div>
  );
}
