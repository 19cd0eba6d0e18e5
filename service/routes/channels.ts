/**
 * Messaging accounts of agents. What lets into an account is taken in and never given out again. What somebody writes
 * to one goes to its agent, and the agent's answer back through the computer that serves the account.
 */
import { type Body, readBody, refuse, required, textOf } from '../answers';
import { askAgent } from '../ask-agent';
import type { Table } from '../data-file';
import { type App, newId, type Service } from '../service';
import { agentsOf } from '../state/agents';
import { filesOf } from '../state/files';

/**
 * `agentId`, `channel` and `account_id` identify a record; the other fields are kept as the client
 * sent them.
 */
type Channel = Body & { agentId: string; channel: string; account_id: string };

/**
 * Fields that are never stored. A record only notes in `has_token` that one of them was given.
 */
const CREDENTIALS = ['bot_token', 'app_token', 'app_secret', 'encrypt_key', 'verification_token'];

export function register(app: App, service: Service): void {
  const channels: Table<Channel> = service.data.table('agent-channels');

  // Every read, write and deletion by key has to build it here, with the parts in this order.
  const keyOf = (agentId: string, channel: string, accountId: string) => [agentId, channel, accountId].join(' ');
  const agentOf = (userId: string, slug: string) =>
    agentsOf(service).find(userId, slug) ?? refuse(404, 'Agent not found');
  // The channels of a deleted agent go with it, so no record is left pointing to a missing agent.
  agentsOf(service).onDeleted(({ id }) => {
    for (const { agentId, channel, account_id } of channels.all()) {
      if (agentId === id) channels.delete(keyOf(id, channel, account_id));
    }
  });

  // `body` names the agent and the account, `fields` holds what is to be stored. They are the same
  // except on logout, which takes the names from the query.
  function change(userId: string, channel: string, body: Body, fields: Body = body): void {
    const agent = agentOf(userId, required(body, 'agent_slug'));
    const accountId = required(body, 'account_id');
    const key = keyOf(agent.id, channel, accountId);
    // An account that isn't known yet starts out enabled, so any of the actions that use this can
    // create it.
    const known = channels.get(key) ?? { enabled: true, has_token: false };
    const closed = ['agent_slug', ...CREDENTIALS];
    const open = Object.fromEntries(Object.entries(fields).filter(([name]) => !closed.includes(name)));
    const hasToken = known.has_token === true || CREDENTIALS.some((name) => fields[name]);
    const identity = { agentId: agent.id, channel, account_id: accountId };
    // Later parts win: the fields sent replace those known, so a partial body leaves the rest as
    // it was. The identity comes last, so that a field of the same name can't move the record to
    // another agent or account.
    channels.set(key, { ...known, ...open, has_token: hasToken, ...identity });
  }

  app.get('/api/channels', (c) => {
    const agent = agentOf(c.var.userId, c.req.query('agent_slug') ?? '');
    const own = channels.all().filter(({ agentId }) => agentId === agent.id);
    // The internal id is taken out, and the handle that the client knows goes in its place.
    return c.json({ channels: own.map(({ agentId, ...channel }) => ({ ...channel, agent_slug: agent.slug })) });
  });

  // The three actions differ in name only: each merges the fields it was sent into the record.
  for (const action of ['configure', 'policies', 'toggle']) {
    app.post(`/api/channels/:channel/${action}`, async (c) => {
      change(c.var.userId, c.req.param('channel'), await readBody(c));
      return c.json({ saved: true });
    });
  }

  app.post('/api/channels/:channel/logout', (c) => {
    const gone = { has_token: false, connected_jid: '', connected_identity: '' };
    // The query only says which account is meant; no other parameter in it is stored.
    change(c.var.userId, c.req.param('channel'), c.req.query(), gone);
    return c.json({ saved: true });
  });

  app.delete('/api/channels/:channel', (c) => {
    const query = c.req.query();
    const agent = agentOf(c.var.userId, required(query, 'agent_slug'));
    channels.delete(keyOf(agent.id, c.req.param('channel'), required(query, 'account_id')));
    return c.json({ deleted: true });
  });

  app.post('/api/channels/media/upload', async (c) => {
    const { file } = await c.req.parseBody();
    if (!(file instanceof File)) refuse(422, 'The file is missing.');
    const { id, name, type } = await filesOf(service).keep(c.var.userId, file);
    return c.json({ media_id: id, media_url: `/api/channels/media/${id}`, filename: name, mime_type: type });
  });

  /** A message whose answer was lost is sent again. */
  const received = new Set<string>();
  app.post('/api/channels/:channel/bridge-inbound', async (c) => {
    const name = c.req.param('channel');
    const message = await readBody(c);
    const accountId = required(message, 'account_id');
    // The message names the account but not the agent, so a key can't be built and the records are
    // searched. The first match whose agent belongs to the user is taken. A record without
    // `enabled` counts as enabled.
    const channel = channels.all().find((one) => {
      const isSame = one.channel === name && one.account_id === accountId && one.enabled !== false;
      return isSame && agentsOf(service).find(c.var.userId, one.agentId);
    });
    if (!channel) refuse(404, 'No agent has this account.');
    const key = [c.var.userId, name, accountId, textOf(message.id)].join(' ');
    // The answer isn't awaited: the computer hears at once that the message arrived, and the reply
    // follows over its stream. A repeated id is confirmed again but not answered twice. A message
    // without an id can't be recognised, so it is answered each time.
    if (!textOf(message.id) || !received.has(key)) void answer(c.var.userId, channel, message);
    received.add(key);
    return c.json({ received: true });
  });

  async function answer(userId: string, { agentId, channel, account_id, machine_id }: Channel, message: Body) {
    const agents = agentsOf(service);
    const agent = agents.find(userId, agentId);
    if (!agent) return;
    const [chat, mediaUrl] = [textOf(message.conversationId), textOf(message.mediaUrl)];
    // The message goes into the agent's default thread, so everybody who writes to any account of
    // this agent shares one thread. The author fields tell the senders apart.
    const { summary } = await askAgent(service, agents.defaultThread(agent), {
      content: textOf(message.content),
      author: { sender_name: textOf(message.senderName), channel, author_role: 'external' },
      resources: mediaUrl
        ? [{ uri: mediaUrl, title: textOf(message.mediaFilename), type: textOf(message.mediaType) }]
        : [],
    });
    // Without a text from the agent, or a chat to send it to, nothing goes out.
    if (!summary || !chat) return;
    // The `wechat` channel takes a flat message with a request id of its own. Any other channel
    // gets the WhatsApp form, with the text wrapped in `payload`.
    const [event, data] =
      channel === 'wechat'
        ? ['wechat_reply', { request_id: newId('request'), conversation_id: chat, text: summary }]
        : ['whatsapp_send', { payload: { type: 'send', chatId: chat, text: summary } }];
    // Goes to the stream of the machine noted in the channel's record, with the account id added
    // so that the machine knows which account is to send it.
    service.streams.send('machine', textOf(machine_id), event as string, { account_id, ...(data as object) });
  }
}
