import { type ReactNode, useMemo } from 'react';
import type { ToolDataItem } from '../../../store/useAppStore/types';
import { toolResultText } from '../transcript';
import { LiveOutputBlock } from './LiveOutputBlock';
import { MessageNotice } from './MessageNotice';
import { ToolResultBody } from './ToolResultBody';

interface ToolCardBodyProps {
  id: string;
  items: readonly ToolDataItem[];
  toolName: string;
  toolInput: Record<string, unknown> | null | undefined;
}

/** Live output, notices and the result, in the order in which they came. */
export function ToolCardBody({ id, items, toolName, toolInput }: ToolCardBodyProps) {
  const views = useMemo(() => bodyViews(items, toolName, toolInput), [items, toolName, toolInput]);
  return (
    <div id={id} className="flex animate-appear flex-col gap-2 pt-1 pb-2 pl-5.5 text-base text-ink-700">
      {views}
    </div>
  );
}

function bodyViews(
  items: readonly ToolDataItem[],
  toolName: string,
  toolInput: ToolCardBodyProps['toolInput'],
): ReactNode[] {
  const views: ReactNode[] = [];
  let output: string[] = [];
  const endOutput = () => {
    if (output.length) views.push(<LiveOutputBlock key={`output-${views.length}`} lines={output} />);
    output = [];
  };
  for (const item of items) {
    if (item.type === 'progress') {
      if (typeof item.content === 'string') output = output.concat(item.content.split('\n'));
      continue;
    }
    endOutput();
    if (item.type === 'message') views.push(<MessageNotice key={`message-${views.length}`} text={item.text} />);
    if (item.type === 'result') {
      const { content, is_error = false, result_type, path, unified_diff, display } = item.content;
      views.push(
        <ToolResultBody
          key={`result-${views.length}`}
          content={toolResultText(content)}
          isError={is_error}
          resultType={result_type}
          path={path}
          unifiedDiff={unified_diff}
          display={display}
          toolName={toolName}
          toolInput={toolInput}
        />,
      );
    }
  }
  endOutput();
  return views;
}
