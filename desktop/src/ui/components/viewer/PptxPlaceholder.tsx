import { Presentation } from 'lucide-react';
import { type AdHocFileTab, usePanelStore } from '../../store/usePanelStore';
import { Button } from '../shared/Button';

/** Presentations need a program of their own. */
export const PptxPlaceholder = ({ tab: { title, absolutePath } }: { tab: AdHocFileTab }) => (
  <div className="flex size-full flex-col items-center justify-center gap-2 p-6 text-center">
    <Presentation size={28} strokeWidth={1.5} className="text-ink-400" aria-hidden="true" />
    <p className="max-w-full truncate font-medium text-ink-800">{title}</p>
    <p className="text-balance text-ink-500">PowerPoint files cannot be previewed in the panel.</p>
    {absolutePath && (
      <Button
        variant="secondary"
        size="sm"
        className="mt-1"
        onClick={() => usePanelStore.getState().openExternal(absolutePath)}
      >
        Open in default app
      </Button>
    )}
  </div>
);
