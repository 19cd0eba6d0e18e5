import type { PanelTab } from '../../../../shared/types';
import { type LoadComponent, OnDemand } from '../../shared/OnDemand';

export interface PanelTabViewProps {
  tab: PanelTab;
}

const views: Record<PanelTab['type'], LoadComponent<PanelTabViewProps>> = {
  file: () => import('../FileTabView').then((module) => module.FileTabView),
  url: () => import('../WebTabView').then((module) => module.WebTabView),
  tasks: () => import('../TaskListView').then((module) => module.TaskListView),
  markdown: () => import('../MarkdownTabView').then((module) => module.MarkdownTabView),
  html: () => import('../HtmlPreviewTab').then((module) => module.HtmlPreviewTab),
};

/** What an agent has put into the panel; nothing for a kind that this version doesn't know. */
export function PanelTabContent({ tab }: PanelTabViewProps) {
  const load: LoadComponent<PanelTabViewProps> | undefined = views[tab.type];
  // Another address begins afresh, in the same tab too.
  return load && <OnDemand key={tab.url} load={load} props={{ tab }} />;
}
