import { type ComponentProps, type RefObject, useLayoutEffect } from 'react';
import { mergeClassNames } from '../shared/mergeClassNames';

interface PromptFieldProps extends Omit<ComponentProps<'textarea'>, 'value' | 'defaultValue' | 'onChange'> {
  ref: RefObject<HTMLTextAreaElement | null>;
  text: string;
  onText: (text: string) => void;
}

/**
 * Where prompts are written. The element keeps its text itself: React's `value` changes the element's contents with
 * every key, and then each letter would have to be undone by itself.
 */
export function PromptField({ ref, text, onText, className, ...rest }: PromptFieldProps) {
  useLayoutEffect(() => {
    const field = ref.current;
    if (!field || field.value === text) return;
    const behind = field.value.slice(field.selectionEnd);
    field.value = text;
    // What comes back into the field, or leaves it, stands in front of what is being written: the caret stays there.
    const caret = text.length - behind.length;
    if (behind && text.endsWith(behind)) field.setSelectionRange(caret, caret);
  }, [ref, text]);
  return (
    <textarea
      ref={ref}
      placeholder="Describe what you want the agent to handle..."
      onChange={(event) => onText(event.target.value)}
      className={mergeClassNames(
        'block field-sizing-content w-full resize-none bg-transparent text-reading text-ink-900 outline-none',
        className,
      )}
      {...rest}
    />
  );
}
