import { type CSSProperties, useId, useLayoutEffect, useRef, useState } from 'react';
import { BreakableText } from './BreakableText';
import { Button } from './Button';
import { LongText } from './LongText';
import { mergeClassNames } from './mergeClassNames';

const USUAL_LINE_HEIGHT_PX = 23.2;
const FADE_HEIGHT_PX = 32;
/** A line holds more letters than this wherever such a text stands. */
const SHORT_LINE = 16;

/** More than the lines of a folded text hold. The rest is not even in the page until it is asked for. */
const FOLDED_LENGTH = 5000;
/** Watching the size of thousands of short texts would slow every picture down. */
const surelyFits = (text: string, maxLines: number): boolean =>
  text.length <= SHORT_LINE * maxLines &&
  text.split('\n').reduce((lines, line) => lines + Math.max(1, Math.ceil(line.length / SHORT_LINE)), 0) <= maxLines;

export interface CollapsibleTextProps {
  text: string;
  className?: string;
  buttonClassName?: string;
  maxLines?: number;
}

/** Text that shows its first lines, and the rest on demand. */
export function CollapsibleText({ text, className, buttonClassName, maxLines = 5 }: CollapsibleTextProps) {
  const element = useRef<HTMLDivElement>(null);
  const [isExpanded, setExpanded] = useState(false);
  /** The height of the lines that are shown, where there are more. */
  const [limit, setLimit] = useState<number | null>(null);
  const textId = useId();
  const isLong = text.length > FOLDED_LENGTH;
  const wasExpanded = useRef(false);

  // Its end, where the button was pressed, is gone: the reader stays with the text, not with whatever moves up.
  useLayoutEffect(() => {
    if (wasExpanded.current && !isExpanded) element.current?.scrollIntoView({ block: 'nearest' });
    wasExpanded.current = isExpanded;
  }, [isExpanded]);

  useLayoutEffect(() => {
    if (surelyFits(text, maxLines)) return setLimit(null);
    const measure = () => {
      if (!element.current) return;
      const lineHeight = Number.parseFloat(getComputedStyle(element.current).lineHeight) || USUAL_LINE_HEIGHT_PX;
      const height = Math.ceil(lineHeight * maxLines);
      setLimit(isLong || element.current.scrollHeight > height + 1 ? height : null);
    };
    measure();
    if (typeof ResizeObserver === 'undefined' || !element.current) return;
    const observer = new ResizeObserver(measure);
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [text, maxLines, isLong]);

  const cut: CSSProperties | undefined =
    limit !== null && !isExpanded
      ? {
          maxHeight: limit,
          overflow: 'hidden',
          maskImage: `linear-gradient(to bottom, black calc(100% - ${FADE_HEIGHT_PX}px), transparent)`,
        }
      : undefined;
  return (
    <>
      <div ref={element} id={textId} className={className} style={cut}>
        {isLong && isExpanded ? <LongText text={text} /> : <BreakableText text={text.slice(0, FOLDED_LENGTH)} />}
      </div>
      {limit !== null && (
        <Button
          variant="text"
          size="none"
          aria-expanded={isExpanded}
          aria-controls={textId}
          onClick={() => setExpanded(!isExpanded)}
          className={mergeClassNames('text-sm', buttonClassName)}
        >
          {isExpanded ? 'Show less' : 'Show all'}
        </Button>
      )}
    </>
  );
}
