/** Messaging accounts of agents. What lets into an account is taken in and never given out again. */
import { type Body, readBody, refuse, required } from '../answers';
import type { Table } from '../data-file';
import type { App, Service } from '../service';
import { agentsOf } from '../state/agents';

type Channel = Body & { agentId: string; channel: string; account_id: string };

const CREDENTIALS = ['bot_token', 'app_token', 'app_secret', 'encrypt_key', 'verification_token'];

export function register(app: App, service: Service): void {
  const channels: Table<Channel> = service.data.table('agent-channels');

  const keyOf = (agentId: string, channel: string, accountId: string) => [agentId, channel, accountId].join(' ');
  const agentOf = (userId: string, slug: string) =>
    agentsOf(service).find(userId, slug) ?? refuse(404, 'Agent not found');
  agentsOf(service).onDeleted(({ id }) => {
    for (const { agentId, channel, account_id } of channels.all()) {
      if (agentId === id) channels.delete(keyOf(id, channel, account_id));
    }
  });

  function change(userId: string, channel: string, body: Body, fields: Body = body): void {
    const agent = agentOf(userId, required(body, 'agent_slug'));
    const accountId = required(body, 'account_id');
    const key = keyOf(agent.id, channel, accountId);
    const known = channels.get(key) ?? { enabled: true, has_token: false };
    const closed = ['agent_slug', ...CREDENTIALS];
    const open = Object.fromEntries(Object.entries(fields).filter(([name]) => !closed.includes(name)));
    const hasToken = known.has_token === true || CREDENTIALS.some((name) => fields[name]);
    const identity = { agentId: agent.id, channel, account_id: accountId };
    channels.set(key, { ...known, ...open, has_token: hasToken, ...identity });
  }

  app.get('/api/channels', (c) => {
    const agent = agentOf(c.var.userId, c.req.query('agent_slug') ?? '');
    const own = channels.all().filter(({ agentId }) => agentId === agent.id);
    return c.json({ channels: own.map(({ agentId, ...channel }) => ({ ...channel, agent_slug: agent.slug })) });
  });

  for (const action of ['configure', 'policies', 'toggle']) {
    app.post(`/api/channels/:channel/${action}`, async (c) => {
      change(c.var.userId, c.req.param('channel'), await readBody(c));
      return c.json({ saved: true });
    });
  }

  app.post('/api/channels/:channel/logout', (c) => {
    const gone = { has_token: false, connected_jid: '', connected_identity: '' };
    change(c.var.userId, c.req.param('channel'), c.req.query(), gone);
    return c.json({ saved: true });
  });

  app.delete('/api/channels/:channel', (c) => {
    const query = c.req.query();
    const agent = agentOf(c.var.userId, required(query, 'agent_slug'));
    channels.delete(keyOf(agent.id, c.req.param('channel'), required(query, 'account_id')));
    return c.json({ deleted: true });
  });
}
