import type { ServerEvent } from '../shared/types';
import { desktopBridge } from './services/desktop-bridge';
import { useAppStore } from './store/useAppStore';

/**
 * Asks for the sessions while the main layout is still on its way. Once it has come, `show` puts them into the store,
 * so that the first drawing holds them. The layout asks again when it listens to all that happens.
 */
export function askForSessions(): { answer: Promise<void>; show: () => void } {
  let list: ServerEvent | undefined;
  let forget: (() => void) | undefined;
  const answer = new Promise<void>((resolve) => {
    forget = desktopBridge()?.onServerEvent?.((event) => {
      if (event.type !== 'session.list') return;
      list = event;
      resolve();
    });
  });
  desktopBridge()?.sendClientEvent?.({ type: 'session.list' });
  const show = () => {
    forget?.();
    if (list) useAppStore.getState().handleServerEvent(list);
  };
  return { answer, show };
}
