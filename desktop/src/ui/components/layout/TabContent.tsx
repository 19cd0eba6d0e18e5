import { memo } from 'react';
import { type AppTab, useAppStore } from '../../store/useAppStore';
import { useSettingsStore } from '../../store/useSettingsStore';
import { ConversationPanel } from '../conversation/ConversationPanel';
import { panelContextOf } from '../panel/panel-subject';
import { RightPanel } from '../panel/RightPanel';
import { SETTINGS_SECTIONS } from '../sidebar/settings-sections';
import { AccountView } from './AccountView';
import { ComingLater } from './ComingLater';
import type { SendEvent } from './useServerEvents';

interface TabContentProps {
  sendEvent: SendEvent;
  startCardKey: string;
}

/** Tabs whose own page isn't built yet. */
const laterTabs: Partial<Record<AppTab, { title: string; text: string }>> = {
  marketplace: { title: 'Marketplace', text: 'Finding and posting work is not here yet.' },
  agents: { title: 'Agents', text: 'Editing agents is not here yet.' },
  workspaces: { title: 'Projects & Devices', text: 'The details of a project are not here yet.' },
  contacts: { title: 'Contacts', text: 'Contacts are not here yet.' },
  a2a: { title: 'Messages', text: 'Messages are not here yet.' },
};

/** What the chosen tab shows beside the sidebar. Drawn anew only when its own input changes, not with each move of the frame. */
export const TabContent = memo(function TabContent({ sendEvent, startCardKey }: TabContentProps) {
  const activeTab = useAppStore((state) => state.activeTab);
  const panelContext = panelContextOf(activeTab);
  const later = laterTabs[activeTab];
  if (activeTab === 'settings') return <SettingsContent />;
  return (
    <>
      {later ? <ComingLater {...later} /> : <ConversationPanel sendEvent={sendEvent} startCardKey={startCardKey} />}
      {panelContext && <RightPanel context={panelContext} />}
    </>
  );
});

function SettingsContent() {
  const activeSection = useSettingsStore((state) => state.activeSection);
  if (activeSection === 'account') return <AccountView />;
  const section = SETTINGS_SECTIONS.find(({ id }) => id === activeSection);
  return section && <ComingLater title={section.label} text="These settings are not here yet." />;
}
