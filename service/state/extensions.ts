/** What people added to their agents' abilities: for all their agents, for one agent or for one project. */
import type { PermissionRules } from '../../desktop/src/shared/types';
import type { Table } from '../data-file';
import type { Hook, Plugin, Server, Skill } from '../extensions/package';
import type { Fetched } from '../extensions/repository';
import { areaState, newId, nowText, type Service } from '../service';
import { agentsOf } from './agents';

/** The user's own level, an agent by its id, or a project by its workspace id. */
export interface Place {
  userId: string;
  scope: 'user' | 'agent' | 'workspace';
  id: string;
}

interface Settings {
  hooks: Hook[];
  permissions: PermissionRules;
  servers: Server[];
}

/**
 * Fetched brings the kind and the content; the fields here say where it was installed, from what
 * source and when.
 */
export type Installed = Fetched & {
  id: string;
  place: Place;
  source_type: string;
  source_url: string;
  installed_at: string;
  updated_at: string;
};

/**
 * Places without settings of their own share this very object through `of`. A rule pushed into its
 * arrays would show up at each of them, so a change has to build new arrays.
 */
export const NO_RULES: PermissionRules = { allow: [], deny: [], ask: [] };
export const RULE_SECTIONS = ['allow', 'deny', 'ask'] as const;
export type RuleSection = (typeof RULE_SECTIONS)[number];

/**
 * Gives text such as "u1 agent a7". Places are plain objects, so they are compared and stored by
 * this text and not by identity.
 */
export const keyOf = ({ userId, scope, id }: Place): string => [userId, scope, id].join(' ');

class Extensions {
  private readonly settings: Table<Settings>;
  private readonly installed: Table<Installed>;

  constructor(service: Service) {
    this.settings = service.data.table('extension-settings');
    this.installed = service.data.table('installed-extensions');
  }

  installedBy(userId: string): Installed[] {
    return this.installed.all().filter(({ place }) => place.userId === userId);
  }

  /** The same once more takes the place of the former one. */
  install(place: Place, fetched: Fetched, source: Pick<Installed, 'source_type' | 'source_url'>): Installed {
    const now = nowText();
    // The kind counts as well as the name: a skill and a plugin of the same name stay side by
    // side, and so does the same skill at another place.
    const known = this.installedAt(place).find(
      ({ kind, content }) => kind === fetched.kind && content.name === fetched.content.name,
    );
    // Something installed again keeps its id and its first date, so what refers to it by id still
    // finds it; only updated_at moves on.
    const { id, installed_at } = known ?? { id: newId('installed'), installed_at: now };
    return this.installed.set(id, { ...fetched, ...source, id, place, installed_at, updated_at: now });
  }

  uninstall({ id }: Installed): void {
    this.installed.delete(id);
  }

  /**
   * Leaves neither items nor settings for the place. The loop runs over a filtered copy, so it can
   * delete as it goes.
   */
  forget(place: Place): void {
    for (const item of this.installedAt(place)) this.uninstall(item);
    this.settings.delete(keyOf(place));
  }

  skills(place: Place): Skill[] {
    // The empty array drops the other kinds and lets the type checker see that only skills are
    // left.
    return this.installedAt(place).flatMap((item) => (item.kind === 'skill' ? item.content : []));
  }

  plugins(place: Place): Plugin[] {
    return this.installedAt(place).flatMap((item) => (item.kind === 'plugin' ? item.content : []));
  }

  of(place: Place): Readonly<Settings> {
    // The defaults are made for the answer and not stored; a record comes about only with the
    // first change.
    return this.settings.get(keyOf(place)) ?? { hooks: [], permissions: NO_RULES, servers: [] };
  }

  change(place: Place, change: (settings: Settings) => Partial<Settings>): void {
    const settings = this.of(place);
    // Whole fields are replaced, not merged: a callback that returns only hooks keeps permissions
    // and servers, but its hooks must include the old ones that are to stay.
    this.settings.set(keyOf(place), { ...settings, ...change(settings) });
  }

  private installedAt(place: Place): Installed[] {
    return this.installed.all().filter((item) => keyOf(item.place) === keyOf(place));
  }
}

export const extensionsOf = areaState((service) => {
  const extensions = new Extensions(service);
  // Registered when the state is made. The place built here must give the same key as the one used
  // for installing, or the agent's things would outlive it.
  agentsOf(service).onDeleted(({ id, userId }) => extensions.forget({ userId, scope: 'agent', id }));
  return extensions;
});
