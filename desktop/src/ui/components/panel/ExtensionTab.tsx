/*
 * Shows one kind of extension for the conversation: contacts, skills, MCP servers, permissions,
 * hooks or plugins. The tab's id gives the kind, `useExtensionTab` gives the cached entry and the
 * functions that load it, and `Loaded` turns that entry into a loading, failed or filled view. The
 * content's own `tab` field then picks the section to draw. Apart from contacts, each view has the
 * list for this conversation on top and the linked projects below it.
 */
import { type ReactNode, useEffect } from 'react';
import type { LinkedWorkspaceGroup, SessionPanelContent } from '../../../shared/types';
import { onReturn } from '../../lib/on-return';
import { useAppStore } from '../../store/useAppStore';
import type { PanelContentTab } from '../../store/useSessionConfigStore';
import { useWorkspaceStore } from '../../store/useWorkspaceStore';
import { ContactsSection } from '../shared/ContactsSection';
import { PartlyReadContext } from '../shared/ExtensionSection';
import { HooksSection } from '../shared/HooksSection';
import { Loaded } from '../shared/Loaded';
import { MCPServersSection } from '../shared/MCPServersSection';
import { useInstalledItems } from '../shared/PackagesSection';
import { PermissionsSection } from '../shared/PermissionsSection';
import { PluginsSection } from '../shared/PluginsSection';
import { SkillsSection } from '../shared/SkillsSection';
import { extensionTabKind, useExtensionTab } from './extension-tabs';
import type { FixedTabProps } from './fixed-tabs';
import { LinkedProjects } from './LinkedProjects';
import type { PanelSubject } from './panel-subject';

/**
 * Words for the loading and failure messages; the Record type makes a new kind of tab fail to
 * compile until it has one.
 */
const names: Record<PanelContentTab, string> = {
  contacts: 'contacts',
  skills: 'skills',
  mcp: 'MCP',
  permissions: 'permissions',
  hooks: 'hooks',
  plugins: 'plugins',
};

export function ExtensionTab({ tabId, ...subject }: FixedTabProps) {
  // The assertion requires that this component is given only ids for which a kind exists.
  const kind = extensionTabKind(tabId)!;
  const { entry, load, reload } = useExtensionTab(subject, kind);
  // `load` keeps its identity when an entry is invalidated, so the version among the dependencies
  // is what makes the effect run again. Without an entry it counts as 0.
  const version = entry?.invalidationVersion ?? 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was changed meanwhile is loaded anew
  useEffect(load, [load, version]);
  // They are changed in other programs and on other devices too.
  useEffect(() => onReturn(reload), [reload]);
  const { workspaceId } = subject;
  // Its computer connects a project once its files are asked for; before, nothing of its own can be read or decided.
  useEffect(() => {
    if (workspaceId) void useWorkspaceStore.getState().loadDetails(workspaceId);
  }, [workspaceId]);
  // A value and an error can stand together: data that was read only in part brings its reason in
  // `unread`, used when the entry has no error itself. A missing entry counts as loading, since
  // the first render comes before the effect that asks for it.
  const reading = {
    value: entry?.data ?? undefined,
    error: entry?.error ?? entry?.data?.unread,
    isLoading: !entry || entry.loading,
    reload,
  };
  // The key on the lists joins session and project, so a change of either mounts them anew and no
  // state inside them passes to another conversation. The context tells the sections below that
  // what they list may be incomplete.
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-3">
      <Loaded reading={reading} loading={`Loading ${names[kind]}...`} failed={`Failed to load ${names[kind]}`}>
        {(content) => (
          <PartlyReadContext value={content.unread !== undefined}>
            <Extensions key={`${subject.sessionId} ${subject.workspaceId}`} content={content} subject={subject} />
          </PartlyReadContext>
        )}
      </Loaded>
    </div>
  );
}

interface ExtensionsProps {
  content: SessionPanelContent;
  subject: PanelSubject;
}

/**
 * Stands in for the rules of a linked project that has none, so its section shows the empty hint.
 */
const none = { allow: [], deny: [], ask: [] };

/** The lists of an agent leave out what only the current project has, which counts here as well. */
function withCurrentProject<Item>(items: Item[], groups: LinkedWorkspaceGroup<Item>[]): Item[] {
  // Items are compared by their JSON text, as equal ones from two lists are different objects. [A,
  // B] with a current project of [B, C] gives [A, B, C]. The same fields in another order make
  // another text and count as another item.
  const known = new Set(items.map((item) => JSON.stringify(item)));
  // With no current project among the groups, the list comes back with the same items.
  const own = groups.find(({ isCurrent }) => isCurrent)?.items ?? [];
  return [...items, ...own.filter((item) => !known.has(JSON.stringify(item)))];
}

/** What counts in the conversation, and below it what each linked project adds once an agent works there. */
function Extensions({ content, subject }: ExtensionsProps): ReactNode {
  // The sections take undefined for no project, while the subject holds null.
  const workspaceId = subject.workspaceId ?? undefined;
  // Switching on `tab` narrows the content's type, so each case can reach only the fields of its
  // own kind.
  switch (content.tab) {
    case 'skills':
    case 'plugins':
      return <Packages content={content} subject={subject} />;
    // Without a project the scope is left undefined too, so 'workspace' is never passed without an
    // id to go with it.
    case 'mcp':
      return (
        <>
          <MCPServersSection
            hideTitle
            mcpServers={content.mcpServers}
            mcpScope={workspaceId && 'workspace'}
            workspaceId={workspaceId}
            description="MCP servers active for this conversation now, merged from global scopes and the current project."
            emptyHint="No MCP servers configured."
          />
          <LinkedProjects groups={content.workspaceMcpServers} noun="MCP servers" heading="MCP On Linked Projects">
            {({ items = [] }) => (
              <MCPServersSection hideTitle mcpServers={items} emptyHint="No project-specific MCP servers." />
            )}
          </LinkedProjects>
        </>
      );
    case 'permissions':
      return (
        <>
          <PermissionsSection
            hideTitle
            permissions={content.permissions}
            description="Rules active for this conversation now. Permissions merge user, agent, and project policies."
            emptyHint="No permission rules are active for this conversation."
          />
          <LinkedProjects
            groups={content.workspacePermissions}
            noun="permission rules"
            heading="Rules On Linked Projects"
          >
            {({ permissions = none }) => (
              <PermissionsSection
                hideTitle
                permissions={permissions}
                emptyHint="No project-specific permission rules."
              />
            )}
          </LinkedProjects>
        </>
      );
    // The current project's hooks are added to the upper list, and all groups, that one included,
    // are still handed to the linked projects below.
    case 'hooks':
      return (
        <>
          <HooksSection
            hideTitle
            hooks={withCurrentProject(content.hooks, content.workspaceHooks)}
            scopeStatus={content.hooksScopeStatus}
            description="Hooks active for this conversation now, merged from global scopes and the current project. Add hooks.json to the user hooks/ folder, the agent's hooks/ folder, or .kavu/hooks/ in a project."
            emptyHint="No hooks active. Add hooks.json to the agent's hooks/ folder or .kavu/hooks/ in the project."
          />
          <LinkedProjects groups={content.workspaceHooks} noun="hooks" heading="Hooks On Linked Projects">
            {({ items = [] }) => <HooksSection hideTitle hooks={items} emptyHint="No project-specific hooks." />}
          </LinkedProjects>
        </>
      );
    // Contacts have no part for linked projects. The content is spread first, so the workspaceId
    // given after it wins over one it may carry.
    case 'contacts':
      return (
        <ContactsSection
          {...content}
          workspaceId={workspaceId ?? ''}
          description="Choose how this agent may message each contact in this project."
        />
      );
  }
}

interface PackagesProps extends ExtensionsProps {
  content: Extract<SessionPanelContent, { tab: 'skills' | 'plugins' }>;
}

/**
 * Skills and plugins share one component because both lists need the same place to install to, and
 * hooks cannot be called inside the cases of the switch above.
 */
function Packages({ content, subject }: PackagesProps) {
  const { workspaceId, sessionAgentSlug } = subject;
  // Looked up among the known workspaces; undefined while the project is not in that list or none
  // is chosen.
  const path = useAppStore(({ workspaces }) => workspaces.find((one) => one.workspaceId === workspaceId)?.path);
  // Common to the upper list and the linked ones. `useInstalledItems` is called on every render,
  // whichever of the two kinds is shown.
  const place = {
    hideTitle: true,
    installScope: 'workspace',
    projectDir: path,
    workspaceId: workspaceId ?? undefined,
    agentSlug: sessionAgentSlug ?? undefined,
    ...useInstalledItems(),
  };
  // Installing from a linked project's list must go to that project, so its folder and id replace
  // those of the current one. A group with an empty path falls back to the current project's
  // folder, though the id stays that of the group.
  const placeOf = (group: LinkedWorkspaceGroup) => ({
    ...place,
    projectDir: group.path || path,
    workspaceId: group.workspaceId,
  });
  return content.tab === 'skills' ? (
    <>
      <SkillsSection
        {...place}
        skills={withCurrentProject(content.skills, content.workspaceSkills)}
        scopeStatus={content.skillsScopeStatus}
        description="Active skill catalog for this conversation, merged from global scopes and the current project. Add SKILL.md files to the user skills/ folder, the agent's skills/ folder, or .kavu/skills/ in a project."
        emptyHint="No skills loaded. Add SKILL.md files to the agent's skills/ folder or .kavu/skills/ in the project."
      />
      <LinkedProjects groups={content.workspaceSkills} noun="skills" heading="Skills On Linked Projects">
        {(group) => (
          <SkillsSection {...placeOf(group)} skills={group.items ?? []} emptyHint="No project-specific skills." />
        )}
      </LinkedProjects>
    </>
  ) : (
    <>
      <PluginsSection
        {...place}
        plugins={withCurrentProject(content.plugins, content.workspacePlugins)}
        description="Plugins active for this conversation now, merged from global scopes and the current project. Add plugin folders to the user plugins/ folder, the agent's plugins/ folder, or .kavu/plugins/ in a project."
        emptyHint="No plugins loaded. Add plugin folders to the agent's plugins/ folder or .kavu/plugins/ in the project."
      />
      <LinkedProjects groups={content.workspacePlugins} noun="plugins" heading="Plugins On Linked Projects">
        {(group) => (
          <PluginsSection {...placeOf(group)} plugins={group.items ?? []} emptyHint="No project-specific plugins." />
        )}
      </LinkedProjects>
    </>
  );
}
