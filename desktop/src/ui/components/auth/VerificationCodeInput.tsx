/*
 * Draws a code as separate boxes while a transparent input on top does the editing. The caller
 * owns the value; each edit is stripped to digits and cut to the length before `onChange` gets it,
 * so pasting "12 34-567" reports "123456".
 */
import { useState } from 'react';
import { mergeClassNames } from '../shared/mergeClassNames';

const LENGTH = 6;

interface VerificationCodeInputProps {
  value: string;
  onChange: (digits: string) => void;
  busy: boolean;
}

/** Six boxes under one invisible field, which takes typing, pasting and the system's own suggestion alike. */
export function VerificationCodeInput({ value, onChange, busy }: VerificationCodeInputProps) {
  const [isFocused, setFocused] = useState(false);
  const digits = value.slice(0, LENGTH);
  // The box that gets the focus ring: an empty code gives 0, "123" gives 3, and a full code stays
  // at 5 instead of pointing past the last box.
  const next = Math.min(digits.length, LENGTH - 1);
  // The input sets no maxLength: a limit of 6 would cut a pasted "123 456" to "123 45" before the
  // space is removed, and the last digit would be lost.
  return (
    <div className={mergeClassNames('relative flex justify-between gap-2', busy && 'opacity-50')}>
      {Array.from({ length: LENGTH }, (_, index) => (
        <span
          key={index}
          aria-hidden="true"
          className={mergeClassNames(
            'flex h-12 flex-1 items-center justify-center rounded-lg border border-ink-900/12 bg-surface text-xl font-medium text-ink-900 tabular-nums transition-colors',
            digits[index] && 'border-ink-900/30 bg-raised',
            isFocused && index === next && 'border-accent ring-3 ring-accent/15',
          )}
        >
          {digits[index]}
        </span>
      ))}
      <input
        type="text"
        inputMode="numeric"
        pattern="[0-9]*"
        autoComplete="one-time-code"
        aria-label="6-digit verification code"
        value={digits}
        onChange={(event) => onChange(event.target.value.replace(/\D/g, '').slice(0, LENGTH))}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        disabled={busy}
        // biome-ignore lint/a11y/noAutofocus: the one field of a screen that the user has just asked for.
        autoFocus
        className="absolute inset-0 size-full cursor-text opacity-0"
      />
    </div>
  );
}
