/** Hands each server event to the stores that follow it, always in the same order. */
import type { DealUpdate, LocalAgentEvent, ServerEvent } from '../../../shared/types';
import { useA2AStore } from '../../store/useA2AStore';
import { useAppStore } from '../../store/useAppStore';
import { usePanelStore } from '../../store/usePanelStore';
import { LOCAL_AGENTS_TAB } from '../../store/usePanelStore/slice';
import { createDealUpdateCoalescer } from './deal-updates';

function deliverDealUpdate(payload: DealUpdate): void {
  const event: ServerEvent = { type: 'commerce.deal_updated', payload };
  useA2AStore.getState().handleServerEvent(event);
  usePanelStore.getState().handleCommerceDealUpdated(payload);
  useAppStore.getState().handleServerEvent(event);
}

/** Whether a session has begun or asks something. While it only works on, the panel stays as the user has left it. */
function takeLocalAgentEvent(payload: LocalAgentEvent): boolean {
  const countSessions = () => Object.keys(usePanelStore.getState().localAgentSessions).length;
  const before = countSessions();
  usePanelStore.getState().handleLocalAgentEvent(payload);
  return countSessions() > before || payload.event?.type === 'permission_request';
}

export function createServerEventRouter() {
  const dealUpdates = createDealUpdateCoalescer(deliverDealUpdate);

  const route = (event: ServerEvent): void => {
    if (event.type === 'commerce.deal_updated') {
      dealUpdates.schedule(event.payload);
      return;
    }
    useA2AStore.getState().handleServerEvent(event);
    if (event.type === 'local_agent.event') {
      const callsForUser = takeLocalAgentEvent(event.payload);
      if (callsForUser && event.payload.sessionId === useAppStore.getState().activeSessionId) {
        usePanelStore.getState().offerTab(LOCAL_AGENTS_TAB);
      }
    }
    useAppStore.getState().handleServerEvent(event);
  };

  return { route, clear: dealUpdates.clear };
}
