/*
 * Lays out the given actions as buttons of equal width. Where they are the answers themselves,
 * they get numbers and the row is marked with data-choices; otherwise that attribute is left out
 * altogether.
 */
import { Button } from '../../shared/Button';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { ChoiceNumber } from './ChoiceNumber';

export interface DecisionAction {
  label: string;
  /**
   * Colours the label; an action without a tone is drawn as plain.
   */
  tone?: 'primary' | 'strong' | 'plain';
  disabled?: boolean;
  onClick: () => void;
}

interface DecisionActionBarProps {
  /**
   * The numbers follow this order, starting at 1: Allow before Deny makes Allow 1 and Deny 2.
   */
  actions: DecisionAction[];
  /** The buttons are the answers themselves, so numbers choose among them. */
  isNumbered?: boolean;
}

const tones = { primary: 'text-accent', strong: 'text-ink-900', plain: 'text-ink-500' };

/** Equal buttons side by side along the lower edge of a card. */
export const DecisionActionBar = ({ actions, isNumbered }: DecisionActionBarProps) => (
  <div data-choices={isNumbered || undefined} className="flex divide-x divide-line border-t border-line">
    {actions.map(({ label, tone = 'plain', disabled, onClick }, index) => (
      <Button
        key={index}
        variant="ghost-tint"
        size="none"
        data-choice
        disabled={disabled}
        onClick={onClick}
        className={mergeClassNames(
          'min-h-10 min-w-0 flex-1 basis-0 gap-2 rounded-none px-3 py-2 text-reading whitespace-normal -outline-offset-2 disabled:pointer-events-auto disabled:cursor-not-allowed',
          tones[tone],
        )}
      >
        {isNumbered && <ChoiceNumber number={index + 1} />}
        {label}
      </Button>
    ))}
  </div>
);
