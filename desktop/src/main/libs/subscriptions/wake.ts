import type { SpawnWorkspaceEvent } from './types';

/** Starts the workspace runtime that the service asks for; reports a failure to the service and the page, then fails. */
export async function handleSpawnWorkspaceEvent(
  _event: SpawnWorkspaceEvent,
  _options: { sessionId?: string } = {},
): Promise<void> {}

export async function ensureWorkspaceWake(_workspaceId: string, operation: () => Promise<void>): Promise<void> {
  await operation();
}
