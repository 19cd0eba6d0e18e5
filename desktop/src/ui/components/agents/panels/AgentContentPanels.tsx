/** What the agent can do and may do: the shared sections at the level of this agent. */
import { Trash2 } from 'lucide-react';
import { useCallback } from 'react';
import type { AgentEditorTabContent } from '../../../../shared/types';
import { switched } from '../../../store/switched-extensions';
import { type AgentForm, removeAgent } from '../../../store/useAgentEdits';
import { useAgentsStore } from '../../../store/useAgentsStore';
import { ConfirmButton } from '../../shared/ConfirmButton';
import { HooksSection } from '../../shared/HooksSection';
import { MCPServersSection } from '../../shared/MCPServersSection';
import { useInstalledItems } from '../../shared/PackagesSection';
import { PermissionsSection } from '../../shared/PermissionsSection';
import { PluginsSection } from '../../shared/PluginsSection';
import { SkillsSection } from '../../shared/SkillsSection';
import { AGENT_REMOVAL_TEXT } from '../agent-removal-text';
import { PanelSection } from './PanelSection';

/**
 * Shared by the panels for skills, MCP servers, hooks, permissions and plugins. Lists in content
 * may be absent, and each panel puts something empty in their place.
 */
interface ContentPanelProps {
  content: AgentEditorTabContent;
  /**
   * Holds the switches. They are changed through the form, while installed items and rules are
   * reported through onRefresh.
   */
  form: AgentForm;
  /** The saved handle. */
  agentSlug: string;
  /**
   * Called after something was changed outside the form, so that the owner of content can read it
   * again.
   */
  onRefresh: () => void;
}

/**
 * The fields of the form that hold lists of switched-off keys. They have the same shape, so one
 * hook can serve the four panels.
 */
type DisabledField = 'disabled_skills' | 'disabled_mcp_servers' | 'disabled_hooks' | 'disabled_plugins';

/** The agent keeps a list of what is switched off. What is not shown now stays in it. */
function useEnabledSetToggle({ fields, change }: AgentForm, field: DisabledField, keys: readonly string[]) {
  // The sections want to know what is on, but the agent stores what is off, so the set is worked
  // out from the keys on show. With keys a, b, c and a stored list of b, x, the set is a and c; x
  // has no row here and remains stored. A newly added item isn't in the list and therefore starts
  // switched on.
  const disabled = fields[field];
  return {
    enabledSet: new Set(keys.filter((key) => !disabled.includes(key))),
    // Starts from the whole stored list and not from the visible keys; rebuilding it from those
    // would lose the entries that have no row now. The computed property name limits the change to
    // this panel's field.
    handleToggle: (key: string, isOn: boolean) => change({ [field]: switched(disabled, { key, isOn }) }),
  };
}

/**
 * The key under which skills, MCP servers and plugins are stored as switched off. Hooks use
 * another one.
 */
const nameOf = ({ name }: { name: string }): string => name;

/**
 * The name is what goes into disabled_skills, although the section calls its property
 * enabledSkillIds.
 */
export function AgentSkillsPanel({ content, form, agentSlug, onRefresh }: ContentPanelProps) {
  const { skills = [], skillsScopeStatus } = content;
  const { enabledSet, handleToggle } = useEnabledSetToggle(form, 'disabled_skills', skills.map(nameOf));
  return (
    <SkillsSection
      {...useInstalledItems(onRefresh)}
      skills={skills}
      scopeStatus={skillsScopeStatus}
      enabledSkillIds={enabledSet}
      onToggle={handleToggle}
      description="Skills extend what this agent knows how to do. Enable the capabilities this agent should be able to call on during work."
      installScope="agent"
      agentSlug={agentSlug}
    />
  );
}

/**
 * Absent servers count as an empty list, so the set is empty too, while disabled_mcp_servers keeps
 * whatever it holds.
 */
export function AgentMcpPanel({ content: { mcpServers = [] }, form, agentSlug, onRefresh }: ContentPanelProps) {
  const { enabledSet, handleToggle } = useEnabledSetToggle(form, 'disabled_mcp_servers', mcpServers.map(nameOf));
  return (
    <MCPServersSection
      mcpServers={mcpServers}
      enabledNames={enabledSet}
      onToggle={handleToggle}
      description="MCP servers connect this agent to external tools and data sources. Enable the integrations this agent should be allowed to use."
      mcpScope="agent"
      agentSlug={agentSlug}
      onChanged={onRefresh}
    />
  );
}

/**
 * Works like the skills panel but reports changes through onChanged, without the install handling
 * that skills and plugins get from useInstalledItems.
 */
export function AgentHooksPanel({ content, form, agentSlug, onRefresh }: ContentPanelProps) {
  const { hooks = [], hooksScopeStatus } = content;
  // Hooks are switched by their source. Several hooks with the same source share one entry in
  // disabled_hooks and so go on and off together.
  const sources = hooks.map(({ source }) => source);
  const { enabledSet, handleToggle } = useEnabledSetToggle(form, 'disabled_hooks', sources);
  return (
    <HooksSection
      hooks={hooks}
      scopeStatus={hooksScopeStatus}
      enabledSources={enabledSet}
      onToggle={handleToggle}
      description="Hooks run commands around specific events, such as before a tool call or when a session ends. Use them to enforce checks, logging, or automation."
      hooksScope="agent"
      agentSlug={agentSlug}
      onChanged={onRefresh}
    />
  );
}

/**
 * One object outside the component, so an agent without rules gets the same value at every render.
 */
const noRules = { allow: [], deny: [], ask: [] };

/**
 * Takes no form: rules aren't switched through a list of disabled keys. A change made in the
 * section comes back through onRefresh and new content.
 */
export const AgentPermissionsPanel = ({ content, agentSlug, onRefresh }: ContentPanelProps) => (
  <PermissionsSection
    permissions={content.permissions ?? noRules}
    description="Permissions define what this agent can do automatically, what it must ask about, and what it must never do."
    permissionsScope="agent"
    agentSlug={agentSlug}
    onChanged={onRefresh}
  />
);

/**
 * Combines both ways of changing: the switches go through disabled_plugins in the form, and
 * installing goes through useInstalledItems with the same refresh.
 */
export function AgentPluginsPanel({ content: { plugins = [] }, form, agentSlug, onRefresh }: ContentPanelProps) {
  const { enabledSet, handleToggle } = useEnabledSetToggle(form, 'disabled_plugins', plugins.map(nameOf));
  return (
    <PluginsSection
      {...useInstalledItems(onRefresh)}
      plugins={plugins}
      enabledNames={enabledSet}
      onToggle={handleToggle}
      description="Plugins add packaged features and workflows to this agent. Enable the ones this agent should have access to in its runtime."
      installScope="agent"
      agentSlug={agentSlug}
    />
  );
}

/** Time for a second thought. */
const DELETE_ARMED_MS = 4000;

/**
 * Needs the saved handle and nothing from the form, since it removes the agent as a whole. The
 * ConfirmButton stands between the first click and the removal.
 */
export function AgentAdvancedPanel({ agentSlug }: { agentSlug: string }) {
  // The store's saving flag disables the button, so a deletion can't be started from here while a
  // save is under way.
  const saving = useAgentsStore((state) => state.saving);
  // The promise is dropped on purpose; nothing here waits for the removal to end. The callback
  // stays the same until the slug changes.
  const remove = useCallback(() => void removeAgent(agentSlug), [agentSlug]);
  return (
    <PanelSection title="Delete agent" text={AGENT_REMOVAL_TEXT}>
      <ConfirmButton
        variant="destructive"
        size="sm"
        className="self-start"
        armedMs={DELETE_ARMED_MS}
        confirm="Confirm Delete"
        disabled={saving}
        onConfirm={remove}
      >
        <Trash2 size={13} aria-hidden="true" />
        Delete Agent
      </ConfirmButton>
    </PanelSection>
  );
}
