/** Messaging accounts of agents. What lets into an account is taken in and never given out again. */
import { type Body, readBody, required } from '../answers';
import type { Table } from '../data-file';
import type { App, Service } from '../service';

type Channel = Body & { userId: string; agent_slug: string; channel: string; account_id: string };

const CREDENTIALS = ['bot_token', 'app_token', 'app_secret', 'encrypt_key', 'verification_token'];

export function register(app: App, service: Service): void {
  const channels: Table<Channel> = service.data.table('channels');

  function change(userId: string, channel: string, body: Body, fields: Body = body): void {
    const agentSlug = required(body, 'agent_slug');
    const accountId = required(body, 'account_id');
    const key = [userId, agentSlug, channel, accountId].join(' ');
    const known = channels.get(key) ?? { enabled: true, has_token: false };
    const open = Object.fromEntries(Object.entries(fields).filter(([name]) => !CREDENTIALS.includes(name)));
    const hasToken = known.has_token === true || CREDENTIALS.some((name) => fields[name]);
    const identity = { userId, agent_slug: agentSlug, channel, account_id: accountId };
    channels.set(key, { ...known, ...open, has_token: hasToken, ...identity });
  }

  app.get('/api/channels', (c) => {
    const slug = c.req.query('agent_slug');
    const own = channels.all().filter(({ userId, agent_slug }) => userId === c.var.userId && agent_slug === slug);
    return c.json({ channels: own.map(({ userId, ...channel }) => channel) });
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
    const names = [required(query, 'agent_slug'), c.req.param('channel'), required(query, 'account_id')];
    channels.delete([c.var.userId, ...names].join(' '));
    return c.json({ deleted: true });
  });
}
