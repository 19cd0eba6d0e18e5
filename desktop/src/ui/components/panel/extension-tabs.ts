/*
 * Defines the tabs for what an agent has in a conversation and gives access to their cached data.
 * The table ties a tab's id to its kind; useExtensionTab then uses the kind, together with
 * session, agent and workspace, to read the entry and to load it.
 */
import { useMemo } from 'react';
import { type PanelContentTab, sessionConfigKey, useSessionConfigStore } from '../../store/useSessionConfigStore';
import type { PanelSubject } from './panel-subject';

/** What an agent has at hand in a conversation, as tabs beside it. */
export const PANEL_EXTENSION_TABS: readonly { id: string; kind: PanelContentTab; label: string }[] = [
  { id: '__contacts__', kind: 'contacts', label: 'Recipients' },
  { id: '__skills__', kind: 'skills', label: 'Skills' },
  { id: '__mcp__', kind: 'mcp', label: 'MCP' },
  { id: '__permissions__', kind: 'permissions', label: 'Permissions' },
  { id: '__hooks__', kind: 'hooks', label: 'Hooks' },
  { id: '__plugins__', kind: 'plugins', label: 'Plugins' },
];

/**
 * Null for any id outside the table, which callers use to tell extension tabs from the rest.
 */
export const extensionTabKind = (tabId: string): PanelContentTab | null =>
  PANEL_EXTENSION_TABS.find(({ id }) => id === tabId)?.kind ?? null;

/** What is known of such a tab, and the ways to load it. */
export function useExtensionTab({ sessionId, sessionAgentSlug, workspaceId }: PanelSubject, kind: PanelContentTab) {
  // The same three values make the cache key and go to the loaders. If they differed, a reload
  // would fill another entry than the one being read.
  const [session, agent, workspace] = [sessionId ?? '', sessionAgentSlug ?? '', workspaceId ?? ''];
  const entry = useSessionConfigStore(({ cache }) => cache[sessionConfigKey(session, agent, workspace)]?.[kind]);
  // Memoised so that load and reload stay the same functions between renders and can stand in an
  // effect's dependencies without setting it off again.
  const loads = useMemo(() => {
    const { loadTab, reloadTab } = useSessionConfigStore.getState();
    return {
      load: () => void loadTab(session, agent, workspace, kind),
      reload: () => void reloadTab(session, agent, workspace, kind),
    };
  }, [session, agent, workspace, kind]);
  return { entry, ...loads };
}
