import { useEffect, useState } from 'react';
import { useAuthStore } from '../../store/useAuthStore';
import { networkApplicationWatcher } from './network-application';

/** True while the signed-in user has not applied to the Advisor Network. Looks again when `refreshKey` changes. */
export function useNetworkApplicationBadge(refreshKey: boolean): boolean {
  const userId = useAuthStore((state) => state.user?.id);
  const [newest, setNewest] = useState<{ userId: string; isNew: boolean } | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is there to look again
  useEffect(() => {
    if (!userId) return;
    const { refresh, dispose } = networkApplicationWatcher.watch((isNew) => setNewest({ userId, isNew }));
    void refresh();
    window.addEventListener('focus', refresh);
    return () => {
      window.removeEventListener('focus', refresh);
      dispose();
    };
  }, [userId, refreshKey]);

  return Boolean(userId && newest?.userId === userId && newest.isNew);
}
