/*
 * Holds the state that the store starts with and that a user reset returns to, save for the client
 * id and the sidebar's fold and width, which the reset carries over.
 */
import { NO_PENDING_START } from './pending-start';
import type { AppData } from './types';

/**
 * Spreading copies only the top level: the `Set` and the empty objects are shared by each use.
 */
export const initialAppData: AppData = {
  sessions: {},
  activeSessionId: null,
  prompt: '',
  drafts: {},
  attachments: {},
  cwd: '',
  draftWorkspaceId: null,
  ...NO_PENDING_START,
  globalError: null,
  globalErrorSessionId: null,
  sessionsLoaded: false,
  showStartModal: false,
  startCardOpened: false,
  historyRequested: new Set(),
  activeTab: 'conversations',
  marketplaceView: { tab: 'browse' },
  sidebarCollapsed: false,
  sidebarWidth: 200,
  workspaces: [],
  workspaceListError: null,
  selectedWorkspaceId: null,
  _clientId: null,
  agentSlug: '',
  draftPermissionMode: 'autoReview',
};
