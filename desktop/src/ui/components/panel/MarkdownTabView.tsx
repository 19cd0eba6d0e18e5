/*
 * Shows a tab's content as rendered markdown, inside a scroll region that bears the tab's own
 * label.
 */
import type { PanelTab } from '../../../shared/types';
import { ScrollRegion } from '../shared/ScrollRegion';
import { MarkdownContent } from '../viewer/MarkdownContent';

export const MarkdownTabView = ({ tab }: { tab: PanelTab }) => (
  <ScrollRegion label={tab.label} className="min-h-0 flex-1 p-4">
    <MarkdownContent text={tab.content} />
  </ScrollRegion>
);
