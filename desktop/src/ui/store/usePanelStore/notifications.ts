/** The list of alerts. One that is repeated within a minute only takes the new time. */
import { NOTIFICATIONS_TAB, type PanelAccess, type Slice } from './slice';

export const NOTIFICATION_DEDUPE_WINDOW_MS = 60_000;
const NOTIFICATION_LIMIT = 100;

/**
 * Lives outside the store, so ids go on counting after the list is cleared. A repeated alert uses
 * up a number too.
 */
let notificationSeq = 0;

export function notifications({
  get,
  set,
}: PanelAccess): Slice<'openNotifications' | 'addNotification' | 'dismissNotification' | 'clearNotifications'> {
  return {
    openNotifications: () => set({ activeTabId: NOTIFICATIONS_TAB, isOpen: true }),

    addNotification: (notification) => {
      const { type, message } = notification;
      notificationSeq += 1;
      const timestamp = Date.now();
      const { notifications: held, unreadCount } = get();
      // The minute runs from the last repeat, since each one renews the time: alerts at 0, 50 and
      // 100 seconds stay one entry. A dismissed alert doesn't count, so its repeat is shown anew.
      const repeated = held.findIndex(
        (earlier) =>
          !earlier.dismissed &&
          earlier.type === type &&
          earlier.message === message &&
          timestamp - earlier.timestamp <= NOTIFICATION_DEDUPE_WINDOW_MS,
      );
      if (repeated >= 0) {
        // The entry keeps its id and its place in the list, and the unread count stays the same.
        set({ notifications: held.with(repeated, { ...held[repeated]!, timestamp }) });
        return;
      }
      const added = { ...notification, id: `notif-${notificationSeq}`, timestamp };
      // Newest first, so the limit cuts off the entries at the end.
      set({ notifications: [added, ...held].slice(0, NOTIFICATION_LIMIT), unreadCount: unreadCount + 1 });
    },

    dismissNotification: (id) =>
      set((state) => ({
        notifications: state.notifications.map((entry) => (entry.id === id ? { ...entry, dismissed: true } : entry)),
      })),
    clearNotifications: () => set({ notifications: [], unreadCount: 0 }),
  };
}
