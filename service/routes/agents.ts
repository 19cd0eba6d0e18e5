/*
 * Lets users create, read, change and delete their agents and keep the agents' persona documents
 * and pictures. The handlers look an agent up among those of the signed-in user, check what came
 * in and leave the storing to the agents' state, whose wire form is the usual answer. Deleting
 * reaches further than the agent itself: its conversations are dealt with, and its threads are
 * stopped and removed.
 */
import { type Body, readBody, refuse, required, textOf } from '../answers';
import type { App, Service } from '../service';
import { type Agent, agentsOf } from '../state/agents';
import { correspondenceOf } from '../state/correspondence';
import { fromFolder } from '../state/folders';
import { readPersona, writePersona } from '../state/personas';
import { type Thread, threadsOf } from '../state/threads';
import { turnsOf } from '../turns';

const SLUG = /^[a-z0-9][a-z0-9-]{1,99}$/;
const PERSONA_FILES = ['SOUL.md', 'IDENTITY.md'];

export function register(app: App, service: Service): void {
  const agents = agentsOf(service);
  const threads = threadsOf(service);

  // Somebody else's agent gets the same 404 as one that doesn't exist.
  const own = (userId: string, key: string): Agent => agents.find(userId, key) ?? refuse(404, 'Agent not found');

  // Handles are unique per user, not across the service. Where an agent is being changed it is
  // passed along, so that sending its present handle again is no conflict; that compares objects,
  // so `of` and `find` have to yield the same one. The pattern takes 2 to 100 characters: `a`
  // fails, `a1` passes.
  function checkSlug(userId: string, body: Body, agent?: Agent): void {
    const slug = required(body, 'slug');
    if (!SLUG.test(slug)) refuse(422, 'Use lowercase letters, numbers and hyphens for the handle (min 2 chars).');
    const holder = agents.of(userId).find((other) => other.slug === slug);
    if (holder && holder !== agent) refuse(409, `You have an agent with the handle "${slug}" already.`);
  }

  app.get('/api/agents', (c) => c.json({ agents: agents.of(c.var.userId).map((agent) => agents.wire(agent)) }));

  app.post('/api/agents', async (c) => {
    const body = await readBody(c);
    checkSlug(c.var.userId, body);
    const agent = agents.create(c.var.userId, body);
    agents.defaultThread(agent);
    return c.json(agents.wire(agent), 201);
  });

  app.post('/api/agents/bind-unbound', async (c) => {
    const body = await readBody(c);
    const machine = { machine_id: required(body, 'machine_id'), machine_name: textOf(body.machine_name) };
    // Agents that have a machine keep it. The answer names just those bound by this call.
    const unbound = agents.of(c.var.userId).filter(({ project }) => !project.machine_id);
    for (const agent of unbound) {
      // A target machine chosen earlier stays; only an empty one is filled with the new machine.
      agents.change(agent, {
        project: machine,
        target_machine_id: agent.config.target_machine_id || machine.machine_id,
      });
    }
    return c.json({ bound: unbound.map(({ slug }) => slug) });
  });

  app.get('/api/agents/:slug', (c) => c.json(agents.wire(own(c.var.userId, c.req.param('slug')))));

  app.patch('/api/agents/:slug', async (c) => {
    const agent = own(c.var.userId, c.req.param('slug'));
    const body = await readBody(c);
    // Guards against overwriting a newer version: a client sends the `updated_at` it last saw.
    // Without that field the check is skipped.
    if (body.updated_at && body.updated_at !== agent.updated_at) {
      refuse(409, 'This agent was updated elsewhere. Reload to review the latest version.');
    }
    if (body.slug !== undefined) checkSlug(c.var.userId, body, agent);
    agents.change(agent, body);
    return c.json(agents.wire(agent));
  });

  app.delete('/api/agents/:slug', async (c) => {
    const agent = own(c.var.userId, c.req.param('slug'));
    // Threads refer to their agent by handle, conversations by id. The list is gathered before the
    // agent goes, since the loop and the answer need it afterwards.
    const gone: Thread[] = threads.of(agent.userId).filter(({ agentSlug }) => agentSlug === agent.slug);
    agents.delete(agent);
    correspondenceOf(service).withoutAgent(agent.id);
    for (const thread of gone) {
      // Awaited before the thread is deleted, so that a running turn doesn't lose its thread
      // halfway.
      await turnsOf(service).abandon(thread);
      threads.delete(thread.id);
    }
    return c.json({ deleted_thread_ids: gone.map(({ id }) => id) });
  });

  app.get('/api/agents/:slug/default-thread', (c) => {
    const thread = agents.defaultThread(own(c.var.userId, c.req.param('slug')));
    return c.json({
      thread_id: thread.id,
      title: thread.title,
      spawn_workspace_id: thread.workspaceId,
      spawn_workspace_path: thread.workspacePath,
    });
  });

  app.get('/api/agents/:slug/docs', async (c) => {
    const agent = own(c.var.userId, c.req.param('slug'));
    // `Promise.all` keeps the order of its input, so the names in `PERSONA_FILES` decide which
    // text is the soul and which the identity. Reordering that list would swap them.
    const [soul, identity] = await fromFolder(
      Promise.all(PERSONA_FILES.map((name) => readPersona(service, agent, name))),
    );
    return c.json({ soul_md: soul, identity_md: identity });
  });

  app.put('/api/agents/:slug/docs/:name', async (c) => {
    const agent = own(c.var.userId, c.req.param('slug'));
    const name = c.req.param('name');
    // The name comes from the path and goes on to the folder, so only the listed ones get through.
    if (!PERSONA_FILES.includes(name)) refuse(404, 'There is no such document.');
    await fromFolder(writePersona(service, agent, name, textOf((await readBody(c)).content).trim()));
    return c.json({ saved: true });
  });

  app.get('/api/agents/:slug/avatar', (c) => {
    const { type, bytes } = agents.pictureOf(own(c.var.userId, c.req.param('slug')));
    return c.body(new Uint8Array(bytes), 200, { 'Content-Type': type });
  });

  app.post('/api/agents/:slug/avatar', async (c) => {
    const agent = own(c.var.userId, c.req.param('slug'));
    const { file } = await c.req.parseBody();
    if (!(file instanceof File) || !file.type.startsWith('image/')) refuse(400, 'Choose an image file.');
    // Set on the agent before `change` runs, so that the picture is there when the new address is
    // recorded.
    agent.upload = { type: file.type, base64: Buffer.from(await file.arrayBuffer()).toString('base64') };
    agents.change(agent, { avatar_url: `/api/agents/${agent.slug}/avatar` });
    return c.json(agents.wire(agent));
  });

  app.post('/api/agents/:slug/avatar/shuffle', (c) => {
    const agent = own(c.var.userId, c.req.param('slug'));
    agent.upload = undefined;
    // Mixes the id with the time of the last change, read before `change` runs. The text therefore
    // differs between agents, and for one agent whenever that time has moved.
    agent.picture = `${agent.id} ${agent.updated_at}`;
    agents.change(agent, { avatar_url: `/api/agents/${agent.slug}/avatar` });
    return c.json(agents.wire(agent));
  });
}
