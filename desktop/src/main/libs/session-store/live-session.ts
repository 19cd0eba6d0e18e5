import type { PermissionMode, SessionStatus } from '../../../shared/types';
import type { PendingPermissions } from '../execution-stream';
import type { Work } from './work';

/** A session as the running back end knows it. One object a session for as long as it exists: turns and streams hold it. */
export interface LiveSession {
  readonly id: string;
  title: string;
  /** Follows from `work`; only `report` changes either. */
  status: SessionStatus;
  work: Work;
  /** The thread that later turns continue; unset until the service has taken the first one. */
  claudeSessionId?: string;
  cwd?: string;
  workspaceId?: string;
  allowedTools?: string;
  lastPrompt?: string;
  lastEventId?: string;
  lastSseEventId?: string;
  agentSlug?: string;
  permissionMode?: PermissionMode;
  a2aCount?: number;
  /** Known once a sync has run. */
  isDefaultThread?: boolean;
  readonly pendingPermissions: PendingPermissions;
  readonly resolvedPermissionIds: Set<string>;
  abortController?: AbortController;
}

export type SessionUpdates = Partial<
  Omit<LiveSession, 'id' | 'status' | 'work' | 'pendingPermissions' | 'resolvedPermissionIds' | 'abortController'>
> & { createdAt?: number; updatedAt?: number };

export interface NewSessionOptions {
  title: string;
  agentSlug: string;
  cwd?: string;
  workspaceId?: string;
  allowedTools?: string;
  prompt?: string;
  permissionMode?: PermissionMode;
}

/** What the service knows of a session; times in milliseconds. */
export interface ServerSession {
  id: string;
  title?: string;
  isDefaultThread?: boolean;
  cwd?: string;
  workspaceId?: string;
  lastEventId?: string;
  lastSseEventId?: string;
  agentSlug?: string;
  a2aCount?: number;
  permissionMode?: PermissionMode;
  createdAt?: number;
  updatedAt?: number;
}
