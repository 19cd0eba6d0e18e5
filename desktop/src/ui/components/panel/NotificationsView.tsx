/*
 * Lists the panel's alerts that have not been dismissed, each with a coloured dot, its message, a
 * time and buttons to copy or dismiss. Everything comes from the panel store. NotificationsView
 * reads the list and hands one entry to each NotificationRow, whose buttons call store actions
 * rather than keeping state of their own. While this tab is the active one, an effect sets the
 * store's unread count back to zero.
 */
import { Bell, X } from 'lucide-react';
import { useEffect } from 'react';
import { usePanelStore } from '../../store/usePanelStore';
import { NOTIFICATIONS_TAB } from '../../store/usePanelStore/slice';
import type { PanelNotification } from '../../store/usePanelStore/types';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { handFocusToNeighbour } from '../shared/focus-handover';
import { mergeClassNames } from '../shared/mergeClassNames';
import { Tooltip } from '../shared/Tooltip';

/**
 * Typed as a Record over the notification types, so a new type without a colour here fails to
 * compile.
 */
const NOTIFICATION_DOT_COLOURS: Record<PanelNotification['type'], string> = {
  error: 'bg-error',
  warning: 'bg-warning',
  info: 'bg-accent',
  success: 'bg-success',
};
/**
 * The dot tells the type by colour alone; these words are its aria-label, so that a screen reader
 * gets the same information.
 */
const kinds: Record<PanelNotification['type'], string> = {
  error: 'Error',
  warning: 'Warning',
  info: 'Note',
  success: 'Done',
};

/**
 * The undefined locale means the user's own. Only hours and minutes are shown, so alerts from
 * different days can carry the same time.
 */
const formatNotificationTime = (timestamp: number): string =>
  new Date(timestamp).toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' });

/** What went wrong, newest first. Choosing this tab counts as having read it. */
export function NotificationsView() {
  const notifications = usePanelStore((state) => state.notifications);
  // Selects a boolean and not the count, so the effect runs when it flips. If the count goes from
  // 0 to 2 while the tab is active, this turns true, the effect writes 0, and it turns false
  // again, ready for the next alert.
  const isBeingRead = usePanelStore((state) => state.activeTabId === NOTIFICATIONS_TAB && state.unreadCount > 0);
  useEffect(() => {
    if (isBeingRead) usePanelStore.setState({ unreadCount: 0 });
  }, [isBeingRead]);

  // Dismissed entries can still be in the store's list, so they are left out here. The empty state
  // therefore also appears when every entry has been dismissed.
  const shown = notifications.filter(({ dismissed }) => !dismissed);
  if (!shown.length) return <EmptyState fill Icon={Bell} title="No notifications" />;
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      <ul className="divide-y divide-line">
        {shown.map((notification) => (
          <NotificationRow key={notification.id} notification={notification} />
        ))}
      </ul>
      <div className="flex justify-center border-t border-line p-3">
        <Button variant="panel-ghost" size="sm" onClick={usePanelStore.getState().clearNotifications}>
          Clear all
        </Button>
      </div>
    </div>
  );
}

const NotificationRow = ({ notification }: { notification: PanelNotification }) => {
  // copyText is optional: without it the row has no copy button. Dismissing goes by id, which is
  // also the key of the row in the list.
  const { id, type, message, timestamp, copyText } = notification;
  return (
    <li ref={handFocusToNeighbour} className="flex items-start gap-2.5 py-2.5 pr-2 pl-4">
      <span
        role="img"
        aria-label={kinds[type]}
        className={mergeClassNames('mt-[7px] size-1.5 shrink-0 rounded-full', NOTIFICATION_DOT_COLOURS[type])}
      />
      <div className="min-w-0 flex-1">
        <div className="break-words whitespace-pre-wrap text-ink-800">{message}</div>
        <div className="flex gap-3 text-sm text-ink-500">
          {formatNotificationTime(timestamp)}
          {copyText && (
            <Button variant="link" size="none" onClick={() => void navigator.clipboard.writeText(copyText)}>
              Copy address
            </Button>
          )}
        </div>
      </div>
      <Tooltip text="Dismiss">
        <Button
          variant="panel-ghost"
          size="icon-sm"
          aria-label="Dismiss"
          onClick={() => usePanelStore.getState().dismissNotification(id)}
        >
          <X size={13} aria-hidden="true" />
        </Button>
      </Tooltip>
    </li>
  );
};
