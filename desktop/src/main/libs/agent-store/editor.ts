/** What the agent editor shows, one tab at a time or all at once. Opening an agent also prepares its local folder. */
import type { AgentEditorTab, AgentEditorTabContent, AgentFullData, AgentRecord } from '../../../shared/types';
import { fetchChannels } from './channels';
import { fetchDiscoveredContent, resolveAgentScopeWorkspaceIds } from './discovered-content';
import { ensureWorkspaceIn, getUserRoot } from './folders';
import { ensureAgentDocsIn } from './local-documents';
import { buildLocalAgentFromServer } from './read';
import { agentPath, backendFetch } from './request';
import { fetchSchedules } from './schedules';

interface AgentCore {
  /** The agent as the service has it. */
  record: unknown;
  agent: AgentRecord;
}

export async function loadAgentCore(slug: string): Promise<AgentCore> {
  const userRoot = await getUserRoot();
  const reply = await backendFetch(agentPath(slug));
  if (!reply.ok) throw new Error(`Failed to load agent: ${reply.status}`);
  const record: unknown = await reply.json();
  ensureWorkspaceIn(userRoot, slug);
  ensureAgentDocsIn(userRoot, slug);
  return { record, agent: await buildLocalAgentFromServer(userRoot, slug, record) };
}

const discover = async (slug: string, { record }: AgentCore) =>
  fetchDiscoveredContent(slug, await resolveAgentScopeWorkspaceIds(slug, record));

type TabContent = Omit<AgentEditorTabContent, 'tab' | 'agent'>;

const tabs: Record<AgentEditorTab, (slug: string, core: AgentCore) => Promise<TabContent>> = {
  persona: async () => ({}),
  channels: async (slug) => ({ channels: await fetchChannels(slug) }),
  schedules: fetchSchedules,
  skills: async (slug, core) => {
    const { skills, skillsScopeStatus } = await discover(slug, core);
    return { skills, skillsScopeStatus };
  },
  mcp: async (slug, core) => ({ mcpServers: (await discover(slug, core)).mcpServers }),
  hooks: async (slug, core) => {
    const { hooks, hooksScopeStatus } = await discover(slug, core);
    return { hooks, hooksScopeStatus };
  },
  permissions: async (slug, core) => ({ permissions: (await discover(slug, core)).permissions }),
  plugins: async (slug, core) => ({ plugins: (await discover(slug, core)).plugins }),
};

/** Nothing for a tab that doesn't exist. */
export async function loadEditorTabContent(slug: string, tab: string): Promise<AgentEditorTabContent | undefined> {
  const core = await loadAgentCore(slug);
  if (!Object.hasOwn(tabs, tab)) return undefined;
  const known = tab as AgentEditorTab;
  return { tab: known, agent: core.agent, ...(await tabs[known](slug, core)) };
}

export async function loadFull(slug: string): Promise<AgentFullData> {
  const core = await loadAgentCore(slug);
  const [channels, schedules, content] = await Promise.all([
    fetchChannels(slug),
    fetchSchedules(slug),
    discover(slug, core),
  ]);
  return { agent: core.agent, channels, ...schedules, ...content };
}
