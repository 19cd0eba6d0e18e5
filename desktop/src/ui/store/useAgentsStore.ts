/** The signed-in user's agents, which of them the agents view shows, and the draft of a new one. */
import { create } from 'zustand';
import { singleFlight } from '../../shared/async';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type {
  AgentCard,
  AgentConfig,
  AgentEditorTab,
  AgentFullData,
  AgentProject,
  AgentRecord,
} from '../../shared/types';
import { notifyExtensionsChanged, onExtensionsChanged } from '../lib/extension-changes';
import { apiJson, jsonRequest, uploadThroughDesktop } from '../services/api-client';
import { desktopBridge } from '../services/desktop-bridge';
import { agentKey, copyOf, mergeList, mergeRecord, type NewAgentDraft, withNewer } from './agent-records';
import {
  type ChannelActions,
  type EditorTabCache,
  tabsOf,
  withoutAgents,
  withStaleExtensions,
  withTab,
} from './agent-tabs';
import { withKnown } from './partly-read';
import { userScope } from './user-scope';

export type { NewAgentDraft } from './agent-records';

/**
 * `error` tells of changes and of list loads that were asked for. Creating and cloning move their
 * failure from there to `creationError`, and each editor tab keeps its own.
 */
interface AgentsState extends ChannelActions {
  /** In the order that the last load gave them. */
  agents: AgentRecord[];
  /** A slug, "new" for the new-agent form, or nothing. */
  selectedAgentSlug: string | null;
  /** The tab that another screen asked the editor to open. */
  pendingEditorTab: string | null;
  /**
   * Stays through `selectAgent`; a creation that succeeds, `cancelNewAgent` and a start without a
   * draft set it to null.
   */
  newAgentDraft: NewAgentDraft | null;
  /**
   * By slug, then by tab. What is kept under a slug goes when its agent is deleted or gets another
   * handle.
   */
  editorTabCache: EditorTabCache;
  loading: boolean;
  saving: boolean;
  /**
   * Runs beside `saving`, since a sync is a change too, and lasts until the list has been loaded
   * again.
   */
  syncing: boolean;
  error: string | null;
  /** Why there is no new agent, or no copy of one. The user may be somewhere else by now. */
  creationError: string | null;
  /**
   * Set by the first list that arrives. A failed load leaves it false, so the next `loadAgents`
   * asks again without `force`.
   */
  agentsLoaded: boolean;

  loadAgents: (force?: boolean) => Promise<void>;
  selectAgent: (slug: string | null, tab?: string) => void;
  consumePendingEditorTab: () => string | null;
  startNewAgent: (draft?: NewAgentDraft) => void;
  cancelNewAgent: () => void;

  /** The changes answer whether they were done; otherwise `error` says why not. */
  createAgent: (
    slug: string,
    card: AgentCard,
    config: AgentConfig,
    project?: AgentProject,
    soulMd?: string,
    identityMd?: string,
  ) => Promise<boolean>;
  /**
   * `updatedAt` is the version that the caller started from, not the newest one known here; with
   * `newSlug` the agent changes its handle in the same save.
   */
  updateAgent: (
    slug: string,
    card: AgentCard,
    config: AgentConfig,
    updatedAt?: string,
    newSlug?: string,
    project?: AgentProject,
    soulMd?: string,
    identityMd?: string,
  ) => Promise<boolean>;
  updateAgentConfig: (slug: string, config: AgentConfig, updatedAt?: string) => Promise<boolean>;
  updateAgentMetadata: (slug: string, patch: { description: string }, updatedAt?: string) => Promise<boolean>;
  deleteAgent: (slug: string) => Promise<boolean>;
  cloneAgentToDraft: (slug: string) => Promise<boolean>;
  uploadAgentAvatar: (slug: string, file: File) => Promise<boolean>;
  shuffleAgentAvatar: (slug: string) => Promise<boolean>;
  syncToServer: () => Promise<boolean>;
  pullFromServer: () => Promise<boolean>;
  openFolder: () => Promise<void>;

  /** All that there is of an agent; its tabs are known then. */
  loadFull: (slug: string) => Promise<AgentFullData>;
  loadEditorTab: (slug: string, tab: AgentEditorTab, options?: { force?: boolean }) => Promise<void>;
  reloadEditorTab: (slug: string, tab: AgentEditorTab) => Promise<void>;
}

/** The service refuses what was made from an older version of an agent. */
const isAgentConflictError = (error: unknown): boolean =>
  /updated elsewhere|Reload to review the latest version/.test(errorText(error, ''));

export const useAgentsStore = create<AgentsState>()((set, get) => {
  let fullLoads = singleFlight<string, AgentFullData>();
  // For another user the whole state is replaced by the initial one, which holds the actions too.
  // `fullLoads` is made anew, so that nobody is handed a load that was begun for the user before.
  const user = userScope(() => {
    fullLoads = singleFlight();
    set(useAgentsStore.getInitialState(), true);
  });
  // Goes by what `user.owner()` gives, and so isn't made anew with the user as `fullLoads` is.
  const sharedLoads = singleFlight<object, void>();
  /** What a load has said last. The next one takes that back, and nothing that a change has said. */
  let loadError: string | null = null;

  /** Nobody hears of the failure of one that they haven't asked for. */
  async function load(isAsked = true): Promise<void> {
    // Asked for before the request goes out; after it, the answer tells whether this load still
    // counts.
    const isCurrent = user.newest();
    set({ loading: true });
    try {
      const arrived = await agentsBridge().getAll();
      // `loading` stays as it is here: a load that no longer counts leaves it to a later one to
      // clear.
      if (!isCurrent()) return;
      // If the last load failed with "Failed to load agents" and `error` still says so, it becomes
      // null. If a change has put "Failed to delete agent" there since, the two differ and the
      // message stays.
      set((state) => ({
        ...listed(state, arrived),
        ...{ loading: false, agentsLoaded: true, error: state.error === loadError ? null : state.error },
      }));
    } catch (error) {
      reportHandled(error);
      if (!isCurrent()) return;
      // The list and `error` stay as they were; only `loading` ends.
      if (!isAsked) return set({ loading: false });
      loadError = errorText(error, 'Failed to load agents');
      set({ loading: false, error: loadError });
    }
  }

  /** One change: `saving` while it runs, its failure as the store's error. */
  async function change(failure: string, work: () => Promise<void>): Promise<boolean> {
    // Never throws on a failure of `work`: callers go by the answer and find the reason in
    // `error`.
    const isSame = user.same();
    set({ saving: true, error: null });
    try {
      await work();
      if (isSame()) set({ saving: false });
      // False once the user has changed, even if the work was done, so that the caller doesn't
      // carry on in the next user's state.
      return isSame();
    } catch (error) {
      reportHandled(error);
      if (isSame()) set({ saving: false, error: errorText(error, failure) });
      return false;
    }
  }

  // The reason moves out of `error` because selecting another agent clears that one. If the user
  // opens "mika" while a creation runs and it then fails, `creationError` is set after that and is
  // still seen.
  async function creation(failure: string, work: () => Promise<void>): Promise<boolean> {
    const isSame = user.same();
    set({ creationError: null });
    const isDone = await change(failure, work);
    if (!isDone && isSame()) set({ creationError: takeAgentsError() });
    return isDone;
  }

  /** A change of one agent, made from the version that the user saw. */
  const update = (slug: string, failure: string, write: () => Promise<AgentRecord | undefined>): Promise<boolean> =>
    change(failure, async () => {
      // `write` answers with the saved record, or with undefined where it has none to give; then
      // the whole list is loaded before the change counts as done. A failure of that load doesn't
      // undo the answer, as `load` catches it.
      const isSame = user.same();
      try {
        const saved = await write();
        if (!isSame()) return;
        user.overtake();
        if (!saved) return await load();
        // Looked up by the old slug, since `saved` may carry a new one.
        set((state) => replaced(state, slug, saved));
        // Some of them may have been switched for it.
        notifyExtensionsChanged();
        // Not waited for and not asked for: the save is done, and a failure here must not look
        // like one of it.
        void load(false);
      } catch (error) {
        if (isSame() && isAgentConflictError(error)) {
          // The persona is fetched only where it was cached. Both loads are waited for because
          // `save` in useAgentEdits tries again as soon as this answers false, and takes the
          // version from the records that are here then.
          const isPersonaKnown = get().editorTabCache[slug]?.persona;
          await Promise.all([load(), isPersonaKnown && get().reloadEditorTab(slug, 'persona')]);
        } else if (isSame()) {
          // It may have been done all the same.
          void load(false);
        }
        // Thrown on for `change`, which sets `error` last, over whatever a failed reload has put
        // there.
        throw error;
      }
    });

  /** The picture and whatever else the service says of the agent with it. */
  const picture = (slug: string, failure: string, send: () => Promise<Partial<AgentCard & AgentRecord> | undefined>) =>
    update(slug, failure, async () => {
      const reply = await send();
      // Looked up after the reply, so that the picture goes onto the record as it is now. Without
      // the agent or a picture address, undefined makes `update` load the list instead.
      const agent = get().agents.find((one) => one.slug === slug);
      if (!agent || !reply?.avatar_url) return undefined;
      // A reply that names no version leaves the agent at the one it had.
      const { avatar_url, updated_at = agent.updated_at } = reply;
      return { ...agent, updated_at, card: { ...agent.card, avatar_url } };
    });

  // If the tab can't be loaded again, that shows in the tab's own `error`; the change still counts
  // as done.
  const channel = (slug: string, failure: string, work: () => Promise<void>): Promise<boolean> =>
    change(failure, async () => {
      await work();
      await get().reloadEditorTab(slug, 'channels');
    });

  // `change` answers instead of throwing, so `syncing` is cleared after a failure too.
  async function sync(failure: string, work: () => Promise<{ errors: string[] }>): Promise<boolean> {
    set({ syncing: true });
    const isDone = await change(failure, async () => {
      await work();
      await load();
    });
    set({ syncing: false });
    return isDone;
  }

  // Also what a change of user puts back, so every field needs its empty value here.
  return {
    agents: [],
    selectedAgentSlug: null,
    pendingEditorTab: null,
    newAgentDraft: null,
    editorTabCache: {},
    loading: false,
    saving: false,
    syncing: false,
    error: null,
    creationError: null,
    agentsLoaded: false,

    // `force` starts a request of its own, even beside one that is under way. Without it, nothing
    // is asked once a list has arrived.
    loadAgents: async (force = false) => {
      if (force) return load();
      if (!get().agentsLoaded) await sharedLoads(user.owner(), load);
    },

    // Without `tab` a tab asked for earlier is dropped, so it can't open on another agent.
    selectAgent: (selectedAgentSlug, tab) =>
      set({ selectedAgentSlug, pendingEditorTab: tab ?? null, error: null, creationError: null }),
    // Gives the tab once: a second call gets null, and the editor isn't sent there again.
    consumePendingEditorTab: () => {
      const { pendingEditorTab } = get();
      if (pendingEditorTab) set({ pendingEditorTab: null });
      return pendingEditorTab;
    },
    startNewAgent: (draft) =>
      set({ selectedAgentSlug: 'new', newAgentDraft: draft ?? null, error: null, creationError: null }),
    // A creation may still be running. `saving` is cleared for it here, and when it succeeds the
    // selection is null and no longer "new", so the agent joins the list without being opened.
    cancelNewAgent: () =>
      set({ selectedAgentSlug: null, newAgentDraft: null, error: null, creationError: null, saving: false }),

    // An agent already held under the same slug is replaced, not doubled, and tabs cached under
    // that slug are dropped, as they belonged to another.
    createAgent: (...given) =>
      creation('Failed to create agent', async () => {
        const isSame = user.same();
        let created: AgentRecord;
        try {
          created = await agentsBridge().create(...given);
        } catch (error) {
          // It may be there all the same.
          if (isSame()) await load();
          // Comes after the load, so that the reason for the refusal is the one that ends up in
          // `creationError`.
          throw error;
        }
        if (!isSame()) return;
        // A list that was asked for before the agent was made can lack it; the record is therefore
        // put in here and a new load follows.
        user.overtake();
        // The form gives way to an agent that is there already; whoever has opened another one stays with that.
        set(({ agents, editorTabCache, selectedAgentSlug }) => ({
          agents: [...agents.filter(({ slug }) => slug !== created.slug), mergeRecord(undefined, created)],
          editorTabCache: withoutAgents(editorTabCache, created.slug),
          selectedAgentSlug: selectedAgentSlug === 'new' ? created.slug : selectedAgentSlug,
          newAgentDraft: null,
        }));
        // Brings the service's order, as the new agent was only added at the end.
        void load();
      }),

    updateAgent: (slug, ...given) =>
      update(slug, 'Failed to update agent', () => agentsBridge().update(slug, ...given)),
    updateAgentConfig: (slug, ...given) =>
      update(slug, 'Failed to update agent config', () => agentsBridge().updateConfig(slug, ...given)),
    updateAgentMetadata: (slug, patch, updatedAt) =>
      update(slug, 'Failed to update agent details', async () => {
        await apiJson(
          `/api/agents/${encodeURIComponent(slug)}`,
          jsonRequest('PATCH', { ...patch, updated_at: updatedAt }),
        );
        // The reply isn't used as a record: undefined lets `update` fetch the list.
        return undefined;
      }),

    // Nothing is removed before the service has agreed, so a refusal leaves list, tabs and
    // selection untouched.
    deleteAgent: (slug) =>
      change('Failed to delete agent', async () => {
        const isSame = user.same();
        await agentsBridge().delete(slug);
        if (!isSame()) return;
        user.overtake();
        set(({ agents, editorTabCache, selectedAgentSlug }) => ({
          agents: agents.filter((agent) => agent.slug !== slug),
          editorTabCache: withoutAgents(editorTabCache, slug),
          selectedAgentSlug: selectedAgentSlug === slug ? null : selectedAgentSlug,
        }));
        void load();
      }),

    cloneAgentToDraft: (slug) =>
      creation('Failed to clone agent', async () => {
        const isSame = user.same();
        // Remembered before the load. If "mika" is being copied and "bo" is opened meanwhile, the
        // two slugs differ and no draft is set.
        const { selectedAgentSlug } = get();
        const { agent } = await get().loadFull(slug);
        // Whoever has opened something else meanwhile stays with that.
        if (!isSame() || get().selectedAgentSlug !== selectedAgentSlug) return;
        set({ selectedAgentSlug: 'new', newAgentDraft: copyOf(agent) });
      }),

    uploadAgentAvatar: (slug, file) =>
      picture(slug, 'Failed to upload avatar', () =>
        uploadThroughDesktop(`/api/agents/${encodeURIComponent(slug)}/avatar`, file),
      ),
    shuffleAgentAvatar: (slug) =>
      picture(slug, 'Failed to shuffle avatar', () =>
        apiJson(`/api/agents/${encodeURIComponent(slug)}/avatar/shuffle`, { method: 'POST' }),
      ),

    syncToServer: () => sync('Sync failed', () => agentsBridge().syncToServer()),
    pullFromServer: () => sync('Pull failed', () => agentsBridge().pullFromServer()),
    openFolder: () => agentsBridge().openFolder(),

    // A failure isn't caught here but goes to the caller, as does the data of a load that no
    // longer counts; only the store is spared that.
    loadFull: (slug) =>
      fullLoads(slug, async () => {
        const isCurrent = user.newest(`full ${slug}`);
        const full = await agentsBridge().loadFull(slug);
        if (isCurrent()) {
          set(({ agents, editorTabCache }) => ({
            agents: withNewer(agents, full.agent),
            editorTabCache: { ...editorTabCache, [slug]: tabsOf(full) },
          }));
        }
        return full;
      }),

    loadEditorTab: async (slug, tab, { force = false } = {}) => {
      const entry = get().editorTabCache[slug]?.[tab];
      const agent = get().agents.find((one) => one.slug === slug);
      // The persona is current only if its documents are of the agent's own version. With
      // `docsVersion` at one save and `updated_at` at a later one, it is fetched again although it
      // is cached; so it is for an agent that isn't in the list.
      const isBehind = tab === 'persona' && !(agent?.docsAvailable && agent.docsVersion === agent.updated_at);
      if (!force && entry?.loaded && !isBehind) return;
      // Named by slug and tab, so that loads of different tabs don't displace each other.
      const isCurrent = user.newest(`${slug} ${tab}`);
      // Takes the cache as it is at each call, which keeps what other tabs have stored during the
      // request.
      const put = (changed: Parameters<typeof withTab>[3]) =>
        set(({ editorTabCache }) => ({ editorTabCache: withTab(editorTabCache, slug, tab, changed) }));
      put({ loading: true, error: null });
      try {
        const data = await agentsBridge().getEditorTabContent(slug, tab);
        if (!isCurrent()) return;
        // Caught just below, so that an empty answer becomes the tab's error too.
        if (!data) throw new Error(`Failed to load ${tab}`);
        set(({ agents }) => ({ agents: withNewer(agents, data.agent) }));
        // Where something was left unread, the tab doesn't count as loaded, and the next call asks
        // again without `force`.
        put({ data: withKnown(entry?.data, data), loaded: data.unread === undefined, loading: false });
      } catch (error) {
        reportHandled(error);
        if (isCurrent()) put({ loading: false, error: errorText(error, `Failed to load ${tab}`) });
      }
    },
    reloadEditorTab: (slug, tab) => get().loadEditorTab(slug, tab, { force: true }),

    // Like the three below it ends by reloading the channels tab, which then shows what the bridge
    // reports and not what was asked for.
    saveChannelConfig: (slug, ...given) =>
      channel(slug, 'Failed to save channel config', () => agentsBridge().saveChannelConfig(slug, ...given)),
    logoutChannel: (slug, ...given) =>
      channel(slug, 'Failed to logout channel', () => agentsBridge().logoutChannel(slug, ...given)),
    toggleChannel: (slug, ...given) =>
      channel(slug, 'Failed to toggle channel', () => agentsBridge().toggleChannel(slug, ...given)),
    deleteChannelConfig: (slug, ...given) =>
      channel(slug, 'Failed to delete channel config', () => agentsBridge().deleteChannelConfig(slug, ...given)),
  };
});

/** Why a change was refused, for the place where it is shown. */
export function takeAgentsError(): string | null {
  // Takes whatever stands there, so it has to be called right after a change has answered false,
  // before another one begins.
  const { error } = useAgentsStore.getState();
  useAgentsStore.setState({ error: null });
  return error;
}

onExtensionsChanged(() =>
  useAgentsStore.setState(({ editorTabCache }) => ({ editorTabCache: withStaleExtensions(editorTabCache) })),
);

/** All agents as the service has them. One that got another handle elsewhere stays the chosen one. */
function listed({ agents: held, selectedAgentSlug, editorTabCache }: AgentsState, arrived: AgentRecord[]) {
  const agents = mergeList(held, arrived);
  // The key holds over a change of handle, so this gives the slug that the agent has now, or
  // undefined if it is gone.
  const now = (before: AgentRecord) => agents.find((agent) => agentKey(agent) === agentKey(before))?.slug;
  const chosen = held.find(({ slug }) => slug === selectedAgentSlug);
  // Slugs that no longer lead to the agent they did. If "scout" arrives as "ranger", "scout" is
  // among them: its tabs are dropped and the selection moves to "ranger".
  const left = held.filter((agent) => now(agent) !== agent.slug).map(({ slug }) => slug);
  // "new", null and the slug of an agent that is gone have nothing to move to and stay selected as
  // they are. The cache keeps its identity where no slug was left, so its readers see no change.
  return {
    agents,
    selectedAgentSlug: (chosen && now(chosen)) ?? selectedAgentSlug,
    editorTabCache: left.length ? withoutAgents(editorTabCache, ...left) : editorTabCache,
  };
}

/** An agent after a save. Under a new handle it stays the chosen one, and nothing is left that belonged to the handle. */
function replaced({ agents, selectedAgentSlug, editorTabCache }: AgentsState, slug: string, saved: AgentRecord) {
  // With a new handle the tabs under both slugs go: the old one leads nowhere now, and under the
  // new one may lie those of an earlier agent.
  return {
    agents: agents.map((agent) => (agent.slug === slug ? mergeRecord(agent, saved) : agent)),
    selectedAgentSlug: selectedAgentSlug === slug ? saved.slug : selectedAgentSlug,
    editorTabCache: saved.slug === slug ? editorTabCache : withoutAgents(editorTabCache, slug, saved.slug),
  };
}

function agentsBridge() {
  // Looked up at each call, so a bridge that is put in place later is found. Within a change the
  // error thrown here becomes the message that the user sees.
  const bridge = desktopBridge()?.agents;
  if (!bridge) throw new Error('Agents are available in the desktop application.');
  return bridge;
}
