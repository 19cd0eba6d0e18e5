/**
 * The signed-in user's folder on this machine: `~/.kavu/users/<safe user id>/`, with one folder for each agent.
 * Operations take the folder once and work below it, so that a change of account in the middle cannot
 * write into the next user's folder.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { reportHandled } from '../../../shared/report-handled';
import { getSafeUserId } from '../auth';
import { resolveUsersBase } from '../workspace-paths';

const MISSING_USER = '[agents] Missing user_id for local storage path';

export async function getUserRoot(): Promise<string> {
  let safeUserId: string | null = null;
  try {
    safeUserId = await getSafeUserId();
  } catch (error) {
    reportHandled(error);
  }
  if (!safeUserId) throw new Error(MISSING_USER);
  return userRootOf(safeUserId);
}

export const userRootOf = (safeUserId: string): string => join(resolveUsersBase(), safeUserId);

/** File browsing starts at the user's folder whatever the agent. */
export const resolveUserRootForSlug = (_slug: string): Promise<string> => getUserRoot();

export const agentsDirIn = (userRoot: string): string => join(userRoot, 'agents');

/** A slug names one folder; anything that would lead elsewhere is refused. */
export function agentDirIn(userRoot: string, slug: string): string {
  if (!slug || slug === '.' || slug === '..' || /[/\\\0]/.test(slug))
    throw new Error(`Invalid agent folder name: ${slug}`);
  return join(agentsDirIn(userRoot), slug);
}

export const workspaceDirIn = (userRoot: string, slug: string): string => join(agentDirIn(userRoot, slug), 'workspace');

export const getAgentsDir = async (): Promise<string> => agentsDirIn(await getUserRoot());
export const getDefaultWorkspacePath = async (slug: string): Promise<string> =>
  workspaceDirIn(await getUserRoot(), slug);

/** Creates the agent's workspace folder; where that fails the path is given all the same. */
export function ensureWorkspaceIn(userRoot: string, slug: string): string {
  const path = workspaceDirIn(userRoot, slug);
  try {
    mkdirSync(path, { recursive: true });
  } catch (error) {
    reportHandled(error);
  }
  return path;
}

/** Lower-case letters, digits and "-", beginning with a letter or digit, 2 to 100 characters. */
export const isValidSlug = (slug: string): boolean =>
  /^[a-z0-9][a-z0-9-]*$/.test(slug) && slug.length >= 2 && slug.length <= 100;
