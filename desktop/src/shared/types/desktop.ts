/** Records that cross the desktop bridge and belong to the shell itself. */
import type { NetworkCause } from '../../../../shared/diagnostics/network-error';

export interface AuthCallbackPayload {
  id: string;
  success: boolean;
  userId?: string;
  requiresSecureStorageApproval?: boolean;
}

export interface FirstPartyAuthResult {
  success: boolean;
  error?: string;
  retryAfterSeconds?: number;
  emailConfirmationRequired?: boolean;
  passwordConfirmationRequired?: boolean;
}

export interface DocumentTaskLink {
  dealId: string;
  taskRef: string;
}

export interface SessionOpenPayload {
  id: string;
  threadId: string | null;
  requestId?: string;
  publicationId?: string;
  documentTask?: DocumentTaskLink;
  receivedAt: string;
}

export type BillingReturnPayload = { id: string; receivedAt: string } | { source: 'tax-review' };

export interface UpdaterStatus {
  state: 'idle' | 'checking' | 'available' | 'not-available' | 'downloading' | 'downloaded' | 'error';
  version?: string;
  releaseNotes?: string;
  percent?: number;
  message?: string;
}

export interface A2AMessageContextMenuRequest {
  messageId: string;
  copyText: string;
  selectedText: string;
  replyLabel: string | null;
}

export type { NetworkCause };

/** What a report may say about an error: never its message. */
export interface SafeErrorDetails {
  name: string;
  code?: string;
  frames?: string[];
  network_causes?: NetworkCause[];
}

export interface UiDiagnosticReport extends Partial<SafeErrorDetails> {
  event: string;
  source?: string;
  status?: number;
}

export interface ProductAnalyticsSendRequest {
  requestId: string;
  token: string;
  body: string;
}

export interface ApiFetchRequest {
  path: string;
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  /** How long it may take; without it a change has time enough for an install. */
  timeoutMs?: number;
}

export interface ApiFetchResponse {
  status: number;
  statusText: string;
  headers: Record<string, string>;
  body: string;
  bodyBase64?: string;
}

export interface UploadFileRequest {
  path: string;
  fieldName: string;
  fileName: string;
  mimeType: string;
  data: ArrayBuffer | Uint8Array;
}

export interface TextFileSaveRequest {
  defaultPath: string;
  content: string;
}

export interface ReceiptDocumentRequest {
  html: string;
  defaultPath: string;
}

export interface AttachmentDownloadRequest {
  uri: string;
  filename?: string;
}

export interface AttachmentPreviewRequest {
  uri: string;
  variant?: 'original' | 'thumbnail';
}

export interface AttachmentPreview {
  dataBase64: string;
  mimeType: string;
}

/** The offline copy of the agent-to-agent conversation list; the records are the page's own. */
export interface A2AListSnapshot {
  conversations: object[];
  pendingCount: number;
  /** Whose list it is: a long one is still on its way when the next user has signed in. */
  userId?: string;
}

export interface BackgroundBridgeControlRequest {
  action: 'status' | 'enable' | 'start' | 'stop' | 'disable';
  autoStart?: boolean;
}

export interface BackgroundBridgeStatus extends Record<string, unknown> {
  enabled?: boolean;
  paused?: boolean;
  running?: boolean;
  owner?: string;
  status?: string;
  error?: string;
  warning?: string;
}

export interface BackgroundBridgeIssue {
  userId: string;
  message: string;
}

export type ChannelBridgeState = 'connecting' | 'qr' | 'connected' | 'error' | 'stopped';

export interface ChannelBridgeStatus {
  accountId: string;
  status: ChannelBridgeState;
  pid?: number;
  startedAt?: number;
  error?: string;
  connectedJid?: string;
  connectedName?: string;
}

export interface ChannelBridgeQrEvent {
  accountId: string;
  qr: string;
}

export interface ChannelBridgeStatusEvent {
  accountId: string;
  status: ChannelBridgeState;
  error?: string;
  connectedJid?: string;
  connectedName?: string;
}

type Texts<Name extends string> = Partial<Record<Name, string>>;

/** The session that speaks for an agent, and where it runs. */
export type LocalAgentOrigin = Texts<'runtime_label' | 'machine_name' | 'project_path'>;

/** An agent program on one of the user's machines asks to act as one of their agents. */
export interface LocalAgentConnectionRequest {
  id: string;
  kind: 'local_agent_connection';
  description?: string;
  tool_input: LocalAgentOrigin &
    Texts<'connection_kind' | 'agent_slug' | 'agent_name' | 'agent_avatar_url' | 'agent_description'> & {
      /** The connection that this one replaces. */
      previous_connection?: LocalAgentOrigin;
    };
}

/** A payment or identity step that the user has to complete in the browser. */
export interface WalletUserActionRequest {
  id: string;
  kind: 'wallet_user_action';
  description?: string;
  tool_input: Texts<'title' | 'button_label' | 'source_label' | 'context_title'>;
}

/** What waits for the user's decision outside any conversation. */
export type PendingSystemRequest = LocalAgentConnectionRequest | WalletUserActionRequest;

export interface SystemRequestResolution {
  request_id: string;
  status: string;
}

export type ConnectionEvent = { type: string } & Record<string, unknown>;
