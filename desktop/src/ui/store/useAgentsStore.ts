/** The signed-in user's agents, which of them the agents view shows, and the draft of a new one. */
import { create } from 'zustand';
import { singleFlight } from '../../shared/async';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { AgentRecord } from '../../shared/types';
import { versionedAgentAvatarUrl } from '../lib/agent-avatar-url';
import { desktopBridge } from '../services/desktop-bridge';
import { userScope } from './user-scope';

export type NewAgentDraft = Partial<AgentRecord> & { cloneSourceSlug?: string; cloneWarning?: string };

interface AgentsState {
  /** In the order that the last load gave them. */
  agents: AgentRecord[];
  /** A slug, "new" for the new-agent form, or nothing. */
  selectedAgentSlug: string | null;
  /** The tab that another screen asked the editor to open. */
  pendingEditorTab: string | null;
  newAgentDraft: NewAgentDraft | null;
  loading: boolean;
  saving: boolean;
  error: string | null;
  agentsLoaded: boolean;

  loadAgents: (force?: boolean) => Promise<void>;
  selectAgent: (slug: string | null, tab?: string) => void;
  consumePendingEditorTab: () => string | null;
  startNewAgent: (draft?: NewAgentDraft) => void;
  cancelNewAgent: () => void;
  deleteAgent: (slug: string) => Promise<void>;
  cloneAgentToDraft: (slug: string) => Promise<void>;
}

const ONLY_AGENT = 'This is your only agent. It can be removed once you have another one.';

export const useAgentsStore = create<AgentsState>()((set, get) => {
  const user = userScope(() => set(useAgentsStore.getInitialState(), true));
  const sharedLoads = singleFlight<object, void>();

  async function load(): Promise<void> {
    const isCurrent = user.newest();
    set({ loading: true, error: null });
    try {
      const agents = (await agentsBridge().getAll()).map(withVersionedAvatar);
      if (isCurrent()) set({ agents, loading: false, agentsLoaded: true });
    } catch (error) {
      reportHandled(error);
      if (isCurrent()) set({ loading: false, error: errorText(error, 'Failed to load agents') });
    }
  }

  /** One change of an agent: `saving` while it runs, its failure as the store's error. */
  async function save(failure: string, change: () => Promise<Partial<AgentsState>>): Promise<void> {
    const isSame = user.same();
    set({ saving: true, error: null });
    try {
      const result = await change();
      if (isSame()) set({ ...result, saving: false });
    } catch (error) {
      reportHandled(error);
      if (isSame()) set({ saving: false, error: errorText(error, failure) });
    }
  }

  return {
    agents: [],
    selectedAgentSlug: null,
    pendingEditorTab: null,
    newAgentDraft: null,
    loading: false,
    saving: false,
    error: null,
    agentsLoaded: false,

    loadAgents: async (force = false) => {
      if (force) return load();
      if (!get().agentsLoaded) await sharedLoads(user.owner(), load);
    },

    selectAgent: (selectedAgentSlug, tab) => set({ selectedAgentSlug, pendingEditorTab: tab ?? null }),
    consumePendingEditorTab: () => {
      const { pendingEditorTab } = get();
      if (pendingEditorTab) set({ pendingEditorTab: null });
      return pendingEditorTab;
    },
    startNewAgent: (draft) => set({ selectedAgentSlug: 'new', newAgentDraft: draft ?? null, error: null }),
    cancelNewAgent: () => set({ selectedAgentSlug: null, newAgentDraft: null, error: null, saving: false }),

    deleteAgent: (slug) =>
      save('Failed to delete agent', async () => {
        // Without an agent nothing can be begun, and none can be made here yet.
        if (get().agents.filter((agent) => !agent.external_runtime).length === 1) throw new Error(ONLY_AGENT);
        await agentsBridge().delete(slug);
        await load();
        return { selectedAgentSlug: null };
      }),

    cloneAgentToDraft: (slug) =>
      save('Failed to clone agent', async () => {
        const { agent } = await agentsBridge().loadFull(slug);
        return { selectedAgentSlug: 'new', newAgentDraft: copyOf(agent) };
      }),
  };
});

function agentsBridge() {
  const bridge = desktopBridge()?.agents;
  if (!bridge) throw new Error('Agents are available in the desktop application.');
  return bridge;
}

function withVersionedAvatar(agent: AgentRecord): AgentRecord {
  const avatarUrl = versionedAgentAvatarUrl(agent.card.avatar_url, agent.updated_at);
  return avatarUrl ? { ...agent, card: { ...agent.card, avatar_url: avatarUrl } } : agent;
}

/** What the new-agent form starts from when it copies an agent. */
function copyOf(source: AgentRecord): NewAgentDraft {
  const { card, project, docsAvailable, docsError, slug } = source;
  const base = card.name.trim() || slug;
  const draft: NewAgentDraft = {
    ...source,
    slug: `${slug}-copy`,
    updated_at: undefined,
    card: { ...card, name: base ? `${base} Copy` : 'Agent Copy' },
    project: project && { ...project, thread_id: '' },
    cloneSourceSlug: slug,
  };
  if (docsAvailable) return draft;
  const warning = docsError
    ? `Persona files were not copied: ${docsError}`
    : 'Persona files were not copied because they are unavailable.';
  return { ...draft, soul_md: '', identity_md: '', cloneWarning: warning };
}
