/** Browsing the signed-in user's folder. Nothing outside it is listed or read. */
import { existsSync, lstatSync, mkdirSync, readdirSync, type Stats, statSync } from 'node:fs';
import { isAbsolute, join, relative, resolve } from 'node:path';
import { system } from '../../../platform';
import { reportHandled } from '../../../shared/report-handled';
import type { AgentFileListing, FileNode } from '../../../shared/types';
import { readTextFileSync, textOrDigest } from '../files';
import { getAgentsDir, resolveUserRootForSlug } from './folders';

async function confine(slug: string, relPath: string): Promise<{ root: string; target: string }> {
  const root = await resolveUserRootForSlug(slug);
  const target = resolve(root, relPath);
  const inside = relative(root, target);
  if (inside.startsWith('..') || isAbsolute(inside)) throw new Error('Path traversal not allowed');
  return { root, target };
}

export async function listFiles(slug: string, relPath = '.'): Promise<AgentFileListing> {
  const { root, target } = await confine(slug, relPath);
  if (!statSync(target, { throwIfNoEntry: false })?.isDirectory()) throw new Error('Directory not found');
  return { root, path: relPath, files: listDir(target) };
}

/** The visible entries of a folder: folders first, each kind by name. */
export function listDir(folder: string): FileNode[] {
  if (!existsSync(folder)) return [];
  const nodes = readdirSync(folder)
    .filter((name) => !name.startsWith('.'))
    .flatMap((name): FileNode[] => {
      const about = aboutEntry(join(folder, name));
      if (!about) return [];
      return [about.isDirectory() ? { name, type: 'dir' } : { name, type: 'file', size: about.size }];
    });
  return nodes.sort((a, b) => (a.type === b.type ? a.name.localeCompare(b.name) : a.type === 'dir' ? -1 : 1));
}

/** A link that leads nowhere, or to itself, has only a size of its own; what has gone meanwhile has none. */
function aboutEntry(path: string): Stats | undefined {
  try {
    const about = statSync(path, { throwIfNoEntry: false });
    if (about) return about;
  } catch (error) {
    reportHandled(error);
  }
  return lstatSync(path, { throwIfNoEntry: false });
}

export async function readFile(slug: string, relPath: string): Promise<string> {
  const { target } = await confine(slug, relPath);
  if (!existsSync(target)) throw new Error('File not found');
  return textOrDigest(readTextFileSync(target));
}

/** Opens the agents folder in the system's file manager; the outcome is only logged. */
export async function openFolder(): Promise<void> {
  try {
    const folder = await getAgentsDir();
    mkdirSync(folder, { recursive: true });
    await system.openPath(folder);
  } catch (error) {
    reportHandled(error);
    console.error('[agents] Failed to open agents folder:', error);
  }
}
