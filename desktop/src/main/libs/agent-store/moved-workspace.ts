/**
 * An agent's folder moves when its handle changes, while its conversations go on in the place where they began. So the
 * old handle keeps a way to the working folder, until another agent gets it.
 */
import { existsSync, lstatSync, mkdirSync, readdirSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { reportHandled } from '../../../shared/report-handled';
import { agentDirIn, workspaceDirIn } from './folders';

export function leaveWayToWorkspace(userRoot: string, oldSlug: string, slug: string): void {
  try {
    mkdirSync(agentDirIn(userRoot, oldSlug), { recursive: true });
    symlinkSync(workspaceDirIn(userRoot, slug), workspaceDirIn(userRoot, oldSlug), 'junction');
  } catch (error) {
    reportHandled(error);
  }
}

/** Whether nothing but such a way is left of the folder. */
export function isWayToWorkspace(userRoot: string, slug: string): boolean {
  const folder = agentDirIn(userRoot, slug);
  if (!existsSync(folder) || readdirSync(folder).join() !== 'workspace') return false;
  return lstatSync(workspaceDirIn(userRoot, slug)).isSymbolicLink();
}

/** What an agent has left that is no more gives way. It is kept beside the agents: files of the user may be in it. */
export function freeHandle(userRoot: string, slug: string): void {
  removeWayToWorkspace(userRoot, slug);
  const folder = agentDirIn(userRoot, slug);
  if (!existsSync(folder)) return;
  const kept = join(userRoot, 'former-agents');
  mkdirSync(kept, { recursive: true });
  renameSync(folder, join(kept, `${slug}-${Date.now()}`));
}

export function removeWayToWorkspace(userRoot: string, slug: string): void {
  if (isWayToWorkspace(userRoot, slug)) rmSync(agentDirIn(userRoot, slug), { recursive: true });
}
