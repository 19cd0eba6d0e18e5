import { memo, type ReactNode, useMemo } from 'react';
import Markdown from 'react-markdown';
import { reportHandled } from '../../../shared/report-handled';
import { BreakableText } from '../shared/BreakableText';
import { LongText } from '../shared/LongText';
import { mergeClassNames } from '../shared/mergeClassNames';
import { useStepwise } from '../shared/useStepwise';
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

/** More than a thick book. Its hundred thousands of elements would be too many for the page; it is shown as it came. */
const VAST_TEXT = 3_000_000;

/** Text from agents and documents, drawn as what its Markdown means. */
export const MarkdownContent = memo(function MarkdownContent(props: MarkdownContentProps) {
  const { text, compact = false, flatCode = false, inverted = false, gradual = false } = props;
  const source = String(text ?? '');
  const isVast = source.length > VAST_TEXT;
  const blocks = useMemo(() => (isVast ? [] : splitBlocks(source)), [source, isVast]);
  const drawnCount = useStepwise(blocks.length, gradual);
  if (!source) return null;
  if (isVast) {
    return (
      <div className="whitespace-pre-wrap">
        <LongText text={source} />
      </div>
    );
  }
  return (
    <div className={mergeClassNames('markdown', { compact, inverted, 'flat-code': flatCode })}>
      {blocks.slice(0, drawnCount).map((block, index) => (
        <Block key={index} {...block} />
      ))}
    </div>
  );
});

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
