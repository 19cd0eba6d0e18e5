import { type ReactNode, useRef } from 'react';
import { useChange } from '../../lib/useChange';
import { Button } from './Button';
import { Dialog } from './Dialog';
import type { SectionDialogProps } from './ExtensionSection';
import { MessageBox } from './MessageBox';
import { Spinner } from './Spinner';

interface AddDialogProps extends SectionDialogProps {
  title: string;
  submitLabel: string;
  /** Whether there is enough to add. */
  isReady: boolean;
  add: () => Promise<void>;
  onAdded?: () => void;
  /** Empties the fields, once the user has closed the dialog. */
  onReset: () => void;
  children: ReactNode;
}

/** For whoever waits for something to be added to a list. */
export const LEAVE_HINT = 'This takes longer than usual. You can close this: the list shows it once it is there.';

/** Asks for what is to be added. It stays with all that was typed until that is done. */
export function AddDialog(props: AddDialogProps) {
  const { open, onClose, title, submitLabel, isReady, add, onAdded, onReset, children } = props;
  const { isBusy, error, run, forget } = useChange({ done: 'Added.' });
  const opening = useRef(0);
  const submit = async () => {
    const own = opening.current;
    if (!(await run(add))) return;
    onAdded?.();
    // Somebody who didn't wait may have opened it again for the next one.
    if (own === opening.current) onClose();
  };
  return (
    <Dialog
      open={open}
      onClose={() => {
        opening.current += 1;
        // What goes on without the dialog may fail yet, and is then to be sent again.
        if (!isBusy) {
          onReset();
          forget();
        }
        onClose();
      }}
      closeOnOutsidePress={false}
      onSubmit={() => void submit()}
      isBusy={isBusy}
      leaveHint={LEAVE_HINT}
      title={title}
      size="md"
      footer={
        <Button type="submit" disabled={!isReady || isBusy}>
          {isBusy && <Spinner />}
          {submitLabel}
        </Button>
      }
    >
      {error && <MessageBox tone="error">{error}</MessageBox>}
      {children}
    </Dialog>
  );
}
