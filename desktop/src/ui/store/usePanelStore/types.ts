import type { DealUpdate, LocalAgentEvent, PanelTab, ScheduleRun } from '../../../shared/types';
import type { FileTreeEntry } from '../file-tree';

export type { FileTreeEntry };

/** One tab that the user opened from a link: a file, a web page or generated content. */
export interface AdHocFileTab {
  id: string;
  type: 'file' | 'url';
  /** The file's path; of a web page its address. */
  path: string;
  title: string;
  content?: string;
  mimeType?: string;
  encoding?: 'utf8' | 'base64';
  absolutePath?: string;
  loading: boolean;
  error?: string;
  viewMode: 'code' | 'preview';
  readOnly?: boolean;
  /** Where the file was read from; absent for web pages and generated content. */
  workspace?: string;
  threadId?: string;
}

/** The loaded state of a file tab that the agent pushed. */
export interface PanelFileContent {
  loading: boolean;
  content?: string;
  mimeType?: string;
  encoding?: 'utf8' | 'base64';
  absolutePath?: string;
  error?: string;
}

export interface FileEdit {
  text: string;
  /** What the file held when the edit began. */
  from: string;
  path: string;
  workspace?: string;
  threadId: string;
  /** It is one of an earlier run, which the user has not come back to yet. */
  isLeftOver?: boolean;
}

export interface PanelNotification {
  id: string;
  type: 'error' | 'warning' | 'info' | 'success';
  message: string;
  timestamp: number;
  dismissed: boolean;
  /** Part of the message that the user may want elsewhere: an address that could not be opened. */
  copyText?: string;
}

export interface AgentFileContent {
  content?: string;
  mimeType?: string;
  loading: boolean;
  error?: string;
}

export interface ScheduleRunsFilters {
  status: string;
  query: string;
}

export interface DealProgressInvalidation {
  dealId: string;
  conversationIds: string[];
  threadIds: string[];
  revision: number;
}

export interface LocalAgentEventEntry {
  id: string;
  timestamp: number;
  type: string;
  event: Record<string, unknown>;
}

export interface LocalAgentPermissionOption {
  id: string;
  kind: string;
  label: string;
  isAllow: boolean;
}

export interface LocalAgentPermission {
  permissionId: string;
  description: string;
  toolCall?: Record<string, unknown>;
  options: LocalAgentPermissionOption[];
  createdAt: number;
  selectedOptionId?: string;
  resolvedAt?: number;
  error?: string;
}

export interface LocalAgentModes {
  currentModeId: string;
  availableModes: { id: string; name: string; description?: string }[];
}

export type LocalAgentStatus = 'starting' | 'running' | 'completed' | 'cancelled' | 'failed';

/** One coding agent that a conversation's agent runs on the user's machine. */
export interface LocalAgentSession {
  threadSessionId: string;
  localSessionId: string;
  acpSessionId?: string;
  workspace?: string;
  cwd?: string;
  agent?: string;
  status: LocalAgentStatus;
  muted: boolean;
  modes?: LocalAgentModes;
  createdAt: number;
  updatedAt: number;
  /** The end of a history that has run ahead of live events, until it comes as one of them. */
  awaitedEventId?: string;
  events: LocalAgentEventEntry[];
  permissions: Record<string, LocalAgentPermission>;
}

export interface LocalAgentSnapshot {
  sessionId: string;
  localSessionId: string;
  requestStartedAt?: number;
  existingEventIdsAtRequestStart?: string[];
  workspace?: string;
  agent?: string;
  cwd?: string;
  status?: string;
  muted?: boolean;
  modes?: unknown;
  events: { id?: unknown; type?: unknown; event?: unknown }[];
}

export interface PanelData {
  isOpen: boolean;
  activeTabId: string | null;
  dealProgressConversationId: string | null;
  dealProgressDealId: string | null;
  dealProgressInvalidation: DealProgressInvalidation | null;
  jsonTabs: PanelTab[];
  fileTabContent: Record<string, PanelFileContent>;
  adHocFileTabs: AdHocFileTab[];
  adHocActiveTabId: string | null;
  /** The edits in progress by `fileKey` of their file, until saved or cancelled. */
  fileEdits: Record<string, FileEdit>;
  agentFileTree: FileTreeEntry[] | null;
  agentFileContent: Record<string, AgentFileContent>;
  agentFilesRoot: string | null;
  agentDirLoadingKey: string | null;
  agentLoadedDirs: Record<string, number>;
  /** Why a folder could not be listed, by folder path ("." is the top). */
  agentDirErrors: Record<string, string>;
  scheduleRuns: ScheduleRun[];
  scheduleRunsTask: { id: string; name: string } | null;
  scheduleRunsLoading: boolean;
  scheduleRunsLoaded: boolean;
  scheduleRunsError: string | null;
  scheduleRunsAgentSlug: string | null;
  scheduleRunsFilters: ScheduleRunsFilters;
  notifications: PanelNotification[];
  unreadCount: number;
  localAgentSessions: Record<string, LocalAgentSession>;
  /** What the user is writing to local agents, by the key of their session. */
  followUps: Record<string, string>;
}

export interface PanelActions {
  closePanel: () => void;
  togglePanel: () => void;
  openNotifications: () => void;
  setActiveTab: (tabId: string | null) => void;
  /** Something that happens asks for a tab: it comes into view unless the user is writing in the panel. */
  offerTab: (tabId: string) => void;
  openDealProgress: (target: { conversationId?: string | null; dealId?: string | null }) => void;
  handleCommerceDealUpdated: (update: Pick<DealUpdate, 'dealId' | 'conversationIds' | 'threadIds'>) => void;

  setLLMTabs: (update: { tabs: PanelTab[] }) => void;
  clearPanelJson: () => void;
  refreshFileTab: (tabId: string, workspace: string | undefined, sessionId: string) => Promise<void>;
  saveFileTab: (tabId: string, workspace: string | undefined, threadId: string, content: string) => Promise<void>;

  openFile: (path: string, workspace: string | undefined, threadId: string) => Promise<void>;
  openContent: (path: string, title: string, content: string, mimeType: string) => void;
  openUrl: (url: string) => void;
  closeAdHocTab: (tabId: string) => void;
  setAdHocActiveTab: (tabId: string | null) => void;
  setViewMode: (tabId: string, mode: 'code' | 'preview') => void;
  refreshAdHocFile: (tabId: string) => Promise<void>;
  saveAdHocFile: (tabId: string, workspace: string | undefined, threadId: string, content: string) => Promise<void>;
  downloadActiveAdHocTab: () => void;
  copyActiveAdHocTab: () => Promise<void>;
  openExternal: (target: string) => Promise<void>;

  /** Reads the file again, so that an edit never starts from old text; fails where it can't be read. */
  beginFileEdit: (path: string, workspace: string | undefined, threadId: string) => Promise<void>;
  setFileEdit: (key: string, text: string) => void;
  endFileEdit: (key: string) => void;

  fetchAgentTree: (agentSlug: string, path?: string, options?: { force?: boolean }) => Promise<void>;
  fetchAgentFileContent: (agentSlug: string, path: string) => Promise<void>;
  clearAgentFiles: () => void;

  fetchScheduleRuns: (agentSlug: string, taskId: string, taskName: string) => Promise<void>;
  fetchScheduleRunsAll: (agentSlug: string) => Promise<void>;
  setScheduleRunsFilters: (filters: ScheduleRunsFilters) => void;
  clearScheduleRuns: () => void;
  setScheduleRunsAgent: (agentSlug: string | null) => void;

  addNotification: (notification: Omit<PanelNotification, 'id' | 'timestamp'>) => void;
  dismissNotification: (id: string) => void;
  clearNotifications: () => void;

  handleLocalAgentEvent: (payload: LocalAgentEvent) => void;
  hydrateLocalAgentSession: (snapshot: LocalAgentSnapshot) => void;
  setFollowUp: (threadSessionId: string, localSessionId: string, text: string) => void;
  setLocalAgentMuted: (threadSessionId: string, localSessionId: string, muted: boolean) => void;
  removeLocalAgentSession: (threadSessionId: string, localSessionId: string) => void;
  resolveLocalAgentPermission: (
    threadSessionId: string,
    localSessionId: string,
    permissionId: string,
    optionId: string,
    error?: string,
  ) => void;
}

export type PanelState = PanelData & PanelActions;
