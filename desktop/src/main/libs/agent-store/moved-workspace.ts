/**
 * An agent's folder moves when its handle changes, while its conversations go on in the place where they began. So the
 * old handle keeps a way to the working folder, until another agent gets it.
 */
import { existsSync, lstatSync, mkdirSync, readdirSync, readlinkSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { reportHandled } from '../../../shared/report-handled';
import { agentDirIn, agentsDirIn, workspaceDirIn } from './folders';

export function leaveWayToWorkspace(userRoot: string, oldSlug: string, slug: string): void {
  try {
    // A way that led on through this handle would end at whoever gets it next.
    for (const earlier of [...waysTo(userRoot, oldSlug), oldSlug]) {
      removeWayToWorkspace(userRoot, earlier);
      mkdirSync(agentDirIn(userRoot, earlier), { recursive: true });
      symlinkSync(workspaceDirIn(userRoot, slug), workspaceDirIn(userRoot, earlier), 'junction');
    }
  } catch (error) {
    reportHandled(error);
  }
}

const waysTo = (userRoot: string, slug: string): string[] =>
  readdirSync(agentsDirIn(userRoot), { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && isWayToWorkspace(userRoot, entry.name))
    .map(({ name }) => name)
    .filter((name) => resolve(readlinkSync(workspaceDirIn(userRoot, name))) === workspaceDirIn(userRoot, slug));

/** Whether nothing but such a way is left of the folder. */
export function isWayToWorkspace(userRoot: string, slug: string): boolean {
  const workspace = lstatSync(workspaceDirIn(userRoot, slug), { throwIfNoEntry: false });
  return workspace?.isSymbolicLink() === true && readdirSync(agentDirIn(userRoot, slug)).length === 1;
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
