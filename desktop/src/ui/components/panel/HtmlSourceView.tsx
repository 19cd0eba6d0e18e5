/*
 * Hands HTML to the numbered text view as source.
 */
import { NumberedText } from '../viewer/NumberedText';

export const HtmlSourceView = ({ content }: { content: string }) => (
  <NumberedText text={content} label="Code" language="html" />
);
