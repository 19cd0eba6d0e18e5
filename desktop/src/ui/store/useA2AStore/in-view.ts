/** Whether the user sees the open conversation: what is written while they are elsewhere counts as unread. */
import { useAppStore } from '../useAppStore';

/** The agent's session whose page is open. */
export function sessionInView(): string | null {
  const { activeTab, activeSessionId } = useAppStore.getState();
  return activeTab === 'conversations' ? activeSessionId : null;
}

export const isInView = (): boolean =>
  useAppStore.getState().activeTab === 'a2a' && globalThis.document?.visibilityState !== 'hidden';

export function onReturnToView(callback: () => void): void {
  const check = () => {
    if (isInView()) callback();
  };
  useAppStore.subscribe((state, previous) => {
    if (state.activeTab !== previous.activeTab) check();
  });
  globalThis.document?.addEventListener('visibilitychange', check);
}
