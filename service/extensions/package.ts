/** What a folder of skills, hooks and servers holds: in a repository, in a project or in an agent's home. */
import { posix } from 'node:path';
import { type Fields, isPlainObject, isText } from '../../desktop/src/shared/values';

export interface Skill {
  name: string;
  description: string;
}

/** Commands that run when an event happens to a tool whose name fits. */
export interface Hook {
  event: string;
  /**
   * Holds `*` when the matcher was missing or empty, so it is never an empty text when it comes
   * from `readHook`.
   */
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

export interface Server {
  name: string;
  config: Fields;
}

export const HOOKS_FILE = 'hooks/hooks.json';
export const SERVERS_FILE = '.mcp.json';

/** Fails for what isn't there. */
export interface Files {
  /**
   * Paths are relative to a root that the implementation chooses. The readers here turn a
   * rejection into "nothing there".
   */
  list(path: string): Promise<{ name: string; type: string }[]>;
  read(path: string): Promise<{ bytes: Buffer }>;
}

/** The skill that a folder is; none without its `SKILL.md`. */
export async function readSkill(files: Files, folder: string, name = posix.basename(folder)): Promise<Skill | null> {
  const text = await readText(files, posix.join(folder, 'SKILL.md'));
  if (text === null) return null;
  // Without a head between two `---` lines, `head` is empty and each field below is undefined.
  const [, head = ''] = /^---\r?\n([\s\S]*?)\r?\n---/.exec(text) ?? [];
  // The gap after the colon may hold only spaces and tabs, so an empty value does not swallow the
  // next line. Quotes go only when the same one stands at both ends: `"Tidies up"` becomes `Tidies
  // up`.
  const field = (key: string) =>
    new RegExp(`^${key}:[ \\t]*(.*)$`, 'm')
      .exec(head)?.[1]
      ?.trim()
      .replace(/^(["'])(.*)\1$/, '$2');
  // An empty name falls back to the folder's, whereas an empty description is kept as it is.
  return { name: field('name') || name, description: field('description') ?? '' };
}

/** The plugin that a folder is; none when nothing of one lies there. */
export async function readPlugin(files: Files, folder: string, name = posix.basename(folder)): Promise<Plugin | null> {
  // A missing part arrives as null or an empty list instead of a rejection, so one absent file
  // does not fail the other two.
  const [about, skills, hooks] = await Promise.all([
    readRecord(files, posix.join(folder, 'plugin.json')),
    readSkills(files, folder),
    readHooks(files, folder),
  ]);
  // `plugin.json` is optional: a folder with just one skill or hook still counts as a plugin,
  // under its folder's name.
  if (!about && !skills.length && !hooks.length) return null;
  const field = (key: string) => (isText(about?.[key]) ? about[key] : '');
  return {
    name: field('name') || name,
    version: field('version') || '1.0.0',
    description: field('description'),
    author: isPlainObject(about?.author) ? String(about.author.name ?? '') : field('author'),
    skills,
    hooks,
  };
}

export const readSkills = (files: Files, folder: string): Promise<Skill[]> =>
  readEach(files, posix.join(folder, 'skills'), readSkill);

export const readPlugins = (files: Files, folder: string): Promise<Plugin[]> =>
  readEach(files, posix.join(folder, 'plugins'), readPlugin);

/** Hooks lie in their file as matchers by event. */
export async function readHooks(files: Files, folder: string): Promise<Hook[]> {
  const byEvent = (await readRecord(files, posix.join(folder, HOOKS_FILE)))?.hooks;
  if (!isPlainObject(byEvent)) return [];
  // A bad matcher is dropped by itself; the others of the same event stay.
  return Object.entries(byEvent).flatMap(([event, matchers]) =>
    Array.isArray(matchers) ? matchers.flatMap((matcher) => readHook(event, matcher) ?? []) : [],
  );
}

/** A matcher as files and requests write it; none when it runs nothing. */
export function readHook(event: string, matcher: unknown): Hook | null {
  if (!isPlainObject(matcher) || !Array.isArray(matcher.hooks)) return null;
  const commands = matcher.hooks.flatMap((hook: unknown) =>
    isPlainObject(hook) && isText(hook.command) && hook.command.trim()
      ? { type: isText(hook.type) ? hook.type : 'command', command: hook.command }
      : [],
  );
  const pattern = isText(matcher.matcher) && matcher.matcher ? matcher.matcher : '*';
  // With no usable command left the whole hook is dropped, so a `Hook` from here has at least one.
  return commands.length ? { event, pattern, commands } : null;
}

export async function readServers(files: Files, folder: string): Promise<Server[]> {
  return serversOf((await readRecord(files, posix.join(folder, SERVERS_FILE)))?.mcpServers);
}

export const serversOf = (byName: unknown): Server[] =>
  isPlainObject(byName)
    ? Object.entries(byName).flatMap(([name, config]) => (isPlainObject(config) ? { name, config } : []))
    : [];

async function readEach<Item>(
  files: Files,
  folder: string,
  read: (files: Files, folder: string) => Promise<Item | null>,
): Promise<Item[]> {
  // A folder that can't be listed counts as empty, since most plugins need not have one.
  const entries = await files.list(folder).catch(() => []);
  // Sorting makes the result independent of the order in which the folder is listed; `Promise.all`
  // then keeps it, whichever read ends first.
  const folders = entries.filter(({ type }) => type === 'directory').sort((a, b) => a.name.localeCompare(b.name));
  const found = await Promise.all(folders.map(({ name }) => read(files, posix.join(folder, name))));
  return found.filter((item): item is Awaited<Item> & Item => item !== null);
}

const readText = (files: Files, path: string): Promise<string | null> =>
  files.read(path).then(
    ({ bytes }) => bytes.toString('utf8'),
    () => null,
  );

export async function readRecord(files: Files, path: string): Promise<Fields | null> {
  try {
    // A missing file, broken JSON and valid JSON that is no plain object, such as a list, all end
    // as null. Callers can't tell these apart.
    const value: unknown = JSON.parse((await readText(files, path)) ?? '');
    return isPlainObject(value) ? value : null;
  } catch {
    return null;
  }
}
