/*
 * Supplies the panel's empty state, which the store starts with and which a user reset puts back.
 * Two smaller sets cover an agent's folders and its runs.
 */
import type { PanelData } from './types';

export const noAgentFiles = {
  agentFileTree: null,
  agentFileContent: {},
  agentFilesRoot: null,
  agentLoadedDirs: {},
  agentDirErrors: {},
};

export const noScheduleRuns = {
  scheduleRuns: [],
  scheduleRunsTask: null,
  scheduleRunsLoading: false,
  scheduleRunsLoaded: false,
  scheduleRunsError: null,
  scheduleRunsAgentSlug: null,
  scheduleRunsFilters: { status: 'all', query: '' },
};

/**
 * The reset merges these values into the store, so a field missing here would keep its old value.
 */
export const initialPanelData: PanelData = {
  isOpen: false,
  activeTabId: null,
  dealProgressConversationId: null,
  dealProgressDealId: null,
  dealProgressInvalidation: null,
  jsonTabs: [],
  fileTabContent: {},
  adHocFileTabs: [],
  adHocActiveTabId: null,
  fileEdits: {},
  ...noAgentFiles,
  agentDirLoadingKey: null,
  ...noScheduleRuns,
  notifications: [],
  unreadCount: 0,
  localAgentSessions: {},
  followUps: {},
};
