/** A workspace as the page lists it: a local runtime, or one that only the service knows. */
export interface WorkspaceListEntry {
  workspaceId: string;
  path: string;
  spawnedAt: number;
  pid?: number;
  machine: string;
  rawMachine?: string;
  modelIdentifier?: string;
  deviceModel?: string;
  deviceSize?: string;
  deviceYear?: string;
  deviceChip?: string;
  deviceDisplayName?: string;
  status: 'online' | 'reconnecting' | 'offline';
  lastActive?: number;
}

export interface WorkspaceListSnapshot {
  workspaces: WorkspaceListEntry[];
  error: string | null;
}

/** One entry of a local folder listing. */
export interface FileNode {
  name: string;
  type: 'dir' | 'file';
  size?: number;
}

export interface AgentFileListing {
  root: string;
  path: string;
  files: FileNode[];
}
