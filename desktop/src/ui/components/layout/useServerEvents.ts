import { useEffect, useState } from 'react';
import type { ClientEvent, ServerEvent } from '../../../shared/types';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAppStore } from '../../store/useAppStore';

export type SendEvent = (event: ClientEvent) => void;

const sendEvent: SendEvent = (event) => desktopBridge()?.sendClientEvent?.(event);

/**
 * Gives every server event to `handler` while the component is shown. The handler must keep its identity: a new one
 * is a new connection, after which all lists are asked for again.
 */
export function useServerEvents(handler: (event: ServerEvent) => void): { connected: boolean; sendEvent: SendEvent } {
  const [connected, setConnected] = useState(false);

  useEffect(() => {
    const unsubscribe = desktopBridge()?.onServerEvent?.(handler);
    if (!unsubscribe) return;
    setConnected(true);
    return () => {
      unsubscribe();
      setConnected(false);
      useAppStore.getState().stopListening();
    };
  }, [handler]);

  return { connected, sendEvent };
}
