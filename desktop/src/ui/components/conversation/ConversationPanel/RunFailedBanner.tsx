import { CircleAlert } from 'lucide-react';
import { useState } from 'react';
import { useAppStore } from '../../../store/useAppStore';
import { usePanelStore } from '../../../store/usePanelStore';
import { Button } from '../../shared/Button';

/** "Error: " and the like say nothing to the reader. */
const withoutKind = (error: string): string => error.replace(/^\w*Error: (?=\S)/, '');

/** The error of one session. Once dismissed it stays away until there is another one or the session is opened again. */
export function RunFailedBanner({ sessionId }: { sessionId: string }) {
  const error = useAppStore(({ sessions }) => {
    const record = sessions[sessionId];
    // Messages that could not be loaded say so where they would stand.
    return record?.error === record?.historyError ? undefined : record?.error;
  });
  const errorId = useAppStore(({ sessions }) => sessions[sessionId]?.errorEventId) ?? error;
  const hasAlerts = usePanelStore(({ notifications }) => notifications.some(({ dismissed }) => !dismissed));
  const [dismissedId, setDismissedId] = useState<string>();
  if (!error || errorId === dismissedId) return null;
  return (
    <div
      role="alert"
      className="flex shrink-0 animate-appear items-start gap-2.5 border-b border-line bg-error/9 px-4 py-2.5"
    >
      <CircleAlert size={15} className="mt-[3px] shrink-0 text-error" aria-hidden="true" />
      <div className="flex min-w-0 flex-1 flex-wrap items-start gap-x-3 gap-y-1">
        <div className="min-w-0 grow basis-64">
          <div className="font-medium text-ink-900">Run failed</div>
          <div className="max-h-28 overflow-y-auto break-words whitespace-pre-wrap text-ink-700">
            {withoutKind(error)}
          </div>
        </div>
        {hasAlerts && (
          <Button variant="link" size="none" onClick={usePanelStore.getState().openNotifications}>
            View alerts
          </Button>
        )}
        <Button variant="link" size="none" onClick={() => setDismissedId(errorId)}>
          Dismiss
        </Button>
      </div>
    </div>
  );
}
