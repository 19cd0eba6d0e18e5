/*
 * Shows three joined buttons of which at most one is pressed, and reports the pressed one's value
 * to the caller. It holds no state: the mark moves only when the caller passes a new `selected`. A
 * choice can be blocked singly through `available` or together with the others through `disabled`.
 */
import type { MessagingDecision, RecipientDecision } from '../../lib/messaging-rules';
import { mergeClassNames } from './mergeClassNames';

/**
 * The order here is the order on screen, and the grid has three columns to match; a fourth entry
 * would wrap onto a second row.
 */
const MESSAGING_CHOICES: readonly { value: MessagingDecision; label: string; pressed: string }[] = [
  { value: 'allow', label: 'Always', pressed: 'bg-success/14 text-success' },
  { value: 'ask', label: 'Ask', pressed: 'bg-ink-900/10 text-ink-900' },
  { value: 'deny', label: 'Never', pressed: 'bg-error/12 text-error' },
];

interface MessagingChoiceControlProps {
  /** Nothing where several recipients differ. */
  selected: MessagingDecision | null;
  /**
   * Looked up by decision, so each of the three values has its own answer.
   */
  available: RecipientDecision['available'];
  disabled: boolean;
  label: string;
  onSelect: (decision: MessagingDecision) => void;
}

/** Whether an agent may write to somebody. */
export const MessagingChoiceControl = (props: MessagingChoiceControlProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid everywhere
  <div role="group" aria-label={props.label} className="grid grid-cols-3 gap-0.5 rounded-md bg-surface-tertiary p-0.5">
    {MESSAGING_CHOICES.map(({ value, label, pressed }) => {
      // Pressed and available are independent: with `selected` 'allow' and `available.allow`
      // false, the button is shown pressed but can't be clicked, and its title gives the reason.
      // `selected` null matches no value, so none is pressed.
      const isAvailable = props.available[value];
      const isPressed = props.selected === value;
      return (
        <button
          key={value}
          type="button"
          aria-pressed={isPressed}
          disabled={props.disabled || !isAvailable}
          title={isAvailable ? undefined : 'A broader permission rule prevents this choice'}
          onClick={() => props.onSelect(value)}
          className={mergeClassNames(
            'h-6 rounded-sm text-sm text-ink-600 hover:text-ink-900 disabled:opacity-50',
            isPressed && `font-medium forced-colors:border ${pressed}`,
          )}
        >
          {label}
        </button>
      );
    })}
  </div>
);
