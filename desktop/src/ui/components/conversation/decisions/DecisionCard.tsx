import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { showHiddenCharacters } from '../../../lib/hidden-characters';
import { useStrayClickGuard } from '../../shared/useStrayClickGuard';
import { giveKeysBack, onDecisionKey, takeKeysInPause } from './focus';

interface DecisionCardProps {
  title: string;
  Icon: LucideIcon;
  /** What would be used or changed. */
  subject?: ReactNode;
  children: ReactNode;
  /** The buttons along the lower edge. */
  actions?: ReactNode;
}

/** Enough to know what is asked; the rest is read in the card. */
const TOLD_LENGTH = 300;

/** The words that a card shows below its title; it needn't be drawn yet. */
function wordsOf(card: Element, titleId: string): string {
  const texts = document.createTreeWalker(card, NodeFilter.SHOW_TEXT);
  const words: string[] = [];
  while (texts.nextNode()) {
    const { parentElement, textContent } = texts.currentNode;
    if (!parentElement?.closest(`details:not([open]), [aria-hidden], #${CSS.escape(titleId)}`))
      words.push(textContent!.trim());
  }
  return words.filter(Boolean).join(' ').slice(0, TOLD_LENGTH);
}

/**
 * The sheet that every request is shown on: it is announced, and works from the keyboard. Without ligatures, since an
 * arrow in place of "->" is not what would be run.
 */
export function DecisionCard({ title, Icon, subject, children, actions }: DecisionCardProps) {
  const card = useRef<HTMLElement>(null);
  const titleId = useId();
  const words = useRef<HTMLDivElement>(null);
  const [told, setTold] = useState('');
  const dropStrayClick = useStrayClickGuard();

  useLayoutEffect(() => {
    const element = card.current;
    if (!element) return;
    const endWait = takeKeysInPause(element);
    return () => {
      endWait();
      giveKeysBack(element);
    };
  }, []);

  // Assistive technology reads out a change of such a line, not one that is there from the start.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another title comes with another request
  useEffect(() => setTold(wordsOf(words.current!, titleId)), [title]);

  return (
    <section
      ref={card}
      aria-labelledby={titleId}
      aria-description={told}
      data-decision
      tabIndex={-1}
      onKeyDown={onDecisionKey}
      onClickCapture={dropStrayClick}
      className="group/decision overflow-clip rounded-2xl border border-line-strong bg-raised text-reading text-ink-800 [font-variant-ligatures:none] transition-[border-color] outline-none **:scroll-mt-32 focus-within:border-accent/60 low:**:scroll-mt-20"
    >
      <span role="status" className="sr-only">
        {told && `The agent waits for your decision: ${title}. ${told}`}
      </span>
      <div ref={words} className="flex flex-col gap-3 px-4 pt-3.5 pb-4">
        {/* In sight down to the answers, yet never so high that an agent's long words could cover the request itself. */}
        <div className="sticky top-0 z-1 -mx-4 -mt-3.5 -mb-2 bg-raised after:absolute after:inset-x-0 after:top-full after:h-2 after:bg-linear-to-b after:from-raised">
          <div className="flex max-h-30 flex-col gap-2 overflow-y-auto px-4 pt-3.5 pb-2 low:max-h-18">
            <p id={titleId} className="flex items-start gap-2 font-medium wrap-anywhere text-ink-900">
              <Icon size={16} strokeWidth={1.75} className="mt-[3px] shrink-0 text-accent" aria-hidden="true" />
              {showHiddenCharacters(title)}
            </p>
            {subject}
          </div>
        </div>
        {children}
      </div>
      {actions}
    </section>
  );
}
