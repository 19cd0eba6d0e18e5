import { type ReactNode, useId } from 'react';
import { mergeClassNames } from './mergeClassNames';

interface SwitchRowProps {
  label: ReactNode;
  description?: ReactNode;
  checked: boolean;
  /** Takes effect at once: there is nothing to save. */
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  className?: string;
}

/** Something that is on or off, explained beside its switch. */
export function SwitchRow({ label, description, checked, onChange, disabled, className }: SwitchRowProps) {
  const id = useId();
  return (
    <div className={mergeClassNames('flex items-start justify-between gap-6', className)}>
      <div className="min-w-0">
        <label htmlFor={id} className="font-medium text-ink-800">
          {label}
        </label>
        {description && (
          <p id={`${id}-more`} className="text-sm text-pretty text-ink-500">
            {description}
          </p>
        )}
      </div>
      <input
        id={id}
        type="checkbox"
        role="switch"
        aria-checked={checked}
        aria-describedby={description ? `${id}-more` : undefined}
        checked={checked}
        disabled={disabled}
        onChange={({ target }) => onChange(target.checked)}
        className="relative h-6 w-10 shrink-0 appearance-none rounded-full border border-ink-500 transition-colors before:absolute before:top-1/2 before:left-1 before:size-3.5 before:-translate-y-1/2 before:rounded-full before:bg-ink-500 before:transition-[left] checked:border-accent checked:bg-accent checked:before:left-5 checked:before:bg-on-accent disabled:opacity-50 forced-colors:before:bg-[ButtonText] forced-colors:checked:bg-[Highlight]"
      />
    </div>
  );
}
