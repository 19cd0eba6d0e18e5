/** What the tabs of the agent editor show, kept by agent, and the messaging accounts of an agent. */
import type { AgentEditorTab, AgentEditorTabContent, AgentFullData, ChannelConfigUpdate } from '../../shared/types';

export interface EditorTabCacheEntry {
  /** The last that could be read; a failed load keeps it. */
  data?: AgentEditorTabContent;
  loaded: boolean;
  loading: boolean;
  error: string | null;
}

export type EditorTabs = Partial<Record<AgentEditorTab, EditorTabCacheEntry>>;
export type EditorTabCache = Readonly<Record<string, EditorTabs>>;

const EMPTY_ENTRY: EditorTabCacheEntry = { loaded: false, loading: false, error: null };
const TABS: readonly AgentEditorTab[] = [
  'persona',
  'channels',
  'schedules',
  'skills',
  'mcp',
  'hooks',
  'permissions',
  'plugins',
];

export interface ChannelActions {
  saveChannelConfig: (
    slug: string,
    channel: string,
    accountId: string,
    config: ChannelConfigUpdate,
  ) => Promise<boolean>;
  logoutChannel: (slug: string, channel: string, accountId: string) => Promise<boolean>;
  toggleChannel: (slug: string, channel: string, accountId: string, enabled: boolean) => Promise<boolean>;
  deleteChannelConfig: (slug: string, channel: string, accountId: string) => Promise<boolean>;
}

export function withTab(
  cache: EditorTabCache,
  slug: string,
  tab: AgentEditorTab,
  change: Partial<EditorTabCacheEntry>,
): EditorTabCache {
  const tabs = cache[slug];
  return { ...cache, [slug]: { ...tabs, [tab]: { ...EMPTY_ENTRY, ...tabs?.[tab], ...change } } };
}

export function withoutAgents(cache: EditorTabCache, ...slugs: string[]): EditorTabCache {
  return Object.fromEntries(Object.entries(cache).filter(([slug]) => !slugs.includes(slug)));
}

/** All tabs from one answer. */
export const tabsOf = ({ agent, ...content }: AgentFullData): EditorTabs =>
  Object.fromEntries(
    TABS.map((tab) => [
      tab,
      { data: { tab, agent, ...content }, loaded: content.unread === undefined, loading: false, error: null },
    ]),
  );

/** Skills, rules, hooks and servers were changed somewhere: they are read again as their tab is next opened. */
export const withStaleExtensions = (cache: EditorTabCache): EditorTabCache =>
  Object.fromEntries(
    Object.entries(cache).map(([slug, tabs]) => [
      slug,
      Object.fromEntries(
        Object.entries(tabs).map(([tab, entry]) => [
          tab,
          ['persona', 'channels', 'schedules'].includes(tab) ? entry : { ...entry, loaded: false },
        ]),
      ),
    ]),
  );
