/*
 * Joins a two-step confirm button to the removal logic that rows share through `useRowRemoval`.
 * The second press hands `remove` to `run`, and while that is busy the button is disabled and
 * shows a spinner.
 */
import { X } from 'lucide-react';
import { ConfirmButton } from './ConfirmButton';
import { useRowRemoval } from './ExtensionSection';
import { Spinner } from './Spinner';

interface RowDeleteButtonProps {
  name: string;
  remove: () => Promise<void>;
  onRemoved?: () => void;
}

/** Takes away a skill or a plugin, files and all, at the second press. */
export function RowDeleteButton({ name, remove, onRemoved }: RowDeleteButtonProps) {
  const { isBusy, run } = useRowRemoval();
  return (
    <ConfirmButton
      size="none"
      className="h-6 min-w-6 px-1 text-sm not-data-armed:text-ink-500 not-data-armed:hover:text-ink-700"
      title="Delete"
      aria-label={`Delete ${name}`}
      armed={{ title: 'Click again to delete', 'aria-label': `Delete? ${name}` }}
      armedMs={2500}
      confirm="Delete?"
      disabled={isBusy}
      onConfirm={async () => {
        // `onRemoved` is called only after `run` has finished with a truthy result, so the caller
        // doesn't reload its list for a removal that didn't succeed.
        if (await run(remove)) onRemoved?.();
      }}
    >
      {isBusy ? <Spinner size={12} /> : <X size={13} aria-hidden="true" />}
    </ConfirmButton>
  );
}
