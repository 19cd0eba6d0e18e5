/*
 * Shows one agent with a header and a row of tabs, and lets its settings be changed. One form,
 * made in AgentEditor, is passed down to the panels that edit fields, so edits are shared between
 * tabs. The general, publicity and advanced tabs are drawn directly; the others go through
 * ContentTab, which loads their content into the store's cache by slug and tab and draws from
 * there. Another screen can choose the tab through pendingEditorTab, which is consumed once it has
 * been applied.
 */
import { MessageCircle } from 'lucide-react';
import { type ComponentType, useCallback, useEffect, useState } from 'react';
import type { AgentEditorTab, AgentRecord } from '../../../shared/types';
import { onReturn } from '../../lib/on-return';
import { useReading } from '../../lib/useReading';
import { desktopBridge } from '../../services/desktop-bridge';
import { SAVED_AT_ONCE } from '../../store/agent-fields';
import { agentKey } from '../../store/agent-records';
import { type AgentForm, applySwitches, useAgentEdits, useAgentForm } from '../../store/useAgentEdits';
import { useAgentsStore } from '../../store/useAgentsStore';
import { Button } from '../shared/Button';
import { PartlyReadContext } from '../shared/ExtensionSection';
import { MessageBox } from '../shared/MessageBox';
import { RetryBox } from '../shared/RetryBox';
import { SpinnerLine } from '../shared/Spinner';
import { Tabs } from '../shared/Tabs';
import { AgentPicture } from './AgentPicture';
import {
  AgentAdvancedPanel,
  AgentHooksPanel,
  AgentMcpPanel,
  AgentPermissionsPanel,
  AgentPluginsPanel,
  AgentSkillsPanel,
} from './panels/AgentContentPanels';
import { AgentsPanel } from './panels/AgentsPanel';
import { BasicsPanel } from './panels/BasicsPanel';
import { PersonaPanel } from './panels/PersonaPanel';
import { SchedulesPanel } from './panels/SchedulesPanel';
import { useAgentChat } from './useAgentChat';

/**
 * The ids are also what pendingEditorTab is matched against, so they can't be renamed as freely as
 * the labels: the tab shown as Publicity has the id agents.
 */
const AGENT_EDITOR_TABS = [
  { id: 'basics', label: 'General' },
  { id: 'persona', label: 'Persona' },
  { id: 'agents', label: 'Publicity' },
  { id: 'schedules', label: 'Schedules' },
  { id: 'skills', label: 'Skills' },
  { id: 'mcp', label: 'MCP' },
  { id: 'hooks', label: 'Hooks' },
  { id: 'permissions', label: 'Permissions' },
  { id: 'plugins', label: 'Plugins' },
  { id: 'advanced', label: 'Advanced' },
] as const;

type AgentEditorPanel = (typeof AGENT_EDITOR_TABS)[number]['id'];

/** What comes from the service as its tab is opened. */
const AGENT_EDITOR_CONTENT_TABS: readonly string[] = [
  'persona',
  'schedules',
  'skills',
  'mcp',
  'hooks',
  'permissions',
  'plugins',
];

/**
 * Null and unknown ids lead to basics, so a request for a tab that doesn't exist still opens the
 * editor.
 */
const normalizeAgentEditorTab = (tab: string | null): AgentEditorPanel =>
  AGENT_EDITOR_TABS.find(({ id }) => id === tab)?.id ?? 'basics';

/** One of the user's agents, with everything that can be changed of it. */
export function AgentEditor({ agent }: { agent: AgentRecord }) {
  const { slug } = agent;
  const [tab, setTab] = useEditorTab();
  const key = agentKey(agent);
  const form = useAgentForm({ key, agent, savesAtOnce: true });
  const refusal = useAgentEdits(({ refused }) => refused[key]);
  const chat = useAgentChat(agent, true);
  const { error, saving } = useAgentsStore();
  // Has to stay below the hooks: React needs the same hooks in each render, and this return takes
  // the place of the whole editor.
  if (chat.card) return chat.card;

  const name = form.fields.name || 'Agent';
  // Changed but not on its way. Only then is a refusal shown with its retry; during a new attempt
  // the box disappears.
  const isUnsent = form.isChanged(...SAVED_AT_ONCE) && !form.isSaving(...SAVED_AT_ONCE);
  return (
    <section aria-label={name} className="min-w-0 flex-1 overflow-y-auto">
      <div className="mx-auto flex w-full max-w-[52rem] flex-col gap-5 px-8 py-8 max-sm:px-4 max-sm:py-5">
        <header data-app-guidance="agent-settings" className="flex flex-wrap items-center gap-x-5 gap-y-3">
          <AgentPicture url={agent.card.avatar_url} name={name} slug={slug} disabled={saving} />
          <div className="min-w-0 flex-1 basis-40">
            <h1 className="text-xl font-semibold wrap-anywhere text-ink-900">{name}</h1>
            <p className="wrap-anywhere text-ink-500">@{slug}</p>
          </div>
          <Button disabled={!chat.canOpen} onClick={() => void chat.open()}>
            <MessageCircle size={14} aria-hidden="true" />
            Message
          </Button>
        </header>
        {error && <MessageBox tone="error">{error}</MessageBox>}
        {isUnsent && refusal && <RetryBox onRetry={() => void applySwitches(slug)}>{refusal}</RetryBox>}
        <Tabs label="Agent settings" tabs={AGENT_EDITOR_TABS} current={tab} onChange={setTab}>
          <Panel tab={tab} agent={agent} form={form} />
        </Tabs>
      </div>
    </section>
  );
}

/** Opens on the tab that another screen has asked for, also while the agent is shown already. */
function useEditorTab(): [AgentEditorPanel, (tab: AgentEditorPanel) => void] {
  const pending = useAgentsStore((state) => state.pendingEditorTab);
  // The request is read for the first render already, so the editor doesn't show the general tab
  // for a moment before the effect runs.
  const [tab, setTab] = useState(() => normalizeAgentEditorTab(pending));
  useEffect(() => {
    if (!pending) return;
    setTab(normalizeAgentEditorTab(pending));
    // Consumed after it is applied; left in place, a second request for the same tab would change
    // nothing and the effect would not run.
    useAgentsStore.getState().consumePendingEditorTab();
  }, [pending]);
  return [tab, setTab];
}

interface PanelProps {
  tab: AgentEditorPanel;
  agent: AgentRecord;
  form: AgentForm;
}

/**
 * The tabs whose panels take the same props. Persona and schedules are absent because ContentTab
 * draws them itself.
 */
const contentPanels: Partial<Record<AgentEditorPanel, ComponentType<Parameters<typeof AgentSkillsPanel>[0]>>> = {
  skills: AgentSkillsPanel,
  mcp: AgentMcpPanel,
  hooks: AgentHooksPanel,
  permissions: AgentPermissionsPanel,
  plugins: AgentPluginsPanel,
};

/**
 * The three tabs named here don't read the cache of editor tabs; whatever is left goes to
 * ContentTab.
 */
function Panel({ tab, agent, form }: PanelProps) {
  if (tab === 'basics') return <GeneralTab agent={agent} form={form} />;
  if (tab === 'agents') return <AgentsPanel form={form} slug={agent.slug} />;
  if (tab === 'advanced') return <AgentAdvancedPanel agentSlug={agent.slug} />;
  return <ContentTab tab={tab} agent={agent} form={form} />;
}

function GeneralTab({ agent, form }: Omit<PanelProps, 'tab'>) {
  const { slug } = agent;
  // The agent's present slug is passed along so that it doesn't count as taken by the agent
  // itself.
  const isTaken = useSlugTaken(form.fields.slug, slug);
  return (
    <BasicsPanel
      form={form}
      slug={slug}
      slugLastChangedAt={agent.slug_last_changed_at}
      slugTaken={isTaken}
      defaultWorkspacePath={useDefaultWorkspacePath(slug)}
    />
  );
}

/**
 * The word new is refused because AgentsView opens the form for a new agent when that is the
 * selected slug. Otherwise a handle is taken if a loaded agent has it, compared exactly.
 */
export const useSlugTaken = (typed: string, own?: string): boolean =>
  useAgentsStore(({ agents }) => typed !== own && (typed === 'new' || agents.some(({ slug }) => slug === typed)));

/** The folder of an agent's own, for a handle. */
export function useDefaultWorkspacePath(slug: string): string | undefined {
  // Keeps its identity while the slug stays the same; useReading gets null for an empty slug, so
  // no folder is asked for.
  const read = useCallback(async () => desktopBridge()?.agents.defaultWorkspacePath(slug), [slug]);
  return useReading(slug ? read : null).value;
}

function ContentTab({ tab, agent, form }: PanelProps) {
  const { slug } = agent;
  // A tab outside the list is treated as persona, which keeps the key into the cache a valid one.
  const known = AGENT_EDITOR_CONTENT_TABS.includes(tab) ? (tab as AgentEditorTab) : 'persona';
  const entry = useAgentsStore(({ editorTabCache }) => editorTabCache[slug]?.[known]);
  const refresh = useCallback(() => useAgentsStore.getState().reloadEditorTab(slug, known), [slug, known]);
  useEffect(() => {
    const { loadEditorTab } = useAgentsStore.getState();
    // They run, fail and end while nobody looks.
    void loadEditorTab(slug, known, { force: known === 'schedules' });
    // On return everything but the persona is loaded by force, whereas on opening only the
    // schedules are. The function that onReturn gives back ends the listening when the tab or
    // agent changes.
    return onReturn(() => void loadEditorTab(slug, known, { force: known !== 'persona' }));
  }, [slug, known]);
  // No entry yet counts as loading, which covers the first render, before the effect has asked for
  // anything.
  const loading = !entry || entry.loading;
  const unread = entry?.data?.unread;
  // A failure of the whole load goes before the note on unread parts; either way the retry loads
  // the tab again.
  const error = entry?.error ?? (unread && `Not all of this could be read. ${unread}`);
  const problem = error && (
    <RetryBox className="mb-4" onRetry={() => void refresh()}>
      {error}
    </RetryBox>
  );
  // Comes before the check for data, because the persona panel is drawn even while there is none
  // and is told so through loading.
  if (known === 'persona') {
    const { docsAvailable, docsError } = agent;
    return (
      <>
        {problem}
        <PersonaPanel form={form} slug={slug} loading={loading} docsAvailable={docsAvailable} docsError={docsError} />
      </>
    );
  }
  // With nothing to show there is either the error or the spinner. Data from an earlier load stays
  // on screen during a new one, with any error above it.
  if (!entry?.data) return problem || <SpinnerLine text="Loading..." className="animate-late py-6" />;
  // Of the tabs that get this far only schedules has no entry, hence the other branch below.
  const ContentPanel = contentPanels[tab];
  return (
    <>
      {problem}
      {ContentPanel ? (
        <PartlyReadContext value={unread !== undefined}>
          <ContentPanel content={entry.data} form={form} agentSlug={slug} onRefresh={refresh} />
        </PartlyReadContext>
      ) : (
        <SchedulesPanel content={entry.data} agent={agent} onRefresh={refresh} />
      )}
    </>
  );
}
