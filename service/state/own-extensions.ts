/**
 * Extensions that people have put into their folders themselves. They are read through the computer that has the
 * folder; while it is away, what was last read still counts.
 */
import { posix } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { singleFlight } from '../../desktop/src/shared/async';
import { type Fields, isPlainObject } from '../../desktop/src/shared/values';
import {
  HOOKS_FILE,
  type Hook,
  type Plugin,
  readHook,
  readHooks,
  readPlugin,
  readPlugins,
  readRecord,
  readServers,
  readSkill,
  readSkills,
  SERVERS_FILE,
  type Server,
  type Skill,
} from '../extensions/package';
import { areaState, type Service } from '../service';
import { accountsOf } from './accounts';
import { agentsOf } from './agents';
import { keyOf, type Place } from './extensions';
import { type Folder, FolderAway, foldersOf } from './folders';
import { workspacesOf } from './workspaces';

interface OwnContent {
  skills: Skill[];
  plugins: Plugin[];
  hooks: Hook[];
  servers: Server[];
}

interface ReadContent extends OwnContent {
  /** How far the folder could be read, in the form of the API. */
  status: { status: 'ok' } | { status: 'unavailable'; reason: string };
}

const NOTHING: OwnContent = { skills: [], plugins: [], hooks: [], servers: [] };

class OwnExtensions {
  private readonly lastRead = new Map<string, OwnContent>();
  private readonly reading = singleFlight<string, ReadContent>();
  private changes = 0;

  constructor(private readonly service: Service) {}

  /** The lists of one screen are asked for at the same time; one read serves them all until something changes. */
  read(place: Place): Promise<ReadContent> {
    return this.reading(`${this.changes} ${keyOf(place)}`, () => this.readNow(place));
  }

  private async readNow(place: Place): Promise<ReadContent> {
    const home = this.homeOf(place);
    const away = (reason: string): ReadContent => ({
      ...(this.lastRead.get(keyOf(place)) ?? NOTHING),
      status: { status: 'unavailable', reason },
    });
    if (!home) return away('missing_user_root_workspace_id');
    if (!home.isOnline()) return away('workspace_offline_or_unregistered');
    const { folder, path } = home;
    const [skills, plugins, hooks, servers] = await Promise.all([
      readSkills(folder, path),
      readPlugins(folder, path),
      readHooks(folder, path),
      readServers(folder, path),
    ]);
    // It may have gone in the middle, and then what is missing says nothing.
    if (!home.isOnline()) return away('workspace_read_failed');
    const content = { skills, plugins, hooks, servers };
    this.lastRead.set(keyOf(place), content);
    return { ...content, status: { status: 'ok' } };
  }

  /** False when no such folder is there. */
  async removePackage(place: Place, kind: 'skill' | 'plugin', name: string): Promise<boolean> {
    const home = this.openHomeOf(place);
    const all = posix.join(home.path, `${kind}s`);
    for (const entry of await home.folder.list(all).catch(() => [])) {
      const path = posix.join(all, entry.name);
      const found = await (kind === 'skill' ? readSkill : readPlugin)(home.folder, path);
      if (found?.name !== name) continue;
      await home.folder.remove(path);
      this.changes += 1;
      return true;
    }
    return false;
  }

  removeHook(place: Place, removed: Hook): Promise<boolean> {
    return this.edit(place, HOOKS_FILE, ({ hooks }) => {
      const matchers = isPlainObject(hooks) ? hooks[removed.event] : undefined;
      if (!isPlainObject(hooks) || !Array.isArray(matchers)) return false;
      const isRemoved = (matcher: unknown) => isDeepStrictEqual(readHook(removed.event, matcher), removed);
      hooks[removed.event] = matchers.filter((matcher) => !isRemoved(matcher));
      return matchers.some(isRemoved);
    });
  }

  removeServer(place: Place, name: string): Promise<boolean> {
    return this.edit(place, SERVERS_FILE, ({ mcpServers }) => {
      if (!isPlainObject(mcpServers) || !Object.hasOwn(mcpServers, name)) return false;
      return delete mcpServers[name];
    });
  }

  /** Writes a file anew when the change finds in it what it looks for. */
  private async edit(place: Place, file: string, change: (record: Fields) => boolean): Promise<boolean> {
    const home = this.openHomeOf(place);
    const path = posix.join(home.path, file);
    const record = await readRecord(home.folder, path);
    if (!record || !change(record)) return false;
    await home.folder.write(path, `${JSON.stringify(record, null, 2)}\n`);
    this.changes += 1;
    return true;
  }

  private openHomeOf(place: Place) {
    const home = this.homeOf(place);
    if (!home?.isOnline()) throw new FolderAway();
    return home;
  }

  /** Where a level's files lie: the user's and the agents' in the user's folder on the computer that was chosen. */
  private homeOf(place: Place): { folder: Folder; path: string; isOnline: () => boolean } | null {
    const { userId, scope, id } = place;
    const home = (workspaceId: string, path: string) => ({
      folder: foldersOf(this.service).connected(workspaceId),
      path,
      isOnline: () => workspacesOf(this.service).isOnline(workspaceId),
    });
    if (scope === 'workspace') return home(id, '.kavu');
    const agent = scope === 'agent' ? agentsOf(this.service).find(userId, id) : undefined;
    const machineId = agent
      ? agent.config.target_machine_id || agent.project.machine_id
      : accountsOf(this.service).byId(userId)?.config.default_user_scope_machine_id;
    if (!machineId) return null;
    return home(`${userId}/${machineId}/user-root`, agent ? posix.join('agents', agent.slug) : '.');
  }
}

export const ownExtensionsOf = areaState((service) => new OwnExtensions(service));
