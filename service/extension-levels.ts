/** The extensions of one level in the form of the API. */
import { SYSTEM_SKILLS } from './extensions/catalogue';
import type { Hook } from './extensions/package';
import type { Service } from './service';
import { extensionsOf, type Place } from './state/extensions';
import { ownExtensionsOf } from './state/own-extensions';

/** Where the hooks of each level are written down; switching hooks off goes by it. */
const HOOK_FILES: Record<Place['scope'], string> = {
  user: '~/.kavu/hooks/hooks.json',
  agent: 'hooks/hooks.json',
  workspace: '.kavu/hooks/hooks.json',
};

/** What was installed or set up here, and then what lies in the level's folder by the same right. */
export async function levelOf(service: Service, place: Place) {
  const { scope } = place;
  const extensions = extensionsOf(service);
  const own = await ownExtensionsOf(service).read(place);
  const skills = byName(extensions.skills(place), own.skills);
  const plugins = byName(extensions.plugins(place), own.plugins);
  const { hooks, servers } = extensions.of(place);
  return {
    status: own.status,
    skills: skills.map((skill) => ({ ...skill, source: scope, scope })),
    plugins: plugins.map(({ skills, hooks, ...plugin }) => plugin),
    hooks: hookEntries([...hooks, ...own.hooks], HOOK_FILES[scope], scope),
    mcpServers: Object.fromEntries(byName(servers, own.servers).map(({ name, config }) => [name, config])),
    /** What the plugins of this level bring along. */
    contributed: {
      skills: plugins.flatMap(({ name, skills }) =>
        skills.map((skill) => ({ ...skill, source: name, scope: 'plugin' })),
      ),
      hooks: plugins.flatMap(({ name, hooks }) => hookEntries(hooks, `plugins/${name}/hooks/hooks.json`, 'plugin')),
    },
  };
}

/** The first of a name counts. */
const byName = <Item extends { name: string }>(...lists: Item[][]): Item[] =>
  [
    ...new Map(
      lists
        .flat()
        .reverse()
        .map((item) => [item.name, item]),
    ).values(),
  ].reverse();

export const systemSkills = () => SYSTEM_SKILLS.map((skill) => ({ ...skill, source: 'kavu', scope: 'system' }));

/** One entry for each event, with its matchers in order. */
function hookEntries(hooks: Hook[], source: string, scope: string) {
  const events = [...new Set(hooks.map(({ event }) => event))];
  return events.map((event) => ({
    event,
    matchers: hooks.flatMap(({ event: own, pattern, commands }) => (own === event ? { pattern, commands } : [])),
    source,
    scope,
  }));
}
