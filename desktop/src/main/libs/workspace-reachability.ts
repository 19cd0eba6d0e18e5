/*
 * Asks the service whether a workspace is online and turns whatever comes back into one of three
 * words.
 */
import { reportHandled } from '../../shared/report-handled';
import { backendFetch, pathSegment } from './backend-client';

export type WorkspaceReachability = 'reachable' | 'unreachable' | 'unknown';

/** Only a clear answer of the service counts. Never fails. */
export async function checkWorkspaceReachability(workspaceId: string): Promise<WorkspaceReachability> {
  try {
    const answer = await backendFetch(`/api/workspace/${pathSegment(workspaceId)}/status`);
    const online = answer.ok && ((await answer.json()) as { online?: unknown } | null)?.online;
    // A failed answer leaves `online` false without its body being read, so `answer.ok` is checked
    // again; otherwise it would pass for 'unreachable'.
    if (typeof online !== 'boolean' || !answer.ok) return 'unknown';
    return online ? 'reachable' : 'unreachable';
  } catch (error) {
    reportHandled(error);
    return 'unknown';
  }
}
