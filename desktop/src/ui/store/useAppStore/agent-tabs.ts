/** The tabs that agents put into the right panel. Each session keeps its own; the panel has those of the open one. */
import type { PanelTab, PanelTaskItem } from '../../../shared/types';
import { type Fields, isText, recordsOf } from '../../../shared/values';
import { usePanelStore } from '../usePanelStore';
import type { SessionState } from './types';

/** Opens the panel, as the agent wishes. */
export function showAgentTabs(tabs: PanelTab[], sessionId: string): void {
  usePanelStore.getState().setLLMTabs({ tabs });
  readFiles(tabs, sessionId);
}

/** Brings a session's tabs back where the user returns to it; the panel stays as open as it is. */
export function restoreAgentTabs(session: SessionState | undefined): void {
  usePanelStore.getState().clearPanelJson();
  if (!session?.panelTabs?.length) return;
  usePanelStore.setState({ jsonTabs: session.panelTabs });
  readFiles(session.panelTabs, session.id);
}

function readFiles(tabs: PanelTab[], sessionId: string): void {
  const { refreshFileTab } = usePanelStore.getState();
  for (const tab of tabs) if (tab.type === 'file') void refreshFileTab(tab.id, tab.workspace, sessionId);
}

/** More would leave the panel no room for what they show. */
const MOST_TABS = 30;

/** An agent may have written anything. What can't be a tab is left out, and every text is one. */
export function readAgentTabs(sent: unknown): PanelTab[] {
  const tabs = new Map(recordsOf(sent).map((tab) => [textOf(tab.id), tab]));
  tabs.delete('');
  return [...tabs].slice(0, MOST_TABS).map(([id, tab]) => ({
    id,
    label: textOf(tab.label) || id,
    type: textOf(tab.type) as PanelTab['type'],
    path: textOf(tab.path) || undefined,
    workspace: textOf(tab.workspace) || undefined,
    url: textOf(tab.url) || undefined,
    content: textOf(tab.content) || undefined,
    items: tab.type === 'tasks' ? recordsOf(tab.items).map(readTask) : undefined,
  }));
}

const readTask = (task: Fields, index: number): PanelTaskItem => ({
  id: textOf(task.id) || String(index),
  subject: textOf(task.subject),
  status: textOf(task.status),
  activeForm: textOf(task.activeForm),
  depth: Number(task.depth) || 0,
});

const textOf = (value: unknown): string => (isText(value) || typeof value === 'number' ? String(value) : '');
