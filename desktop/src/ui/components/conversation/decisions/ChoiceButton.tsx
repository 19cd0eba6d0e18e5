/*
 * Draws one answer as a button with its number, its text and, if given, a second line and a check
 * mark. It keeps no state: the caller says whether it is chosen and receives the click.
 */
import { Check } from 'lucide-react';
import type { MouseEvent } from 'react';
import { showHiddenCharacters } from '../../../lib/hidden-characters';
import { Button } from '../../shared/Button';
import { ChoiceNumber } from './ChoiceNumber';

interface ChoiceButtonProps {
  /**
   * Counts from 1. From 10 on ChoiceNumber draws nothing, so such a choice shows no key.
   */
  number: number;
  text: string;
  /** A second, quieter line. */
  detail?: string;
  /** Whether it is chosen; absent where a click answers at once. */
  isChosen?: boolean;
  /**
   * Gets the event itself, since QuestionsCard tells a key from a mouse by its detail and moves
   * the focus on from its currentTarget.
   */
  onClick: (event: MouseEvent<HTMLButtonElement>) => void;
}

/** One of several answers, a line of its own. */
export const ChoiceButton = ({ number, text, detail, isChosen, onClick }: ChoiceButtonProps) => (
  <Button
    variant="menu-item"
    size="none"
    data-choice
    aria-pressed={isChosen}
    onClick={onClick}
    className="items-start gap-2.5 px-2 py-1.5 text-left text-reading whitespace-normal text-ink-800 hover:text-ink-900 aria-pressed:bg-accent/10 aria-pressed:text-ink-900"
  >
    <span className="flex h-[22px] items-center">
      <ChoiceNumber number={number} />
    </span>
    <span className="min-w-0 flex-1 wrap-anywhere">
      {detail ? <span className="block font-medium">{showHiddenCharacters(text)}</span> : showHiddenCharacters(text)}
      {detail && <span className="block text-base text-ink-500">{showHiddenCharacters(detail)}</span>}
    </span>
    {isChosen && <Check size={15} className="mt-1 text-accent" aria-hidden="true" />}
  </Button>
);
