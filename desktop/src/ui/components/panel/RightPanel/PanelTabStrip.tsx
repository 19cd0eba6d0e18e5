/*
 * Draws the row of tabs at the top of the panel, for the panel's own tabs and those of agents
 * alike. PanelTabStrip marks the one whose id is shownId, and each button writes its choice to the
 * panel store.
 */
import type { PanelTab } from '../../../../shared/types';
import { usePanelStore } from '../../../store/usePanelStore';
import { TabButton, TabStrip } from '../../shared/Tabs';
import type { FixedTab } from '../fixed-tabs';

export const PANEL_BODY_ID = 'right-panel-body';

interface PanelTabStripProps {
  tabs: (PanelTab | FixedTab)[];
  shownId: string;
}

export const PanelTabStrip = ({ tabs, shownId }: PanelTabStripProps) => (
  <TabStrip label="Panel tabs">
    {tabs.map((tab) => (
      <PanelTabButton key={tab.id} tab={tab} isCurrent={tab.id === shownId} />
    ))}
  </TabStrip>
);

function PanelTabButton({ tab, isCurrent }: { tab: PanelTab | FixedTab; isCurrent: boolean }) {
  // Only some fixed tabs have an unread counter, hence the check with "in". Counting inside the
  // selector means that a store change renders the button again only if its number changes.
  const unread = usePanelStore((state) => ('unread' in tab && tab.unread?.(state)) || 0);
  return (
    <TabButton
      label={tab.label}
      unread={isCurrent ? 0 : unread}
      isCurrent={isCurrent}
      onChoose={() => usePanelStore.getState().setActiveTab(tab.id)}
      panelId={PANEL_BODY_ID}
    />
  );
}
