/** What the agent editor shows, one tab at a time or all at once. Opening an agent also prepares its local folder. */
import type { AgentEditorTab, AgentEditorTabContent, AgentFullData, AgentRecord } from '../../../shared/types';
import { fetchChannels } from './channels';
import { agentExtensions, fetchDiscoveredContent, resolveAgentScopeWorkspaceIds } from './discovered-content';
import { ensureWorkspaceIn, getUserRoot } from './folders';
import { ensureAgentDocsIn } from './local-documents';
import { buildLocalAgentFromServer } from './read';
import { agentPath, backendFetch } from './request';
import { fetchSchedules } from './schedules';

/**
 * Gathers what the editor needs for one agent, either for a single tab or for everything at once.
 * Both ways begin with `loadAgentCore`, which fetches the record, completes the local folder and
 * builds the local view. The extension tabs work from the raw record, since the levels that apply
 * are resolved from it.
 */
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
  // Runs only after the record has loaded, so a failed load creates no folder. The workspace comes
  // first because making it also makes the agent's folder, into which the documents are then
  // written.
  ensureWorkspaceIn(userRoot, slug);
  ensureAgentDocsIn(userRoot, slug);
  return { record, agent: await buildLocalAgentFromServer(userRoot, slug, record) };
}

const extensions =
  (kind: keyof ReturnType<typeof agentExtensions>) =>
  async (slug: string, { record }: AgentCore): Promise<TabContent> =>
    agentExtensions(slug, await resolveAgentScopeWorkspaceIds(slug, record))[kind]();

type TabContent = Omit<AgentEditorTabContent, 'tab' | 'agent'>;

const tabs: Record<AgentEditorTab, (slug: string, core: AgentCore) => Promise<TabContent>> = {
  // The persona tab adds nothing of its own; the agent is returned with every tab anyway.
  persona: async () => ({}),
  channels: async (slug) => ({ channels: await fetchChannels(slug) }),
  schedules: fetchSchedules,
  skills: extensions('skills'),
  mcp: extensions('mcp'),
  hooks: extensions('hooks'),
  permissions: extensions('permissions'),
  plugins: extensions('plugins'),
};

/** Nothing for a tab that doesn't exist. */
export async function loadEditorTabContent(slug: string, tab: string): Promise<AgentEditorTabContent | undefined> {
  const core = await loadAgentCore(slug);
  // An own-key check keeps inherited names such as 'toString' from passing as tabs. The core is
  // loaded by then, so an unknown tab still prepares the folder.
  if (!Object.hasOwn(tabs, tab)) return undefined;
  const known = tab as AgentEditorTab;
  return { tab: known, agent: core.agent, ...(await tabs[known](slug, core)) };
}

export async function loadFull(slug: string): Promise<AgentFullData> {
  const core = await loadAgentCore(slug);
  // The three loads don't depend on each other and run together; a rejection from any of them
  // fails the whole call.
  const [channels, schedules, content] = await Promise.all([
    fetchChannels(slug),
    fetchSchedules(slug),
    resolveAgentScopeWorkspaceIds(slug, core.record).then((ids) => fetchDiscoveredContent(slug, ids)),
  ]);
  return { agent: core.agent, channels, ...schedules, ...content };
}
