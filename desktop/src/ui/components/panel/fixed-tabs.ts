/*
 * Lists the tabs that belong to the panel itself, as data: an id, a label, a test for being
 * present, an optional counter and a loader. The tests look only at the subject and the panel
 * state they are given. Views are imported when their loader is called, so listing a tab doesn't
 * load its code.
 */
import { useAppStore } from '../../store/useAppStore';
import { localAgentSessionsOf } from '../../store/usePanelStore/local-agents';
import {
  AGENT_FILES_TAB,
  DEAL_PROGRESS_TAB,
  FILES_TAB,
  LINKED_CHATS_TAB,
  LOCAL_AGENTS_TAB,
  NOTIFICATIONS_TAB,
  SCHEDULE_RUNS_TAB,
  WORKSPACE_FILES_TAB,
} from '../../store/usePanelStore/slice';
import type { PanelState } from '../../store/usePanelStore/types';
import type { LoadComponent } from '../shared/OnDemand';
import { PANEL_EXTENSION_TABS } from './extension-tabs';
import type { PanelSubject } from './panel-subject';

/**
 * What a view gets when it is drawn: the whole subject and the id of its tab. The id lets
 * ExtensionTab serve several tabs with one component.
 */
export interface FixedTabProps extends PanelSubject {
  tabId: string;
}

/**
 * The property names matter at run time: RightPanel tells these tabs from an agent's by "load",
 * and PanelTabStrip looks for "unread".
 */
export interface FixedTab {
  id: string;
  label: string;
  /** Whether there is anything for it to show. */
  isPresent: (subject: PanelSubject, panel: PanelState) => boolean;
  /** Counts what is new in it. */
  unread?: (panel: PanelState) => number;
  load: LoadComponent<FixedTabProps>;
}

/**
 * Counts the permission requests still open in all local agent sessions of the active
 * conversation. It runs inside a store selector, where hooks can't be used, so the active session
 * comes from getState.
 */
function waitingRequests(panel: PanelState): number {
  const sessions = localAgentSessionsOf(panel, useAppStore.getState().activeSessionId);
  const requests = sessions.flatMap(({ permissions }) => Object.values(permissions));
  // Only a missing resolvedAt counts as open. Two sessions with one open request each, and a third
  // request already resolved, give 2.
  return requests.filter(({ resolvedAt }) => resolvedAt === undefined).length;
}

/** The panel's own tabs, in their order; those that an agent puts there come before them. */
export const FIXED_TABS: readonly FixedTab[] = [
  {
    id: AGENT_FILES_TAB,
    label: 'Agent files',
    isPresent: ({ agentSlug }) => agentSlug !== null,
    load: () => import('./AgentFilesView').then((module) => module.AgentFilesView),
  },
  {
    id: SCHEDULE_RUNS_TAB,
    label: 'Runs',
    // Depends on where the panel stands and not on the runs, so the tab is there before any run
    // has been loaded.
    isPresent: ({ context }) => context === 'agents',
    load: () => import('./ScheduleRunsView').then((module) => module.ScheduleRunsView),
  },
  {
    id: WORKSPACE_FILES_TAB,
    label: 'Project files',
    isPresent: ({ workspaceId }) => workspaceId !== null,
    load: () => import('./WorkspaceFilesView').then((module) => module.WorkspaceFilesView),
  },
  {
    id: LINKED_CHATS_TAB,
    label: 'Linked Chats',
    isPresent: ({ hasLinkedChats }) => hasLinkedChats,
    load: () => import('./LinkedChatsList').then((module) => module.LinkedChatsList),
  },
  {
    id: LOCAL_AGENTS_TAB,
    label: 'Local Agents',
    isPresent: ({ sessionId }, panel) => localAgentSessionsOf(panel, sessionId).length > 0,
    // Where the user is writing in another tab, a request doesn't bring this one into view.
    unread: waitingRequests,
    load: () => import('./LocalAgentSessionsView').then((module) => module.LocalAgentSessionsView),
  },
  ...PANEL_EXTENSION_TABS.map(({ id, label }) => ({
    id,
    label,
    // All extension tabs come and go together, with the agent of the session; whether one of them
    // has content plays no part.
    isPresent: ({ sessionAgentSlug }: PanelSubject) => sessionAgentSlug !== null,
    load: () => import('./ExtensionTab').then((module) => module.ExtensionTab),
  })),
  {
    id: FILES_TAB,
    label: 'Opened files',
    // Exists as long as at least one file is open in it, and goes with the last one.
    isPresent: (_subject, { adHocFileTabs }) => adHocFileTabs.length > 0,
    load: () => import('./AdHocFilesView').then((module) => module.AdHocFilesView),
  },
  {
    id: DEAL_PROGRESS_TAB,
    label: 'Work',
    // Present only while it is the active tab, so choosing another one takes it out of the strip.
    // Something has to set activeTabId to bring it back.
    isPresent: (_subject, { activeTabId }) => activeTabId === DEAL_PROGRESS_TAB,
    load: () => import('./DealProgressTab').then((module) => module.DealProgressTab),
  },
  {
    id: NOTIFICATIONS_TAB,
    label: 'Alerts',
    // The same condition under which NotificationsView has rows to draw, so the tab goes when the
    // last alert is dismissed.
    isPresent: (_subject, { notifications }) => notifications.some(({ dismissed }) => !dismissed),
    unread: ({ unreadCount }) => unreadCount,
    load: () => import('./NotificationsView').then((module) => module.NotificationsView),
  },
];
