/*
 * Sends local agent events through a real router and real stores, and looks at whether the panel
 * opens on the agents' tab.
 */
import { expect, test } from 'vitest';
import { useAppStore } from '../../store/useAppStore';
import { usePanelStore } from '../../store/usePanelStore';
import { createServerEventRouter } from './server-event-routing';

test('a local agent opens the panel when it begins or asks, not with each thing it does', () => {
  const { route } = createServerEventRouter();
  useAppStore.setState({ activeSessionId: 'A' });
  const opensPanel = (sessionId: string, type: string) => {
    // Closes the panel before each event, so an earlier one can't pass for its effect. The known
    // sessions stay, which is why `session_update` adds none.
    usePanelStore.setState({ isOpen: false, activeTabId: null });
    route({ type: 'local_agent.event', payload: { sessionId, localSessionId: 'l', event: { type } } });
    const { isOpen, activeTabId } = usePanelStore.getState();
    return isOpen && activeTabId === '__local_agents__';
  };
  expect(['started', 'session_update', 'permission_request', 'stopped'].map((type) => opensPanel('A', type))).toEqual([
    true,
    false,
    true,
    false,
  ]);
  // `A` is still the open session.
  expect(opensPanel('B', 'started')).toBe(false);
});
