import { CircleAlert } from 'lucide-react';
import { createContext, type ReactNode, useContext, useId, useMemo } from 'react';
import { mergeClassNames } from './mergeClassNames';

interface FieldLinks {
  id?: string;
  'aria-describedby'?: string;
  'aria-invalid'?: true;
}

const LinksContext = createContext<FieldLinks>({});

/** What ties a control to the label, hint and error around it; nothing outside a `Field`. */
export const useFieldLinks = (): FieldLinks => useContext(LinksContext);

interface FieldProps {
  label: ReactNode;
  /** What belongs in it, or what comes of it. */
  hint?: ReactNode;
  /** What is wrong with the value, in words that tell what to do. */
  error?: ReactNode;
  /** At the end of the label's line. */
  action?: ReactNode;
  /** Keeps the label for assistive technology alone. */
  hideLabel?: boolean;
  className?: string;
  /** One control: `Input`, `Textarea`, `NumberInput`, `SearchSelect`, `TagInput` or `Slider`. */
  children: ReactNode;
}

/** A control with its name above it and what there is to say about it below. */
export function Field({ label, hint, error, action, hideLabel, className, children }: FieldProps) {
  const id = useId();
  const hasHint = Boolean(hint);
  const hasError = Boolean(error);
  const links = useMemo<FieldLinks>(() => {
    const describedBy = [hasError && `${id}-error`, hasHint && `${id}-hint`].filter(Boolean).join(' ');
    return { id, 'aria-describedby': describedBy || undefined, 'aria-invalid': hasError || undefined };
  }, [id, hasHint, hasError]);
  return (
    <div className={mergeClassNames('flex min-w-0 flex-col gap-1.5', className)}>
      <div className={hideLabel && !action ? 'sr-only' : 'flex items-center justify-between gap-3'}>
        <label htmlFor={id} className={hideLabel ? 'sr-only' : 'font-medium text-ink-800'}>
          {label}
        </label>
        {action}
      </div>
      <LinksContext value={links}>{children}</LinksContext>
      {hasError && (
        <p id={`${id}-error`} role="alert" className="flex items-start gap-1.5 text-sm text-error">
          <CircleAlert size={12} className="mt-0.5 shrink-0" aria-hidden="true" />
          <span className="min-w-0 wrap-anywhere">{error}</span>
        </p>
      )}
      {hasHint && (
        <p id={`${id}-hint`} className="text-sm text-pretty text-ink-500">
          {hint}
        </p>
      )}
    </div>
  );
}
