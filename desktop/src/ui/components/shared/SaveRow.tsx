import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from './Button';
import { handFocusToOpener } from './focus-handover';
import { MessageBox } from './MessageBox';
import { mergeClassNames } from './mergeClassNames';
import { Spinner } from './Spinner';

interface SaveRowProps {
  /** Something differs from what is saved. */
  isDirty: boolean;
  isSaving?: boolean;
  /** Why the last try was refused; what was typed stays. */
  error?: string | null;
  /** Without it the button submits the form around it. */
  onSave?: () => void;
  /** Puts back what is saved. */
  onCancel?: () => void;
  /** Something typed can't be saved yet; the field says what. */
  disabled?: boolean;
  label?: string;
  className?: string;
}

const SAVED_MS = 4000;

/** Below what it saves: nothing until there is something to save, and a word when that is done. */
export function SaveRow(props: SaveRowProps) {
  const { isDirty, isSaving = false, error, onSave, onCancel, disabled, label = 'Save', className } = props;
  const isSaved = useJustEnded(isSaving) && !isDirty && !error;
  const isShown = isDirty || isSaving;
  return (
    <div className={mergeClassNames('flex flex-col gap-2', !isShown && !isSaved && !error && 'sr-only', className)}>
      {error && <MessageBox tone="error">{error}</MessageBox>}
      {isShown && (
        <div ref={handFocusToOpener} className="flex animate-appear items-center gap-2">
          <Button size="sm" type={onSave ? 'button' : 'submit'} disabled={isSaving || disabled} onClick={onSave}>
            {isSaving && <Spinner size={12} />}
            {isSaving ? 'Saving…' : label}
          </Button>
          {onCancel && (
            <Button size="sm" variant="secondary" disabled={isSaving} onClick={onCancel}>
              Cancel
            </Button>
          )}
        </div>
      )}
      <p role="status" className="flex h-7 items-center gap-1.5 text-sm text-success empty:hidden">
        {isSaved && (
          <>
            <Check size={13} aria-hidden="true" />
            Saved
          </>
        )}
      </p>
    </div>
  );
}

function useJustEnded(isRunning: boolean): boolean {
  const [wasRunning, setWasRunning] = useState(isRunning);
  const [hasEnded, setEnded] = useState(false);
  if (wasRunning !== isRunning) {
    setWasRunning(isRunning);
    setEnded(!isRunning);
  }
  useEffect(() => {
    if (!hasEnded) return;
    const timer = setTimeout(() => setEnded(false), SAVED_MS);
    return () => clearTimeout(timer);
  }, [hasEnded]);
  return hasEnded;
}
