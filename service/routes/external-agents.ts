/** Programs on the user's computers that want to act as an agent, and those that do. */
import { readBody, refuse, textOf } from '../answers';
import { type App, newId, type Service } from '../service';
import { agentsOf, type ExternalRuntime } from '../state/agents';
import { type Approval, approvalsOf } from '../state/approvals';

export function register(app: App, service: Service): void {
  const approvals = approvalsOf(service);
  const agents = agentsOf(service);

  // A request is looked up by user and id together, so an id that belongs to someone else's
  // request gets the same 404 as an unknown one.
  app.post('/api/local-agent-runtime/connection-requests/:id/decision', async (c) => {
    const request = approvals.find(c.var.userId, c.req.param('id')) ?? refuse(404, 'This request is no longer open.');
    const { allow } = await readBody(c);
    if (typeof allow !== 'boolean') refuse(422, 'The decision is missing.');
    // Connecting comes before resolving: if connect throws, resolve isn't reached and the request
    // isn't marked as approved.
    if (allow) connect(request);
    approvals.resolve(request, allow ? 'approved' : 'denied');
    return c.json({ status: allow ? 'approved' : 'denied' });
  });

  /** An agent that the service runs itself stays as it is; the program only speaks for it. */
  function connect({ userId, tool_input: input }: Approval): void {
    const runtime: ExternalRuntime = {
      id: newId('binding'),
      status: 'active',
      runtime: textOf(input.runtime_label).toLowerCase(),
      machine_name: textOf(input.machine_name),
      project_path: textOf(input.project_path),
    };
    const known = agents.find(userId, textOf(input.agent_slug));
    // The new binding takes the place of the old one, whose id then no longer leads to this agent
    // when something asks to disconnect it.
    if (known?.runtime) agents.save(Object.assign(known, { runtime }));
    if (input.connection_kind !== 'create') return;
    const slug = textOf(input.agent_slug);
    // A slug already in use gets a dash and four characters of a new id, so "helper" becomes
    // "helper-" and those four; a free slug is taken as it is.
    const free = known ? `${slug}-${newId('').slice(1, 5)}` : slug;
    const agent = agents.create(userId, { slug: free, name: input.agent_name, description: input.agent_description });
    agents.save(Object.assign(agent, { runtime }));
  }

  app.post('/api/local-agent-runtime/bindings/:id/disconnect', (c) => {
    const agent = agents.of(c.var.userId).find(({ runtime }) => runtime?.id === c.req.param('id'));
    if (!agent?.runtime) refuse(404, 'This agent is not connected.');
    // Only the status changes. The binding keeps its id and labels, so the agent still shows which
    // program and folder it belonged to.
    agents.save(Object.assign(agent, { runtime: { ...agent.runtime, status: 'disconnected' } }));
    return c.json({ disconnected: true });
  });
}
