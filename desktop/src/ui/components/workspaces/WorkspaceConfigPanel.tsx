/*
 * Draws the settings of the selected project, one tab at a time, or a hint while none is selected.
 * `WorkspaceConfigPanel` holds the current tab, `ProjectSettings` asks the workspace store to load
 * that tab for that project and draws what the store then holds, and `ProjectContent` picks the
 * section for it. A single `reload` serves the retry button, the return to the app, a project that
 * comes back online and changes made within a section.
 */
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import type { WorkspaceContentTab } from '../../../shared/types';
import { machineIdFromWorkspaceId } from '../../../shared/workspace-id';
import { computerLabel } from '../../lib/format';
import { onReturn } from '../../lib/on-return';
import { useAppStore } from '../../store/useAppStore';
import { useWorkspaceStore } from '../../store/useWorkspaceStore';
import { abbreviateHomeFolder } from '../panel/home-path';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { HooksSection } from '../shared/HooksSection';
import { MCPServersSection } from '../shared/MCPServersSection';
import { MessageBox } from '../shared/MessageBox';
import { useInstalledItems } from '../shared/PackagesSection';
import { PathText } from '../shared/PathText';
import { PermissionsSection } from '../shared/PermissionsSection';
import { PluginsSection } from '../shared/PluginsSection';
import { SkillsSection } from '../shared/SkillsSection';
import { SpinnerLine } from '../shared/Spinner';
import { Tabs } from '../shared/Tabs';
import { StatusDot } from '../sidebar/ProjectsDevicesPanel';
import { useLocalMachine } from '../WorkspacePickerPopover/useLocalMachine';

/**
 * The ids do more than name the tabs: they are the keys under which the store keeps loaded content
 * and the cases of the switch in `ProjectContent`. An added row also needs a case there, or its
 * tab stays blank.
 */
const WORKSPACE_CONFIG_TABS = [
  { id: 'skills', label: 'Skills' },
  { id: 'mcp', label: 'MCP' },
  { id: 'permissions', label: 'Permissions' },
  { id: 'hooks', label: 'Hooks' },
  { id: 'plugins', label: 'Plugins' },
] as const;

type ConfigTab = (typeof WORKSPACE_CONFIG_TABS)[number]['id'];

/**
 * Holds just the states with a text of their own. Any other status, and a project that is not in
 * the list, falls back to `'Offline'` in the header.
 */
const statusTexts: ReadonlyMap<string | undefined, string> = new Map([
  ['online', 'Online'],
  ['reconnecting', 'Reconnecting'],
]);

/** What one project shares with every agent that works in it. */
export function WorkspaceConfigPanel() {
  const workspaceId = useAppStore((state) => state.selectedWorkspaceId);
  // Kept above `ProjectSettings`, so the chosen tab survives a switch to another project.
  const [tab, setTab] = useState<ConfigTab>('skills');
  if (!workspaceId) {
    return (
      <div className="start-grid flex size-full">
        <EmptyState isPage title="Projects" text="Select a project to view its shared connection settings." />
      </div>
    );
  }
  return <ProjectSettings workspaceId={workspaceId} tab={tab} onTab={setTab} />;
}

interface ProjectSettingsProps {
  workspaceId: string;
  tab: ConfigTab;
  onTab: (tab: ConfigTab) => void;
}

function ProjectSettings({ workspaceId, tab, onTab }: ProjectSettingsProps) {
  // Undefined when the list does not hold the selected id. The header then shows the id in place
  // of the path, and the status counts as offline.
  const project = useAppStore(({ workspaces }) => workspaces.find((one) => one.workspaceId === workspaceId));
  const { id: localId } = useLocalMachine();
  // The header shows this only if the project has a `machine`: an online one labelled `Studio`
  // reads `Online · Studio`, one without a machine just `Online`.
  const computer = computerLabel(project?.machine, machineIdFromWorkspaceId(workspaceId), localId);
  const entry = useWorkspaceStore(({ contentTabsById }) => contentTabsById[workspaceId]?.[tab]);
  // Changes only with the project or the tab, so the effects that depend on it don't run again at
  // every drawing. `getState()` calls the store without subscribing to it.
  const reload = useCallback(
    () => void useWorkspaceStore.getState().reloadContentTab(workspaceId, tab),
    [workspaceId, tab],
  );
  // `void` keeps the promise from becoming the effect's return value, which React would take for a
  // cleanup function.
  useEffect(() => void useWorkspaceStore.getState().loadContentTab(workspaceId, tab), [workspaceId, tab]);
  // The files of skills and hooks are written in other programs.
  useEffect(() => onReturn(reload), [reload]);

  // Data that names another tab counts as not loaded, so a section is not drawn from the wrong
  // lists.
  const content = entry?.data?.tab === tab ? entry.data : null;
  // No entry yet means loading: the first drawing comes before the effect has asked for anything,
  // and it should show the spinner rather than an empty page.
  const { loading = true, error = null } = entry ?? {};
  const isKnown = content !== null && hasContent(content);
  // What was read while the project was away says nothing about it any more.
  const isBack = project?.status === 'online' && content?.offline === true;
  // Depends on the flag and not on the content. If the answer still says offline, `isBack` stays
  // true and the effect does not run again, so this can't become a loop of requests.
  useEffect(() => {
    if (isBack) reload();
  }, [isBack, reload]);
  // Shared by both message boxes below. With an error and an offline notice at once, only the
  // error carries the button.
  const again = (
    <Button variant="secondary" size="sm" disabled={loading} onClick={reload}>
      Try again
    </Button>
  );
  const label = WORKSPACE_CONFIG_TABS.find(({ id }) => id === tab)?.label.toLowerCase();
  // The tabs disappear in one case only: the content is offline, holds nothing, and neither
  // loading nor an error is under way. The spinner needs missing content, so a reload leaves the
  // old settings in view. The key on `ProjectContent` starts its state afresh for another project,
  // as `ProjectSettings` itself stays mounted.
  return (
    <div className="size-full overflow-y-auto">
      <div className="mx-auto flex w-full max-w-2xl flex-col gap-5 px-8 py-10 max-sm:px-4 max-sm:py-6">
        <header>
          <h1 className="text-xl font-semibold text-ink-900">
            <PathText path={project?.path ? abbreviateHomeFolder(project.path) : workspaceId} title={project?.path} />
          </h1>
          <p className="mt-1 flex items-center gap-2 text-ink-500">
            <StatusDot status={project?.status ?? 'offline'} />
            {[statusTexts.get(project?.status) ?? 'Offline', project?.machine && computer].filter(Boolean).join(' · ')}
          </p>
        </header>
        {error && (
          <MessageBox tone="error" className="items-center" action={again}>
            {error}
          </MessageBox>
        )}
        {content?.offline && (
          <MessageBox tone="info" className="items-center" action={!error && again}>
            {isKnown
              ? 'Project offline on this device — showing last known settings.'
              : 'Project offline on this device — reconnect to view settings.'}
          </MessageBox>
        )}
        {(!content?.offline || isKnown || loading || error) && (
          <Tabs label="Project settings" tabs={WORKSPACE_CONFIG_TABS} current={tab} onChange={onTab}>
            {loading && !content && (
              <SpinnerLine text={`Loading ${label}...`} className="animate-late justify-center py-8" />
            )}
            {content && (
              <ProjectContent
                key={workspaceId}
                content={content}
                workspaceId={workspaceId}
                projectDir={project?.path}
                onChanged={reload}
              />
            )}
          </Tabs>
        )}
      </div>
    </div>
  );
}

/**
 * Missing and empty lists count alike. Permissions with an empty `allow` and one `deny` rule give
 * true; three empty lists give false.
 */
const hasContent = ({ skills, plugins, hooks, mcpServers, permissions }: WorkspaceContentTab): boolean =>
  [skills, plugins, hooks, mcpServers, permissions?.allow, permissions?.deny, permissions?.ask].some(
    (list) => list?.length,
  );

interface ProjectContentProps {
  content: WorkspaceContentTab;
  workspaceId: string;
  projectDir?: string;
  onChanged: () => void;
}

/**
 * One shared object for content without permissions; nothing may write to it.
 */
const none = { allow: [], deny: [], ask: [] };

function ProjectContent({ content, workspaceId, projectDir, onChanged }: ProjectContentProps): ReactNode {
  const { tab, skills = [], plugins = [], hooks = [], mcpServers = [], permissions = none } = content;
  // Hooks must run in the same order at every drawing, so this is called for each tab, and the
  // flag tells whether the tab is one of the two that use the result.
  const installed = useInstalledItems(onChanged, tab === 'skills' || tab === 'plugins');
  const packages = { ...installed, installScope: 'workspace', projectDir, workspaceId };
  switch (tab as ConfigTab) {
    case 'skills':
      return (
        <SkillsSection
          {...packages}
          skills={skills}
          description="Reusable prompt templates that extend agent capabilities. Add or edit SKILL.md files in .kavu/skills/."
          emptyHint="No skills found. Place SKILL.md files in .kavu/skills/."
        />
      );
    case 'mcp':
      return (
        <MCPServersSection
          mcpServers={mcpServers}
          mcpScope="workspace"
          workspaceId={workspaceId}
          onChanged={onChanged}
          description="External tool servers that provide additional capabilities via the Model Context Protocol."
          emptyHint="No MCP servers configured."
        />
      );
    case 'permissions':
      return (
        <PermissionsSection
          permissions={permissions}
          description="Rules that control which tool actions are allowed, denied, or require approval."
          emptyHint="No permission rules configured for this project."
        />
      );
    case 'hooks':
      return (
        <HooksSection
          hooks={hooks}
          description="Shell commands that run automatically before or after tool calls. Add or edit hooks in .kavu/hooks/."
          emptyHint="No hooks found. Add hooks.json to .kavu/hooks/."
        />
      );
    case 'plugins':
      return (
        <PluginsSection
          {...packages}
          plugins={plugins}
          description="Bundles of skills, hooks, and MCP servers that add functionality. Add or edit plugins in .kavu/plugins/."
          emptyHint="No plugins found. Place plugins in .kavu/plugins/."
        />
      );
  }
}
