import { NOTIFICATIONS_TAB, SCHEDULE_RUNS_TAB } from '../../store/usePanelStore/slice';
import type { PanelState } from '../../store/usePanelStore/types';
import type { LoadComponent } from '../shared/OnDemand';
import type { PanelSubject } from './panel-subject';

export interface FixedTab {
  id: string;
  label: string;
  /** Whether there is anything for it to show. */
  isPresent: (subject: PanelSubject, panel: PanelState) => boolean;
  /** Counts what is new in it. */
  unread?: (panel: PanelState) => number;
  load: LoadComponent<PanelSubject>;
}

/** The panel's own tabs, in their order; those that an agent puts there come before them. */
export const FIXED_TABS: readonly FixedTab[] = [
  {
    id: SCHEDULE_RUNS_TAB,
    label: 'Runs',
    isPresent: ({ context }) => context === 'agents',
    load: () => import('./ScheduleRunsView').then((module) => module.ScheduleRunsView),
  },
  {
    id: NOTIFICATIONS_TAB,
    label: 'Alerts',
    isPresent: (_subject, { notifications }) => notifications.some(({ dismissed }) => !dismissed),
    unread: ({ unreadCount }) => unreadCount,
    load: () => import('./NotificationsView').then((module) => module.NotificationsView),
  },
];
