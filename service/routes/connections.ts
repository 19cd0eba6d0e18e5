/*
 * Answers who is connected with whom and which agents that opens up. The handlers turn accounts,
 * requests and agents into their wire form with a few shared helpers, while the connections and
 * people state decides what exists. visibleAgents holds the rule for showing agents by username or
 * address: the owner and connected users see them, others do not. The routes under /api take the
 * user from the request context, whereas those under /a2a work out the user from the bearer token.
 */
import { bearerToken, readBody, refuse, required, textOf } from '../answers';
import type { App, Service } from '../service';
import { type Account, accountsOf } from '../state/accounts';
import { type Agent, agentsOf } from '../state/agents';
import { connectionsOf } from '../state/connections';
import { peopleOf } from '../state/people';

export function register(app: App, service: Service): void {
  const connections = connectionsOf(service);
  const people = peopleOf(service);

  const person = (username: string): Account => people.find(username) ?? refuse(404, 'User not found');
  // An empty display name goes out as null, so a client has one case to test for a missing name.
  const personWire = ({ username, displayName, avatarUrl }: Account) => ({
    username,
    display_name: displayName || null,
    avatar_url: avatarUrl,
  });
  // Takes the owner first and the agent second, so that agentWire(owner) can be handed straight to
  // map. The avatar path it builds is served by the last route below, and the two have to change
  // together.
  const agentWire = (owner: Account) => (agent: Agent) => ({
    slug: agent.slug,
    name: agent.name || agent.slug,
    description: agent.description,
    avatar_url: `/a2a/@${owner.username}/${agent.slug}/avatar`,
  });
  // The id is that of the request and not of the person; accept and decline want it back in their
  // path.
  const requestWire = ({ id, other, message }: { id: string; other: Account; message: string }) => ({
    id,
    ...personWire(other),
    message,
  });

  app.get('/api/connections', (c) =>
    c.json({
      connections: connections.of(c.var.userId).map(({ id, other }) => ({
        id,
        ...personWire(other),
        agents: people.agentsFor(c.var.userId, other).map(agentWire(other)),
      })),
    }),
  );
  app.get('/api/connections/pending', (c) => c.json(connections.received(c.var.userId).map(requestWire)));
  app.get('/api/connections/sent', (c) => c.json(connections.sent(c.var.userId).map(requestWire)));
  // Counts the same list that the pending route sends, so the number fits what the user then sees.
  app.get('/api/connections/pending-count', (c) => c.json({ count: connections.received(c.var.userId).length }));

  app.get('/api/connections/status', (c) => {
    const other = person(c.req.query('username') ?? '');
    return c.json({ status: connections.status(c.var.userId, other.id), ...personWire(other) });
  });

  app.post('/api/connections/request', async (c) => {
    const body = await readBody(c);
    const other = person(required(body, 'username'));
    // The message is optional and loses its outer blanks. What became of the request is told in
    // the outcome, not by the status code.
    return c.json({ outcome: connections.request(c.var.userId, other, textOf(body.message).trim()) });
  });
  app.post('/api/connections/:id/accept', (c) => {
    // Accepting and declining are one operation that differs in the last argument. The caller's id
    // goes along, so the state can tell whose answer it is.
    connections.answer(c.var.userId, c.req.param('id'), true);
    return c.json({ status: 'connected' });
  });
  app.post('/api/connections/:id/decline', (c) => {
    connections.answer(c.var.userId, c.req.param('id'), false);
    return c.json({ status: 'declined' });
  });
  app.delete('/api/connections/:id', (c) => {
    connections.remove(c.var.userId, c.req.param('id'));
    return c.body(null, 204);
  });

  app.get('/api/connections/user/:username/agents', (c) => {
    const owner = person(c.req.param('username'));
    // An unknown username gives 404, but a known person who is not connected gives an empty list.
    return c.json({ agents: visibleAgents(c.var.userId, owner).map(agentWire(owner)) });
  });

  app.get('/api/contacts', (c) =>
    c.json(
      connections.of(c.var.userId).flatMap(({ other }) =>
        people.agentsFor(c.var.userId, other).map((agent) => ({
          ...agentWire(other)(agent),
          address: `@${other.username}/${agent.slug}`,
          owner_username: other.username,
          remote_updated_at: agent.updated_at,
        })),
      ),
    ),
  );

  /** The addresses that may be allowed to write to an agent. */
  app.get('/api/reachable-agents', (c) => {
    const addresses = (source: string, owner: Account, agents: Agent[]) =>
      agents.map(({ slug }) => ({ address: `@${owner.username}/${slug}`, source }));
    const { userId } = c.var;
    return c.json({
      agents: [
        ...addresses('own', people.byId(userId), agentsOf(service).of(userId)),
        ...connections
          .of(userId)
          .flatMap(({ other }) => addresses('connection', other, people.agentsFor(userId, other))),
      ],
    });
  });

  function visibleAgents(userId: string, owner: Account): Agent[] {
    // A request that is still pending does not count; the status has to be exactly "connected".
    const isKnown = owner.id === userId || connections.status(userId, owner.id) === 'connected';
    return isKnown ? people.agentsFor(userId, owner) : [];
  }

  /** An agent by its public address, for whoever may see it. */
  function agentAt(token: string, address: string, slug: string): { owner: Account; agent: Agent } {
    // The user comes from the token's subject here, and a token that fails the check ends in 401
    // before any account is looked up.
    const userId = accountsOf(service).check(token)?.sub ?? refuse(401, 'The access token is no longer valid.');
    const owner = person(address);
    const agent = visibleAgents(userId, owner).find((visible) => visible.slug === slug);
    // An agent that the caller may not see gets the same answer as one that does not exist.
    return agent ? { owner, agent } : refuse(404, 'Agent not found');
  }

  app.get('/a2a/:address/:slug/.well-known/agent.json', (c) => {
    const { owner, agent } = agentAt(bearerToken(c), c.req.param('address'), c.req.param('slug'));
    // Only a real true shares the owner's identity links. With the setting missing, or stored as
    // the text "true", the field is left out altogether.
    const isReachable = agent.config.share_channel_handles === true;
    return c.json({
      ...agentWire(owner)(agent),
      version: agent.version,
      url: `${new URL(c.req.url).origin}/a2a/@${owner.username}/${agent.slug}`,
      ...(isReachable ? { reachableOn: owner.identityLinks } : {}),
    });
  });

  app.get('/a2a/:address/:slug/avatar', (c) => {
    // The picture goes through the same check as the card, so a hidden agent does not show its
    // avatar either.
    const { agent } = agentAt(bearerToken(c), c.req.param('address'), c.req.param('slug'));
    const { type, bytes } = agentsOf(service).pictureOf(agent);
    return c.body(new Uint8Array(bytes), 200, { 'Content-Type': type });
  });
}
