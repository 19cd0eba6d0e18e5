export interface MarkdownContentProps {
  /** Any value; shown as its text. */
  text: unknown;
  /** Small type and margins, for cards. */
  compact?: boolean;
  /** Code without ground or frame. */
  flatCode?: boolean;
  /** For dark grounds. */
  inverted?: boolean;
}

/** Text from agents and documents, drawn as what its Markdown means. */
export function MarkdownContent({ text }: MarkdownContentProps) {
  return <div>{String(text ?? '')}</div>;
}

/** An absolute path or one from the home folder, as agents write them into their text. */
export const isLocalPathText = (text: string): boolean => /^[/~]\S+$/.test(text);
