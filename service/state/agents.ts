/*
 * Keeps the agents of each user, applies changes from requests to them and shapes them for the
 * API. Changes run through one method that picks out the fields it knows, moves conversations
 * along when the handle changes, and saves with a new time stamp. Lookups go through an index by
 * user that is built when needed and dropped when an agent comes or goes. The area also listens
 * for new accounts and gives each a first agent.
 */
import { normalizeContactList, normalizeStringList } from '../../desktop/src/shared/agent-config';
import { groupBy } from '../../desktop/src/shared/group-by';
import type { Table } from '../data-file';
import { areaState, newId, nowText, type Service } from '../service';
import { accountsOf } from './accounts';
import { drawPicture } from './pictures';
import { type Thread, threadsOf } from './threads';

export interface Agent {
  /**
   * The lasting key in the table. The slug is the handle and may change, so anything that refers
   * to an agent by slug has to follow a rename.
   */
  id: string;
  userId: string;
  slug: string;
  name: string;
  description: string;
  avatar_url: string;
  version: string;
  skills: string[];
  config: Record<string, unknown>;
  /**
   * The thread id points to the main conversation; defaultThread replaces it when no such thread
   * is found.
   */
  project: { thread_id: string; workspace_path: string; machine_id: string; machine_name: string };
  docs: Record<string, string>;
  updated_at: string;
  /** Chooses the drawn picture; an uploaded one lies beside it. */
  picture: string;
  upload?: { type: string; base64: string };
  slugChangedAt?: string;
  /** A program on one of the user's computers acts as this agent. */
  runtime?: ExternalRuntime;
}

export interface ExternalRuntime {
  id: string;
  /**
   * A disconnected runtime still counts as one: wire reports external execution whenever a runtime
   * is set, whatever its status.
   */
  status: 'active' | 'disconnected';
  runtime: string;
  machine_name: string;
  project_path: string;
}

/**
 * Serves three purposes: the starting config, the list of config fields that change accepts, and,
 * by whether a default is a list, the way a value is normalised. New agents copy only the outer
 * object and share the lists in it, so a list must be replaced, as change does, and not altered in
 * place.
 */
const CONFIG_DEFAULTS: Record<string, unknown> = {
  is_public: false,
  auto_approve_receive: [],
  auto_approve_send: [],
  contacts: [],
  use_user_contacts: false,
  thread_mode: 'main',
  discoverable_by: [],
  share_channel_handles: false,
  target_machine_id: '',
  daily_budget_usd: null,
  models: null,
  disabled_skills: [],
  disabled_hooks: [],
  disabled_mcp_servers: [],
  disabled_plugins: [],
};

const FIRST_DOCS = {
  'SOUL.md':
    'You are a calm, friendly helper. You say what you are about to do, ask before you change things, and keep answers short.',
  'IDENTITY.md': 'You help with everyday work: writing, planning and keeping folders in order.',
};

export class Agents {
  private readonly agents: Table<Agent>;
  /** Made anew after an agent has come or gone. */
  private byUser: Map<string, Agent[]> | undefined;
  private readonly deleted: ((agent: Agent) => void)[] = [];

  constructor(private readonly service: Service) {
    this.agents = service.data.table('agents');
  }

  of(userId: string): Agent[] {
    this.byUser ??= groupBy(this.agents.all(), (agent) => agent.userId);
    // Hands out a copy, so that a caller may sort or cut the list without disturbing the index.
    // The agents in it are the shared objects.
    return [...(this.byUser.get(userId) ?? [])];
  }

  /** By handle or by id. */
  find(userId: string, key: string): Agent | undefined {
    return this.of(userId).find(({ slug, id }) => slug === key || id === key);
  }

  create(userId: string, fields: Record<string, unknown>): Agent {
    const id = newId('agent');
    const slug = String(fields.slug);
    const agent: Agent = {
      id,
      userId,
      slug,
      name: '',
      description: '',
      avatar_url: '',
      version: '1.0.0',
      skills: [],
      config: { ...CONFIG_DEFAULTS },
      project: { thread_id: '', workspace_path: '', machine_id: '', machine_name: '' },
      docs: { ...FIRST_DOCS },
      updated_at: '',
      picture: id,
    };
    // Runs the first fields through the same rules as later changes. It saves the agent already;
    // the second save below stores the picture address set in between.
    this.change(agent, fields);
    agent.avatar_url ||= `/api/agents/${slug}/avatar`;
    this.save(agent);
    return agent;
  }

  /** Takes over the fields of a request that it knows. */
  change(agent: Agent, fields: Record<string, unknown>): void {
    const { slug, name, description, avatar_url, skills, project } = fields;
    // Comes before the picture address is taken over, because renaming may rewrite that address
    // and one given in the same request must win.
    if (typeof slug === 'string' && slug !== agent.slug) this.rename(agent, slug);
    if (typeof name === 'string') agent.name = name;
    if (typeof description === 'string') agent.description = description;
    if (typeof avatar_url === 'string') agent.avatar_url = avatar_url;
    // An empty list is truthy and clears the skills, whereas null leaves them as they are.
    if (skills) agent.skills = normalizeStringList(skills);
    if (project && typeof project === 'object') agent.project = { ...agent.project, ...project };
    for (const [key, fallback] of Object.entries(CONFIG_DEFAULTS)) {
      // Tests for presence and not for a value: an absent field stays unchanged, while a null
      // thread_mode goes back to "main". A budget of 0 is kept, since only null and undefined fall
      // back.
      if (!(key in fields)) continue;
      const value = fields[key];
      // Must be asked first, because the default of contacts is a list too and would send it to
      // the plain string rule.
      if (key === 'contacts') agent.config[key] = normalizeContactList(value);
      else agent.config[key] = Array.isArray(fallback) ? normalizeStringList(value) : (value ?? fallback);
    }
    this.save(agent);
  }

  save(agent: Agent): void {
    const now = nowText();
    // Two changes within a millisecond still need different stamps.
    agent.updated_at = now > agent.updated_at ? now : new Date(Date.parse(agent.updated_at) + 1).toISOString();
    // Has to precede the write, after which the agent would no longer look new. For a known id the
    // index stays, so callers must change the object they were given; a copy saved under the same
    // id would not show up in lookups by user.
    if (!this.agents.get(agent.id)) this.byUser = undefined;
    this.agents.set(agent.id, agent);
  }

  delete(agent: Agent): void {
    this.byUser = undefined;
    this.agents.delete(agent.id);
    // Listeners run once the agent is gone from the table, so they must work with the object
    // passed to them and not look it up.
    for (const listener of this.deleted) listener(agent);
  }

  /** Other areas let go of what they hold for an agent. */
  onDeleted(listener: (agent: Agent) => void): void {
    this.deleted.push(listener);
  }

  /** The agent's main conversation, made when there is none. */
  defaultThread(agent: Agent): Thread {
    const threads = threadsOf(this.service);
    const existing = threads.get(agent.project.thread_id);
    if (existing) return existing;
    const thread = threads.create({
      userId: agent.userId,
      agentSlug: agent.slug,
      isDefault: true,
      title: agent.name || agent.slug,
    });
    agent.project.thread_id = thread.id;
    // Written directly and not through save, so that opening the main conversation does not count
    // as a change of the agent and its time stamp stays.
    this.agents.set(agent.id, agent);
    return thread;
  }

  pictureOf({ upload, picture }: Agent): { type: string; bytes: Buffer } {
    return upload
      ? { type: upload.type, bytes: Buffer.from(upload.base64, 'base64') }
      : { type: 'image/svg+xml', bytes: Buffer.from(drawPicture(picture)) };
  }

  /** The agent as the API gives it. */
  wire(agent: Agent): Record<string, unknown> {
    // The owner, the docs and the picture data are left out. Fields listed after the config win
    // over config entries of the same name, and those that are undefined vanish when the answer
    // becomes JSON.
    const { id, slug, name, description, avatar_url, version, skills, config, project, updated_at, runtime } = agent;
    return {
      id,
      slug,
      name,
      description,
      avatar_url,
      version,
      capabilities: { streaming: true, pushNotifications: false },
      skills,
      defaultInputModes: ['text/plain'],
      defaultOutputModes: ['text/plain'],
      ...config,
      project,
      updated_at,
      slug_last_changed_at: agent.slugChangedAt,
      execution_mode: runtime ? 'external_runtime' : 'hosted',
      external_runtime: runtime,
    };
  }

  private rename(agent: Agent, slug: string): void {
    // Expects the old slug to be still on the agent, since both the threads and the default
    // picture address are recognised by it; a picture address of another form stays. The agent
    // itself is saved by the caller, change.
    const threads = threadsOf(this.service);
    for (const thread of threads.of(agent.userId).filter(({ agentSlug }) => agentSlug === agent.slug)) {
      thread.agentSlug = slug;
      threads.save(thread);
    }
    if (agent.avatar_url === `/api/agents/${agent.slug}/avatar`) agent.avatar_url = `/api/agents/${slug}/avatar`;
    agent.slug = slug;
    agent.slugChangedAt = nowText();
  }
}

export const agentsOf = areaState((service) => {
  const agents = new Agents(service);
  // Registered when agentsOf is first called for a service. An account made before that call gets
  // no first agent, so this area has to be in use before accounts are created.
  accountsOf(service).onCreated(({ id }) => {
    const description = 'A friendly helper for everyday work';
    // Whoever the user is connected with can write to it without further settings.
    agents.create(id, { slug: 'main', name: 'Mika', description, is_public: true });
  });
  return agents;
});
