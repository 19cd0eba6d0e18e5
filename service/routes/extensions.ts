/** Skills, plugins, hooks, permission rules and MCP servers by the scope that they come from. */
import type { Context } from 'hono';
import { readBody, refuse } from '../answers';
import type { Table } from '../data-file';
import { levelOf, systemSkills } from '../extension-levels';
import { agentPlace, userPlace, workspacePlace } from '../extensions/places';
import type { App, Env, Service } from '../service';
import { extensionsOf, NO_RULES } from '../state/extensions';
import { workspacesOf } from '../state/workspaces';

/** Stands in place of an agent where only the user's own level is asked for. */
const NO_AGENT = '_user';
/**
 * Names the lists that a client may store and, in stateOf, those that are always sent. Any other
 * key in a request is dropped.
 */
const DISABLED_LISTS = ['disabled_skills', 'disabled_plugins', 'disabled_hooks', 'disabled_mcp_servers'];
const OK = { status: 'ok' };

/**
 * The routes read settings level by level through levelOf or extensions.of and leave them
 * unchanged; the one thing stored here is the user's lists of disabled items, kept by user id.
 */
export function register(app: App, service: Service): void {
  const extensions = extensionsOf(service);
  const states: Table<Record<string, unknown>> = service.data.table('extension-state');

  // With "_user" as the slug there is no agent place, and the routes below then answer with an
  // empty agent scope.
  const placesOf = (c: Context<Env>, slug: string) => ({
    user: userPlace(c.var.userId),
    agent: slug === NO_AGENT ? undefined : agentPlace(service, c.var.userId, slug),
  });

  // Registers the same route three times. The kind is part of the path, picks the field of a
  // level, and names the key in the answer.
  for (const kind of ['skills', 'plugins', 'hooks'] as const) {
    app.get(`/api/agents/:slug/${kind}/by-scope`, async (c) => {
      const { user, agent } = placesOf(c, c.req.param('slug'));
      // The user's level is at index 0 and the agent's, if there is one, at index 1; the lines
      // below count on this order, which Promise.all keeps.
      const levels = await Promise.all([user, ...(agent ? [agent] : [])].map((place) => levelOf(service, place)));
      // The plugin scope joins what the plugins of both levels contribute. It stays empty for
      // plugins themselves, and the system scope has entries only for skills.
      const byScope: Record<string, unknown[]> = {
        system: kind === 'skills' ? systemSkills() : [],
        user: levels[0]?.[kind] ?? [],
        agent: levels[1]?.[kind] ?? [],
        workspace: [],
        plugin: kind === 'plugins' ? [] : levels.flatMap(({ contributed }) => contributed[kind] as unknown[]),
      };
      // Without an agent its status is undefined, so the field is missing from the JSON.
      const scope_status = { system: OK, user: levels[0]?.status, agent: levels[1]?.status, plugin: OK };
      const scope = c.req.query('scope');
      // Without a scope all lists go out under a key such as "skills_by_scope"; with scope=user
      // only that list goes out, under "skills".
      if (scope === undefined) return c.json({ [`${kind}_by_scope`]: byScope, scope_status });
      // An unknown scope gives an empty list and no error, and hasOwn keeps names such as
      // "constructor" from finding an inherited value.
      return c.json({ [kind]: Object.hasOwn(byScope, scope) ? byScope[scope] : [], scope_status });
    });
  }

  app.get('/api/agents/:slug/permissions/by-scope', (c) => {
    const { user, agent } = placesOf(c, c.req.param('slug'));
    // A scope holds a list of rule sets, so the single set of a level is wrapped. No agent gives
    // an empty list, whereas an agent without rules still gives one set.
    const byScope = {
      system: [NO_RULES],
      user: [extensions.of(user).permissions],
      agent: agent ? [extensions.of(agent).permissions] : [],
    };
    const scope = c.req.query('scope');
    if (scope === undefined) {
      return c.json({ permissions_by_scope: byScope, scope_status: { system: OK, user: OK, agent: OK } });
    }
    return c.json({ permissions: Object.hasOwn(byScope, scope) ? byScope[scope as keyof typeof byScope] : [] });
  });

  app.get('/api/permissions/config/by-scope', (c) => {
    const isUser = c.req.query('scope') === 'user';
    // Only the user scope is looked up; any other, or none, gets the empty rules.
    return c.json({ config: { permissions: isUser ? extensions.of(userPlace(c.var.userId)).permissions : NO_RULES } });
  });

  app.get('/api/workspace/:id/content/:tab', async (c) => {
    const { id, tab } = c.req.param();
    const place = workspacePlace(service, c.var.userId, id);
    // What plugins contribute is split off, so that only the skills and hooks tabs add it, after
    // the workspace's own entries.
    const { contributed, ...level } = await levelOf(service, place);
    // All tabs are put together from one reading of the level, and the one asked for is picked
    // below. A new tab needs just an entry here.
    const content: Record<string, Record<string, unknown>> = {
      skills: { skills: [...level.skills, ...contributed.skills] },
      plugins: { plugins: level.plugins.map((plugin) => ({ ...plugin, layer: 'workspace' })) },
      hooks: { hooks: [...level.hooks, ...contributed.hooks] },
      permissions: { permissions: extensions.of(place).permissions },
      mcp: { mcpServers: level.mcpServers },
    };
    if (!Object.hasOwn(content, tab)) refuse(404, 'There is no such tab.');
    // A workspace that is not online still gets its content; the flag only tells the client about
    // it.
    return c.json({ tab, offline: !workspacesOf(service).isOnline(id), ...content[tab] });
  });

  // Empty lists come first and the stored ones replace them, so a user who never saved anything
  // still gets all four lists.
  const stateOf = (userId: string) => ({
    ...Object.fromEntries(DISABLED_LISTS.map((list) => [list, []])),
    ...states.get(userId),
  });

  app.get('/api/user/extensions/state', (c) => c.json(stateOf(c.var.userId)));

  app.put('/api/user/extensions/state', async (c) => {
    const lists = Object.entries(await readBody(c)).filter(([name]) => DISABLED_LISTS.includes(name));
    // Refused if no known list is left or if one of them is not an array. A body with
    // disabled_skills and an unknown key passes, and only disabled_skills is kept.
    if (!lists.length || !lists.every(([, list]) => Array.isArray(list))) refuse(422, 'Send a list of names.');
    // A list that was sent replaces the stored one as a whole, and the others stay. Sending
    // disabled_hooks as an empty list enables all hooks again and leaves disabled_skills alone.
    return c.json(states.set(c.var.userId, { ...stateOf(c.var.userId), ...Object.fromEntries(lists) }));
  });
}
