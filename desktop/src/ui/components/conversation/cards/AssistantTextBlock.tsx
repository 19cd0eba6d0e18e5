/*
 * Renders one text of the agent, indented by its depth. An error text goes to ErrorCard, other
 * text is drawn as Markdown in a labelled article, and an empty text leaves the indent empty.
 */
import { MarkdownContent } from '../../viewer/MarkdownContent';
import { DepthIndent } from './depth';
import { ErrorCard } from './ErrorCard';

interface AssistantTextBlockProps {
  text: string;
  visualDepth?: number;
  isError?: boolean;
}

/** What the agent says or thinks. */
export const AssistantTextBlock = ({ text, visualDepth = 0, isError = false }: AssistantTextBlockProps) => (
  <DepthIndent visualDepth={visualDepth}>
    {isError ? (
      <ErrorCard text={text} />
    ) : (
      text && (
        <article aria-label="Agent's message">
          <MarkdownContent text={text} />
        </article>
      )
    )}
  </DepthIndent>
);
