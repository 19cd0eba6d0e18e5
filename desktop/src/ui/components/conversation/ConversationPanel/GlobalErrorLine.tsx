/*
 * Shows the error that visibleGlobalError picks from the app store, with a button that clears it
 * there. The component keeps no state of its own, so dismissing the error in one place removes it
 * wherever else this line is drawn.
 */
import { X } from 'lucide-react';
import { useAppStore, visibleGlobalError } from '../../../store/useAppStore';
import { Button } from '../../shared/Button';
import { MessageBox } from '../../shared/MessageBox';
import { mergeClassNames } from '../../shared/mergeClassNames';

/** The one place of errors that belong to no session: above the composer, and under the start card. */
export function GlobalErrorLine({ className }: { className?: string }) {
  // Following the selector's result alone keeps this line still while other parts of the store
  // change.
  const error = useAppStore(visibleGlobalError);
  if (!error) return null;
  return (
    <div className={mergeClassNames('rounded-lg bg-surface', className)}>
      <MessageBox
        tone="error"
        action={
          <Button
            variant="ghost-icon"
            size="icon-sm"
            className="-my-0.5"
            aria-label="Dismiss"
            onClick={() => useAppStore.getState().setGlobalError(null)}
          >
            <X size={13} aria-hidden="true" />
          </Button>
        }
      >
        {error}
      </MessageBox>
    </div>
  );
}
