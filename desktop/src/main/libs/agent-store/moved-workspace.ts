/**
 * An agent's folder moves when its handle changes, while its conversations go on in the place where they began. So the
 * old handle keeps a way to the working folder, until another agent gets it.
 */
import { existsSync, lstatSync, mkdirSync, readdirSync, rmSync, symlinkSync } from 'node:fs';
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

export function removeWayToWorkspace(userRoot: string, slug: string): void {
  if (isWayToWorkspace(userRoot, slug)) rmSync(agentDirIn(userRoot, slug), { recursive: true });
}
