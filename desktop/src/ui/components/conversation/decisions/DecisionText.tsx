import { showHiddenCharacters } from '../../../lib/hidden-characters';
import { MarkdownContent } from '../../viewer/MarkdownContent';
import { looksLikeMarkdownText, type TextPiece } from './texts';

interface DecisionTextProps {
  pieces: TextPiece[];
  /** Plain-looking text is read as Markdown too. */
  isMarkdown?: boolean;
}

/** The words of a request; code among them stands as it is. */
export const DecisionText = ({ pieces, isMarkdown = false }: DecisionTextProps) =>
  pieces.map(({ isCode, ...piece }, index) => {
    const text = showHiddenCharacters(piece.text);
    if (isCode) {
      return (
        <pre key={index} className="font-mono text-sm/[18px] wrap-anywhere whitespace-pre-wrap text-ink-800">
          {text}
        </pre>
      );
    }
    if (isMarkdown || looksLikeMarkdownText(text)) return <MarkdownContent key={index} text={text} flatCode />;
    return (
      <p key={index} className="wrap-anywhere">
        {text}
      </p>
    );
  });
