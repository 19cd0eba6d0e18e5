import { type ReactNode, useId } from 'react';
import { mergeClassNames } from './mergeClassNames';
import { Switch } from './Switch';

interface SwitchRowProps {
  label: ReactNode;
  description?: ReactNode;
  checked: boolean;
  /** Takes effect at once: there is nothing to save. */
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  /** A word beside the switch on how its change stands. */
  status?: ReactNode;
  className?: string;
}

/** Something that is on or off, explained beside its switch. */
export function SwitchRow({ label, description, checked, onChange, disabled, status, className }: SwitchRowProps) {
  const id = useId();
  return (
    <div className={mergeClassNames('flex items-start justify-between gap-6', className)}>
      <div className="min-w-0 flex-1">
        <label htmlFor={id} className="font-medium text-ink-800">
          {label}
        </label>
        {description && (
          <p id={`${id}-more`} className="text-sm text-pretty text-ink-500">
            {description}
          </p>
        )}
      </div>
      {status}
      <Switch
        id={id}
        aria-describedby={description ? `${id}-more` : undefined}
        checked={checked}
        disabled={disabled}
        onChange={onChange}
      />
    </div>
  );
}
