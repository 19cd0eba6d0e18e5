/*
 * Shows a warning strip while the desktop bridge reports a background connection issue for the
 * signed-in user. The hook below learns of it in two ways, by pushes from the bridge and by a
 * regular poll, and a push wins over a poll that was under way when it came. Without a user, or
 * without a bridge that can be asked, it does neither.
 */
import { Unplug } from 'lucide-react';
import { useEffect, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import type { BackgroundBridgeIssue } from '../../../shared/types';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAppStore } from '../../store/useAppStore';
import { useAuthStore } from '../../store/useAuthStore';
import { useSettingsStore } from '../../store/useSettingsStore';
import { Button } from '../shared/Button';

export const BACKGROUND_BRIDGE_POLL_MS = 15_000;

/** Tells that agents can't reach this machine in the background, and leads to where that is mended. */
export function BackgroundBridgeBanner() {
  const userId = useAuthStore((state) => state.user?.id);
  const issue = useBackgroundBridgeIssue(userId);
  // After a change of user the state still holds the former user's issue until the next answer, so
  // it must not be shown to the new one.
  if (!issue || issue.userId !== userId) return null;

  const openDevices = () => {
    useSettingsStore.getState().setActiveSection('devices');
    useAppStore.getState().setActiveTab('settings');
  };
  return (
    <div
      role="status"
      aria-label="Background connection"
      className="flex shrink-0 items-center justify-center gap-2 border-b border-line bg-warning/10 px-4 py-1 text-ink-700"
    >
      <Unplug size={14} className="shrink-0 text-warning" aria-hidden="true" />
      <span className="min-w-0">{issue.message}</span>
      <Button variant="text" size="sm" className="shrink-0 text-accent hover:text-accent-hover" onClick={openDevices}>
        Connection settings
      </Button>
    </div>
  );
}

function useBackgroundBridgeIssue(userId: string | undefined): BackgroundBridgeIssue | null {
  const [issue, setIssue] = useState<BackgroundBridgeIssue | null>(null);

  useEffect(() => {
    if (!userId || !desktopBridge()?.getBackgroundBridgeIssue) return;
    let pushCount = 0;
    let isPolling = false;
    let isOver = false;

    const poll = async () => {
      // A slow answer isn't asked for twice, and a hidden page doesn't ask at all; the next tick
      // tries again.
      if (isPolling || document.hidden) return;
      isPolling = true;
      const pushesBefore = pushCount;
      try {
        const answer = await desktopBridge()?.getBackgroundBridgeIssue?.();
        // An answer may be older than a push that came meanwhile. If `pushesBefore` is 0 and a
        // push has raised `pushCount` to 1, the answer is dropped.
        if (!isOver && pushCount === pushesBefore) setIssue(answer ?? null);
      } catch (error) {
        reportHandled(error);
      } finally {
        isPolling = false;
      }
    };

    const unsubscribe = desktopBridge()?.onBackgroundBridgeIssue?.((pushed) => {
      pushCount += 1;
      setIssue(pushed);
    });
    // The interval fires first after 15 seconds, so the first question is asked at once.
    void poll();
    const timer = setInterval(poll, BACKGROUND_BRIDGE_POLL_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
      unsubscribe?.();
    };
  }, [userId]);

  return issue;
}
