import { useAppStore } from '../../store/useAppStore';
import { useSettingsStore } from '../../store/useSettingsStore';
import { ConversationPanel } from '../conversation/ConversationPanel';
import { AccountView } from './AccountView';
import { ComingLater } from './ComingLater';
import type { SendEvent } from './useServerEvents';

interface TabContentProps {
  sendEvent: SendEvent;
  startCardKey: string;
}

/** What the chosen tab shows beside the sidebar. */
export function TabContent({ sendEvent, startCardKey }: TabContentProps) {
  const activeTab = useAppStore((state) => state.activeTab);
  const section = useSettingsStore((state) => state.activeSection);
  switch (activeTab) {
    case 'settings':
      return section === 'account' ? <AccountView /> : <ComingLater>These settings aren't here yet.</ComingLater>;
    case 'marketplace':
      return <ComingLater>The marketplace isn't here yet.</ComingLater>;
    case 'agents':
      return <ComingLater>Editing agents isn't here yet.</ComingLater>;
    case 'workspaces':
      return <ComingLater>The details of a project aren't here yet.</ComingLater>;
    case 'contacts':
      return <ComingLater>Contacts aren't here yet.</ComingLater>;
    case 'a2a':
      return <ComingLater>Messages aren't here yet.</ComingLater>;
    default:
      return <ConversationPanel sendEvent={sendEvent} startCardKey={startCardKey} />;
  }
}
