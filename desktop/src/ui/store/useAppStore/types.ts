import type {
  PanelTab,
  PermissionMode,
  PermissionRequest as PermissionRequestPayload,
  PromptResource,
  ServerEvent,
  SessionMessage,
  SessionStatus,
  ToolResultBlock,
  WorkspaceListEntry,
} from '../../../shared/types';
import type { ChosenFile } from '../chosen-file';
import type { UnheardPrompt } from './unheard-prompts';

export type PermissionRequest = Omit<PermissionRequestPayload, 'sessionId'>;

/** A prompt that waits while a run is busy. */
export interface QueuedPrompt {
  id: string;
  content: string;
  source: 'user_message';
  /** The back end has accepted it into its queue. */
  confirmed: boolean;
  /** A turn was running when it was sent, so it waits. */
  sentBehindTurn?: boolean;
  resources?: PromptResource[];
}

export interface PromptAttachment extends ChosenFile {
  resource?: PromptResource;
}

export type ToolDataItem =
  | { type: 'progress'; content: string }
  | { type: 'message'; text: string }
  | { type: 'result'; content: ToolResultBlock };

/** What a tool card shows beside the call itself. */
export interface ToolDataEntry {
  status: 'pending' | 'success' | 'error' | 'interrupted';
  items: ToolDataItem[];
}

export type ToolData = Record<string, ToolDataEntry>;
export type ToolEventIds = Record<string, ReadonlySet<string>>;

export interface ExecutionPhase {
  type: string;
  workspaceCount: number;
}

/** One session as the page holds it. */
export interface SessionState {
  id: string;
  title: string;
  status: SessionStatus;
  unavailable: boolean;
  unavailableMessage?: string;
  /** In display order, with local placeholders of prompts and of open questions among them. */
  messages: SessionMessage[];
  permissionRequests: PermissionRequest[];
  toolData: ToolData;
  toolEventIds: ToolEventIds;
  /** A first history page has been applied. */
  hydrated: boolean;
  historyLoading: boolean;
  /** Why the last history page could not be loaded; gone once one has loaded. */
  historyError?: string;
  hasMoreHistory: boolean;
  nextBeforeSeq: number | null;
  queuedPrompts: QueuedPrompt[];
  isDefaultThread?: boolean;
  cwd?: string;
  workspaceId?: string;
  agentSlug?: string;
  a2aCount?: number;
  lastPrompt?: string;
  permissionMode?: PermissionMode;
  /** A change of mode that the back end has not confirmed yet. */
  pendingPermissionMode?: PermissionMode;
  createdAt?: number;
  updatedAt?: number;
  error?: string;
  /** Tells one occurrence of an error from the next. */
  errorEventId?: string;
  executionPhase?: ExecutionPhase;
  /** When the agent came to rest last, in milliseconds. A short turn is over before it is ever drawn. */
  turnEndedAt?: number;
  /** What its agent has put into the right panel. */
  panelTabs?: PanelTab[];
}

export type Sessions = Record<string, SessionState>;

export type AppTab = 'conversations' | 'a2a' | 'agents' | 'workspaces' | 'contacts' | 'marketplace' | 'settings';

export interface MarketplaceViewState {
  tab: 'browse' | 'postings' | 'proposals' | 'publish' | 'network';
  listingId?: string;
  publicationId?: string;
  /** The post under review, given together with `publicationId`. */
  publication?: unknown;
  proposal?: { id: string; publication_id: string };
}

export interface AppData {
  sessions: Sessions;
  activeSessionId: string | null;
  /** The composer's text, for a new session and for follow-ups. */
  prompt: string;
  /** What is being written where the user isn't now, by session; what a new session is to begin with under ''. */
  drafts: Readonly<Record<string, string>>;
  unheardPrompts: Readonly<Record<string, UnheardPrompt>>;
  /** Files that go with a session's next prompt. */
  attachments: Readonly<Record<string, PromptAttachment[]>>;
  cwd: string;
  draftWorkspaceId: string | null;
  /** A "session.start" was sent and its session has not come yet. */
  pendingStart: boolean;
  /** Given back to `prompt` when that start is refused. */
  pendingStartPrompt: string | null;
  /** The prompts of all starts under way, the newest last; their ids are how each one's answers are known. */
  pendingStartItems: readonly QueuedPrompt[];
  globalError: string | null;
  /** The session whose own banner already shows `globalError`. */
  globalErrorSessionId: string | null;
  sessionsLoaded: boolean;
  /** Those of the service are still being read: that one is missing means nothing. */
  sessionsComing: boolean;
  /** Why the service's own list is missing; it is asked for again until it comes. */
  sessionListError: string | null;
  showStartModal: boolean;
  /** The user asked for the start card, so nothing but the user takes it away. */
  startCardOpened: boolean;
  historyRequested: ReadonlySet<string>;
  activeTab: AppTab;
  marketplaceView: MarketplaceViewState;
  sidebarCollapsed: boolean;
  sidebarWidth: number;
  workspaces: WorkspaceListEntry[];
  workspaceListError: string | null;
  selectedWorkspaceId: string | null;
  _clientId: string | null;
  agentSlug: string;
  draftPermissionMode: PermissionMode;
}

export interface AppActions {
  setMarketplaceView: (view: MarketplaceViewState) => void;
  openMarketplaceListing: (listingId: string) => void;
  openMarketplaceProposal: (id: string, publicationId: string) => void;
  setPrompt: (text: string) => void;
  /** Changes what is being written in a session, or for a new one, whether it is open or not. */
  changeDraft: (id: string | null, change: (text: string) => string) => void;
  changeAttachments: (id: string, change: (attachments: PromptAttachment[]) => PromptAttachment[]) => void;
  setCwd: (path: string) => void;
  setDraftWorkspaceId: (id: string | null) => void;
  setStartTarget: (cwd: string, workspaceId: string | null) => void;
  /** `item` is the prompt that the start carries. */
  setPendingStart: (pending: boolean, item?: QueuedPrompt) => void;
  setPendingStartPrompt: (prompt: string | null) => void;
  setGlobalError: (text: string | null) => void;
  setShowStartModal: (shown: boolean) => void;
  /** Each session shows its own draft; `withDraft` takes along what is being written now. */
  setActiveSessionId: (id: string | null, options?: { withDraft?: boolean }) => void;
  setActiveTab: (tab: AppTab) => void;
  toggleSidebar: () => void;
  setSidebarWidth: (px: number) => void;
  selectWorkspace: (id: string | null) => void;
  setAgentSlug: (slug: string) => void;
  setDraftPermissionMode: (mode: PermissionMode) => void;
  setSessionPermissionMode: (id: string, mode: PermissionMode) => void;
  setSessionWorkspaceTarget: (id: string, workspaceId?: string | null, cwd?: string | null) => void;
  markHistoryRequested: (id: string) => void;
  /** Lets the first page be asked for again where it failed: of one session, or of all. */
  retryFailedHistory: (id?: string) => void;
  /** Server events are no longer heard: what they would have changed is asked for again afterwards. */
  stopListening: () => void;
  setHistoryLoading: (id: string, loading: boolean) => void;
  resolvePermissionRequest: (id: string, toolUseId: string) => void;
  /** With a prompt: queues it and shows it in the transcript. Without one: empties the queue. */
  setQueuedPrompt: (id: string, prompt?: QueuedPrompt) => void;
  removeQueuedPrompts: (id: string, queueItemIds: string[]) => void;
  handleServerEvent: (event: ServerEvent) => void;
}

export type AppState = AppData & AppActions;
