import type { ReactNode } from 'react';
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

/** Asks for what is to be added. It stays with all that was typed until that is done. */
export function AddDialog(props: AddDialogProps) {
  const { open, onClose, title, submitLabel, isReady, add, onAdded, onReset, children } = props;
  const { isBusy, error, run, forget } = useChange();
  const submit = async () => {
    if (!(await run(add))) return;
    onAdded?.();
    onClose();
  };
  return (
    <Dialog
      open={open}
      onClose={() => {
        onReset();
        forget();
        onClose();
      }}
      onSubmit={() => void submit()}
      isBusy={isBusy}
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
