/** Skills, plugins, hooks, permission rules and MCP servers by the scope that they come from. */
import { readBody, refuse } from '../answers';
import type { Table } from '../data-file';
import type { App, Service } from '../service';
import { agentsOf } from '../state/agents';
import { workspacesOf } from '../state/workspaces';

const SYSTEM_SKILLS = [
  { name: 'summarize', description: 'Shortens long texts without losing the point', source: 'kavu' },
  { name: 'plan-week', description: 'Turns a list of wishes into a week', source: 'kavu' },
];

const DISABLED_LISTS = ['disabled_skills', 'disabled_plugins', 'disabled_hooks', 'disabled_mcp_servers'];
const NO_RULES = { allow: [], deny: [], ask: [] };
const OK = { status: 'ok' };

export function register(app: App, service: Service): void {
  const states: Table<Record<string, unknown>> = service.data.table('extension-state');

  for (const kind of ['skills', 'plugins', 'hooks'] as const) {
    app.get(`/api/agents/:slug/${kind}/by-scope`, (c) => {
      const slug = c.req.param('slug');
      if (slug !== '_user' && !agentsOf(service).find(c.var.userId, slug)) refuse(404, 'Agent not found');
      const system = kind === 'skills' ? SYSTEM_SKILLS : [];
      const byScope = { system, user: [], agent: [], workspace: [], plugin: [] };
      const scope = c.req.query('scope');
      return c.json({
        ...(scope ? { [kind]: byScope[scope as keyof typeof byScope] ?? [] } : { [`${kind}_by_scope`]: byScope }),
        scope_status: { system: OK, user: OK, agent: OK, plugin: OK },
      });
    });
  }

  app.get('/api/agents/:slug/permissions/by-scope', (c) =>
    c.json({
      permissions: [NO_RULES],
      permissions_by_scope: { system: [NO_RULES], user: [NO_RULES], agent: [NO_RULES] },
      scope_status: { system: OK, user: OK, agent: OK },
    }),
  );

  app.get('/api/permissions/config/by-scope', (c) => c.json({ config: { permissions: NO_RULES } }));

  app.get('/api/mcp/config/by-scope', (c) => c.json({ config: { mcpServers: {} } }));

  app.get('/api/workspace/:id/content/:tab', (c) => {
    const { id, tab } = c.req.param();
    const workspaces = workspacesOf(service);
    if (!workspaces.belongs(c.var.userId, id)) refuse(404, 'Workspace not found');
    const content: Record<string, unknown> = {
      skills: [],
      plugins: [],
      hooks: [],
      permissions: NO_RULES,
      mcp: {},
    };
    if (!(tab in content)) refuse(404, 'There is no such tab.');
    return c.json({ tab, offline: !workspaces.isOnline(id), [tab === 'mcp' ? 'mcpServers' : tab]: content[tab] });
  });

  const stateOf = (userId: string) => ({
    ...Object.fromEntries(DISABLED_LISTS.map((list) => [list, []])),
    ...states.get(userId),
  });

  app.get('/api/user/extensions/state', (c) => c.json(stateOf(c.var.userId)));

  app.put('/api/user/extensions/state', async (c) => {
    const lists = Object.entries(await readBody(c)).filter(([name]) => DISABLED_LISTS.includes(name));
    return c.json(states.set(c.var.userId, { ...stateOf(c.var.userId), ...Object.fromEntries(lists) }));
  });

  app.get('/api/installed', (c) => c.json({ items: [] }));
}
