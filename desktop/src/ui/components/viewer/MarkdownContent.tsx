import { memo, type ReactNode, useEffect, useMemo, useState } from 'react';
import Markdown from 'react-markdown';
import { reportHandled } from '../../../shared/report-handled';
import { BreakableText } from '../shared/BreakableText';
import { mergeClassNames } from '../shared/mergeClassNames';
import { elements } from './markdown/elements';
import { isHugeTable, withinTime } from './markdown/limits';
import './markdown/markdown.css';
import { pipelineFor } from './markdown/pipeline';
import { type MarkdownBlock, splitBlocks } from './markdown/split-blocks';

export { isLocalPathText } from './markdown/elements';

export interface MarkdownContentProps {
  /** Any value; shown as its text. */
  text: unknown;
  /** Small type and margins, for cards. */
  compact?: boolean;
  /** Code without ground or frame. */
  flatCode?: boolean;
  /** For dark grounds. */
  inverted?: boolean;
  /** For texts of any length: drawn from the top on, in steps between which the page answers. */
  gradual?: boolean;
}

/** Text from agents and documents, drawn as what its Markdown means. */
export const MarkdownContent = memo(function MarkdownContent(props: MarkdownContentProps) {
  const { text, compact = false, flatCode = false, inverted = false, gradual = false } = props;
  const source = String(text ?? '');
  const blocks = useMemo(() => splitBlocks(source), [source]);
  const drawnCount = useStepwise(blocks.length, gradual);
  if (!source) return null;
  return (
    <div className={mergeClassNames('markdown', { compact, inverted, 'flat-code': flatCode })}>
      {blocks.slice(0, drawnCount).map((block, index) => (
        <Block key={index} {...block} />
      ))}
    </div>
  );
});

const BLOCKS_A_STEP = 40;

/** How many blocks are drawn: all at once, or more whenever the page has nothing else to do. */
function useStepwise(total: number, isGradual: boolean): number {
  const [drawn, setDrawn] = useState(BLOCKS_A_STEP);
  useEffect(() => {
    if (!isGradual || drawn >= total) return;
    const step = requestIdleCallback(() => setDrawn(drawn + BLOCKS_A_STEP));
    return () => cancelIdleCallback(step);
  }, [isGradual, drawn, total]);
  return isGradual ? drawn : total;
}

/** One line of words in which nothing could mean more than itself. */
const PLAIN = /^(?!\d+[.)])[\p{L}\d][^\n\\`*_~<[\]&|@]*$/u;
const ADDRESS = /https?:|www\./i;

/** Is read again only when its own text has changed. */
const Block = memo(function Block({ source, continues }: MarkdownBlock) {
  const line = source.trim();
  if (PLAIN.test(line) && !ADDRESS.test(line)) {
    return (
      <p>
        <BreakableText text={line} />
      </p>
    );
  }
  const content = read(source);
  return continues ? <div className={`piece continues-${continues}`}>{content}</div> : content;
});

/** Text that nests too deep to be read, or takes too long, is shown as it came; it must not take the page down. */
function read(source: string): ReactNode {
  try {
    if (!isHugeTable(source)) {
      return withinTime(() => Markdown({ ...pipelineFor(source), components: elements, children: source }));
    }
  } catch (error) {
    reportHandled(error);
  }
  return (
    <p className="whitespace-pre-wrap">
      <BreakableText text={source} />
    </p>
  );
}
