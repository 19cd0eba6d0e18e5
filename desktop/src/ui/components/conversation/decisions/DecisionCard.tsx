import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { useStrayClickGuard } from '../../shared/useStrayClickGuard';
import { giveKeysBack, onDecisionKey, takeKeysInPause } from './focus';
import { showHiddenCharacters } from './texts';

interface DecisionCardProps {
  title: string;
  Icon: LucideIcon;
  /** What would be used or changed. */
  subject?: ReactNode;
  children: ReactNode;
  /** The buttons along the lower edge. */
  actions?: ReactNode;
}

/**
 * The sheet that every request is shown on: it is announced, and works from the keyboard. Without ligatures, since an
 * arrow in place of "->" is not what would be run.
 */
export function DecisionCard({ title, Icon, subject, children, actions }: DecisionCardProps) {
  const card = useRef<HTMLElement>(null);
  const titleId = useId();
  const [announced, setAnnounced] = useState('');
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
  useEffect(() => setAnnounced(`The agent waits for your decision: ${title}`), [title]);

  return (
    <section
      ref={card}
      aria-labelledby={titleId}
      data-decision
      tabIndex={-1}
      onKeyDown={onDecisionKey}
      onClickCapture={dropStrayClick}
      className="group/decision overflow-clip rounded-2xl border border-line-strong bg-raised text-reading text-ink-800 [font-variant-ligatures:none] transition-[border-color] outline-none focus-within:border-accent/60"
    >
      <span role="status" className="sr-only">
        {announced}
      </span>
      <div className="flex flex-col gap-3 px-4 pt-3.5 pb-4">
        {/* In sight down to the answers, yet never so high that an agent's long words could cover the request itself. */}
        <div className="sticky top-0 z-1 -mx-4 -mt-3.5 -mb-2 bg-raised after:absolute after:inset-x-0 after:top-full after:h-2 after:bg-linear-to-b after:from-raised">
          <div className="flex max-h-30 flex-col gap-2 overflow-y-auto px-4 pt-3.5 pb-2">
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
