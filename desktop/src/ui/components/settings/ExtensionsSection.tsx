/*
 * Lets the user look through the extensions that apply to all agents, one tab at a time, and
 * switch them on or off. The settings store keeps an entry for each tab; choosing a tab asks the
 * store to load it, and the entry decides between the empty notice, the loading or error state and
 * the content. Permissions go straight to their own section. The other four kinds pass through a
 * layer that shows a switch as changed while the store still saves it, and then to the section for
 * their kind.
 */
import { type ReactNode, startTransition, useCallback, useEffect, useOptimistic, useState } from 'react';
import type { UserContentTabContent } from '../../../shared/types';
import { onReturn } from '../../lib/on-return';
import { useChange } from '../../lib/useChange';
import { disabledIn, type SwitchedContent, switched } from '../../store/switched-extensions';
import { type UserContentTab, useSettingsStore } from '../../store/useSettingsStore';
import { EmptyState } from '../shared/EmptyState';
import { PartlyReadContext } from '../shared/ExtensionSection';
import { HooksSection } from '../shared/HooksSection';
import { Loaded } from '../shared/Loaded';
import { MCPServersSection } from '../shared/MCPServersSection';
import { MessageBox } from '../shared/MessageBox';
import { useInstalledItems } from '../shared/PackagesSection';
import { PermissionsSection } from '../shared/PermissionsSection';
import { PluginsSection } from '../shared/PluginsSection';
import { SkillsSection } from '../shared/SkillsSection';
import { Tabs } from '../shared/Tabs';
import { SettingsPageHeader } from './SettingsPageHeader';

const EXTENSION_TABS: readonly { id: UserContentTab; label: string }[] = [
  { id: 'skills', label: 'Skills' },
  { id: 'mcp', label: 'MCP' },
  { id: 'hooks', label: 'Hooks' },
  { id: 'permissions', label: 'Permissions' },
  { id: 'plugins', label: 'Plugins' },
];

/** What all agents of the user have by default. */
export function ExtensionsSection() {
  const [tab, setTab] = useState<UserContentTab>('skills');
  const entry = useSettingsStore((state) => state.userContentTabs[tab]);
  // Bound to the current tab. A new tab gives a new function, which makes the effect below drop
  // its old listener and register one that reloads the right tab.
  const reload = useCallback(() => void useSettingsStore.getState().reloadUserContentTab(tab), [tab]);
  // The void keeps the effect from returning the store's result, which React would take for a
  // cleanup function.
  useEffect(() => void useSettingsStore.getState().loadUserContentTab(tab), [tab]);
  // The files of skills and hooks are written in other programs.
  useEffect(() => onReturn(reload), [reload]);
  return (
    <>
      <SettingsPageHeader
        title="Extensions"
        description="These user-level skills, integrations, hooks, and plugins are available across your agents and project runs by default. Use this tab to decide what should be enabled globally before you narrow things down for a specific agent."
      />
      <Tabs label="Extensions" tabs={EXTENSION_TABS} current={tab} onChange={setTab}>
        {entry?.loaded && !entry.data && !entry.error && <EmptyState title="No user-level extensions found." />}
        {entry && (entry.data || entry.loading || entry.error) && (
          <Loaded
            reading={{
              value: entry.data ?? undefined,
              error: entry.error ?? entry.data?.unread,
              isLoading: entry.loading,
              reload,
            }}
            loading="Loading extensions…"
            failed="Extensions could not be loaded"
          >
            {(content) => (
              <PartlyReadContext value={content.unread !== undefined}>
                {content.tab === 'permissions' ? (
                  <PermissionsSection
                    permissions={content.permissions}
                    permissionsScope="user"
                    onChanged={reload}
                    description="Permissions define what your agents can do automatically, what they must ask about, and what they must never do. These rules apply across all agents."
                    emptyHint="No user-level permissions configured."
                  />
                ) : (
                  <SwitchedExtensions content={content} reload={reload} />
                )}
              </PartlyReadContext>
            )}
          </Loaded>
        )}
      </Tabs>
    </>
  );
}

interface SwitchedExtensionsProps {
  /**
   * Permissions have no switches, so the type makes the caller branch before it comes here.
   */
  content: Exclude<UserContentTabContent, { tab: 'permissions' }>;
  reload: () => void;
}

/**
 * Puts the user's latest switching on top of the stored content. The layer lasts only while a
 * change is being saved; afterwards the switches follow the content again, so a change that did
 * not reach the content falls back by itself.
 */
function SwitchedExtensions({ content, reload }: SwitchedExtensionsProps) {
  const [disabled, show] = useOptimistic(disabledIn(content), switched);
  const { error, run } = useChange();
  const onToggle = (key: string, isOn: boolean) => {
    const change = { key, isOn };
    // Started outside the transition, so that state set right at the start of the run shows at
    // once instead of waiting for the transition to end.
    const done = run(() => useSettingsStore.getState().switchExtension(content.tab, change));
    startTransition(async () => {
      // An optimistic value must be set inside a transition, and it holds until the awaited change
      // has settled. Without the await it would be dropped while the save is still under way.
      show(change);
      await done;
    });
  };
  // Turns the list of disabled keys into the set of enabled ones that the sections expect. With a
  // disabled and the keys a and b, the result holds only b. A key that the list does not mention
  // counts as enabled.
  const without = (keys: string[]) => new Set(keys.filter((key) => !disabled.includes(key)));
  return (
    <>
      {error && (
        <MessageBox tone="error" className="mb-3">
          {error}
        </MessageBox>
      )}
      <UserExtensions content={content} enabledOf={without} onToggle={onToggle} reload={reload} />
    </>
  );
}

interface UserExtensionsProps {
  content: SwitchedContent;
  /** Leaves out what is switched off. */
  enabledOf: (keys: string[]) => ReadonlySet<string>;
  onToggle: (key: string, isOn: boolean) => void;
  reload: () => void;
}

const namesOf = (items: { name: string }[]): string[] => items.map(({ name }) => name);

/**
 * Picks the section for the kind of content and gives it the enabled set, the switch handler and
 * the reload function. Nothing is stored here, so the sections depend on the layer above for what
 * is on.
 */
function UserExtensions({ content, enabledOf, onToggle, reload }: UserExtensionsProps): ReactNode {
  // Called ahead of the switch because hooks must run in the same order on every render, whatever
  // the tab. The second argument is true only for skills and plugins, the two sections that
  // receive the result.
  const installed = useInstalledItems(reload, content.tab === 'skills' || content.tab === 'plugins');
  const packages = { ...installed, onToggle, workspaceId: content.workspaceId };
  switch (content.tab) {
    case 'skills':
      return (
        <SkillsSection
          {...packages}
          skills={content.skills}
          scopeStatus={content.skillsScopeStatus}
          enabledSkillIds={enabledOf(namesOf(content.skills))}
          description="Skills are reusable capabilities your agents can draw from. These settings control which user-level skills are enabled by default across all agents."
          emptyHint="No user-level skills found. Add SKILL.md files to your skills/ folder."
        />
      );
    // Servers take the handler by itself, without the package properties that skills and plugins
    // share.
    case 'mcp':
      return (
        <MCPServersSection
          mcpServers={content.mcpServers}
          enabledNames={enabledOf(namesOf(content.mcpServers))}
          onToggle={onToggle}
          mcpScope="user"
          onChanged={reload}
          description="MCP connects agents to external tools and data sources. These settings control which user-level integrations are enabled by default across all agents."
          emptyHint="No user-level MCP servers configured."
        />
      );
    // Hooks are switched by source, not by name. Several hooks from one source yield a single key
    // in the set, so they go on and off together.
    case 'hooks':
      return (
        <HooksSection
          hooks={content.hooks}
          scopeStatus={content.hooksScopeStatus}
          enabledSources={enabledOf(content.hooks.map(({ source }) => source))}
          onToggle={onToggle}
          hooksScope="user"
          onChanged={reload}
          description="Hooks run shell commands around specific tool events. These settings control which user-level automations are active by default across all agents."
          emptyHint="No user-level hooks found. Add hooks.json to your hooks/ folder."
        />
      );
    // Plugins are keyed by name, as skills and servers are, so two entries with the same name in
    // one list share one switch state.
    case 'plugins':
      return (
        <PluginsSection
          {...packages}
          plugins={content.plugins}
          enabledNames={enabledOf(namesOf(content.plugins))}
          description="Plugins bundle together shared skills, hooks, and integrations. These settings control which user-level plugins are enabled by default across all agents."
          emptyHint="No user-level plugins found. Add plugin folders to your plugins/ folder."
        />
      );
  }
}
