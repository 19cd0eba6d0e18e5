/**
 * The content of the right panel's extension tabs, by session, agent and workspace. Old content stays in view until
 * a load replaces it; of overlapping loads of one tab only the newest counts; content that changed while it was
 * being loaded is kept as stale.
 */
import { create } from 'zustand';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { SessionPanelContent } from '../../shared/types';
import { onExtensionsChanged } from '../lib/extension-changes';
import { desktopBridge } from '../services/desktop-bridge';
import { withKnown } from './partly-read';
import { registerUserReset } from './user-reset';

/**
 * The tab names come from the payload type, so a new kind of panel content becomes a valid tab
 * here without another list to keep.
 */
export type PanelContentTab = SessionPanelContent['tab'];

/**
 * One tab's content and how far it can be relied on. `data` outlives a running or failed load, so
 * it has to be read together with `loaded`, `stale` and `error`.
 */
export interface PanelTabCacheEntry {
  data: SessionPanelContent | null;
  loading: boolean;
  error: string | null;
  loaded: boolean;
  stale: boolean;
  cacheVersion: number;
  /**
   * Changes with each invalidation of the tab. A load compares the value from its start with the
   * one at its end.
   */
  invalidationVersion: number;
  lastLoadedAt: number | null;
}

/**
 * One shared object stands in for any tab without an entry. Nothing may write to it; patchEntry
 * spreads it into a new object.
 */
export const emptyPanelTabEntry: PanelTabCacheEntry = {
  data: null,
  loading: false,
  error: null,
  loaded: false,
  stale: false,
  cacheVersion: 0,
  invalidationVersion: 0,
  lastLoadedAt: null,
};

type TabEntries = Record<string, PanelTabCacheEntry>;
type Target = [sessionId: string, agentSlug: string, workspaceId: string];

interface SessionConfigState {
  cache: Record<string, TabEntries>;
  /** Number of the newest load of each tab. */
  requests: Record<string, number>;
  loadTab: (...args: [...Target, tab: PanelContentTab, options?: { force?: boolean }]) => Promise<void>;
  reloadTab: (...args: [...Target, tab: PanelContentTab]) => Promise<void>;
  /** Without names, every cached tab. */
  invalidateTabs: (...args: [...Target, tabs?: string[]]) => void;
  clearSession: (...args: Target) => void;
  clearAll: () => void;
}

/**
 * For example 's1', 'coder' and 'w1' give 's1:coder:w1', and panelRequestKey makes
 * 's1:coder:w1:skills' of it. clearSession relies on the longer key starting with the shorter one
 * and a colon.
 */
export const sessionConfigKey = (...target: Target): string => target.join(':');
export const panelRequestKey = (configKey: string, tab: string): string => `${configKey}:${tab}`;

/**
 * The counters live outside the state, so clearing doesn't set them back: a load from before
 * clearAll can't share its number with one started afterwards.
 */
let requestNumber = 0;
let cacheVersion = 0;
let invalidationVersion = 0;

export const useSessionConfigStore = create<SessionConfigState>()((set, get) => {
  const entryOf = (key: string, tab: string) => get().cache[key]?.[tab] ?? emptyPanelTabEntry;
  // Copies each level on the way to the tab and leaves the other entries as they are. The state is
  // read at the time of the call, so what changed during an await isn't lost.
  const patchEntry = (key: string, tab: string, fields: Partial<PanelTabCacheEntry>) => {
    const { cache } = get();
    set({ cache: { ...cache, [key]: { ...cache[key], [tab]: { ...entryOf(key, tab), ...fields } } } });
  };
  const invalidate = (key: string, tabs: string[] = Object.keys(get().cache[key] ?? {})) => {
    for (const tab of tabs) {
      // A tab without an entry has nothing that could go stale, and patching it would create an
      // empty entry.
      if (!get().cache[key]?.[tab]) continue;
      invalidationVersion += 1;
      patchEntry(key, tab, { stale: true, invalidationVersion });
    }
  };
  onExtensionsChanged(() => {
    for (const key of Object.keys(get().cache)) invalidate(key);
  });

  return {
    cache: {},
    requests: {},

    loadTab: async (sessionId, agentSlug, workspaceId, tab, { force = false } = {}) => {
      const key = sessionConfigKey(sessionId, agentSlug, workspaceId);
      const before = entryOf(key, tab);
      // A load that is still under way doesn't count here: a second call for a tab that isn't
      // loaded yet sends its own request, and the numbers decide between the two.
      if (!force && before.loaded && !before.stale && before.data) return;

      const requestKey = panelRequestKey(key, tab);
      requestNumber += 1;
      const mine = requestNumber;
      // False once a newer load has put in its number, and also after a clear, which removes the
      // number altogether.
      const isCurrent = () => get().requests[requestKey] === mine;
      set({ requests: { ...get().requests, [requestKey]: mine } });
      patchEntry(key, tab, { loading: true, error: null });
      try {
        // Without a bridge this gives undefined, which the check of the tab below turns into an
        // error in the entry.
        const data = await desktopBridge()?.session.getPanelContent(sessionId, agentSlug, workspaceId, tab);
        // An overtaken load leaves `loading` alone, since the flag now belongs to the newer one.
        if (!isCurrent()) return;
        if (data?.tab !== tab) {
          throw new Error(`Unexpected panel content payload: expected ${tab}, got ${data?.tab}`);
        }
        cacheVersion += 1;
        // If the tab had invalidationVersion 3 at the start and an invalidation has made it 4
        // since, the new content is shown but stays stale, so the next loadTab asks again. Content
        // with `unread` set is treated the same way.
        patchEntry(key, tab, {
          data: withKnown(before.data, data),
          loading: false,
          error: null,
          loaded: true,
          stale: data.unread !== undefined || entryOf(key, tab).invalidationVersion !== before.invalidationVersion,
          cacheVersion,
          lastLoadedAt: Date.now(),
        });
      } catch (error) {
        reportHandled(error);
        if (!isCurrent()) return;
        const text = errorText(error, `Failed to load ${tab}`);
        // `data` isn't among the fields, so the old content stays, and `loaded: false` lets the
        // next loadTab try again without force.
        patchEntry(key, tab, { loading: false, loaded: false, stale: true, error: text });
      }
    },

    reloadTab: (sessionId, agentSlug, workspaceId, tab) =>
      get().loadTab(sessionId, agentSlug, workspaceId, tab, { force: true }),

    // An empty list counts as no list: undefined brings in the default of `invalidate`.
    invalidateTabs: (sessionId, agentSlug, workspaceId, tabs) =>
      invalidate(sessionConfigKey(sessionId, agentSlug, workspaceId), tabs?.length ? tabs : undefined),

    clearSession: (...target) => {
      const key = sessionConfigKey(...target);
      const { [key]: dropped, ...cache } = get().cache;
      // The colon keeps 's1:coder:w1' from matching requests of 's1:coder:w12'. With its number
      // gone, a load under way can't bring the dropped entry back.
      const requests = Object.fromEntries(
        Object.entries(get().requests).filter(([requestKey]) => !requestKey.startsWith(`${key}:`)),
      );
      // loadTab creates the entry before it asks, so a key without one has no requests to drop
      // either.
      if (dropped) set({ cache, requests });
    },

    clearAll: () => set({ cache: {}, requests: {} }),
  };
});

registerUserReset(() => useSessionConfigStore.getState().clearAll());
