import { X } from 'lucide-react';
import { Button } from './Button';
import { useRowRemoval } from './ExtensionSection';
import { Spinner } from './Spinner';

interface RowRemoveButtonProps {
  /** What goes, for those who don't see the row: "hook for Stop". */
  what: string;
  remove: () => Promise<void>;
  onRemoved?: () => void;
  failure?: string;
}

/** Takes an entry away at the first press: it is typed in again as quickly. */
export function RowRemoveButton({ what, remove, onRemoved, failure }: RowRemoveButtonProps) {
  const { isBusy, run } = useRowRemoval(failure);
  return (
    <Button
      variant="ghost"
      size="icon-sm"
      title="Remove"
      aria-label={`Remove ${what}`}
      disabled={isBusy}
      onClick={async () => {
        if (await run(remove)) onRemoved?.();
      }}
    >
      {isBusy ? <Spinner size={12} /> : <X size={13} aria-hidden="true" />}
    </Button>
  );
}
