/** What a folder of skills, hooks and servers holds, as it lies in a repository or in a project. */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { PermissionRules } from '../../desktop/src/shared/types';
import { isPlainObject, isText } from '../../desktop/src/shared/values';

export interface Skill {
  name: string;
  description: string;
}

/** Commands that run when an event happens to a tool whose name fits. */
export interface Hook {
  event: string;
  pattern: string;
  commands: { type: string; command: string }[];
}

export interface Plugin {
  name: string;
  version: string;
  description: string;
  author: string;
  skills: Skill[];
  hooks: Hook[];
}

export const NO_RULES: PermissionRules = { allow: [], deny: [], ask: [] };

/** The skill that a folder is; none without its `SKILL.md`. */
export function readSkill(folder: string, name: string): Skill | undefined {
  const text = readText(join(folder, 'SKILL.md'));
  if (text === undefined) return undefined;
  const [, head = ''] = /^---\r?\n([\s\S]*?)\r?\n---/.exec(text) ?? [];
  const field = (key: string) =>
    new RegExp(`^${key}:[ \\t]*(.*)$`, 'm')
      .exec(head)?.[1]
      ?.trim()
      .replace(/^(["'])(.*)\1$/, '$2');
  return { name: field('name') || name, description: field('description') ?? '' };
}

/** The plugin that a folder is; none when nothing of one lies there. */
export function readPlugin(folder: string, name: string): Plugin | undefined {
  const about = readRecord(join(folder, 'plugin.json'));
  const skills = foldersIn(join(folder, 'skills')).flatMap(
    (skill) => readSkill(join(folder, 'skills', skill), skill) ?? [],
  );
  const hooks = readHooks(readRecord(join(folder, 'hooks', 'hooks.json'))?.hooks);
  if (!about && !skills.length && !hooks.length) return undefined;
  const field = (key: string) => (isText(about?.[key]) ? about[key] : '');
  const author = isPlainObject(about?.author) ? String(about.author.name ?? '') : field('author');
  return {
    name: field('name') || name,
    version: field('version') || '1.0.0',
    description: field('description'),
    author,
    skills,
    hooks,
  };
}

/** Hooks as their file holds them: matchers by event. */
function readHooks(byEvent: unknown): Hook[] {
  if (!isPlainObject(byEvent)) return [];
  return Object.entries(byEvent).flatMap(([event, matchers]) =>
    Array.isArray(matchers) ? matchers.flatMap((matcher) => readHook(event, matcher) ?? []) : [],
  );
}

/** A matcher as files and requests write it; none when it runs nothing. */
export function readHook(event: string, matcher: unknown): Hook | undefined {
  if (!isPlainObject(matcher) || !Array.isArray(matcher.hooks)) return undefined;
  const commands = matcher.hooks.flatMap((hook: unknown) =>
    isPlainObject(hook) && isText(hook.command) && hook.command.trim()
      ? { type: isText(hook.type) ? hook.type : 'command', command: hook.command }
      : [],
  );
  const pattern = isText(matcher.matcher) && matcher.matcher ? matcher.matcher : '*';
  return commands.length ? { event, pattern, commands } : undefined;
}

function foldersIn(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? entry.name : []));
  } catch {
    return [];
  }
}

function readText(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return undefined;
  }
}

function readRecord(path: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(readText(path) ?? '');
    return isPlainObject(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
