/** Whether the user has still to apply to the Advisor Network. */

import { newestWins } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
import { apiJson } from '../../services/api-client';

/**
 * Shared by the whole module, so one notification reaches every running watcher, whoever created
 * it.
 */
const listeners = new Set<() => void>();

/** Calls back after each application that was sent successfully. */
export function subscribeNetworkApplicationChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function notifyNetworkApplicationChanged(): void {
  // Goes through a copy, so a listener that subscribes or unsubscribes during the round does not
  // change who is called in it.
  for (const listener of [...listeners]) listener();
}

type Reply = { application?: { status?: string } | null };
type AskJson = <Answer>(path: string) => Promise<Answer>;

export function createNetworkApplicationWatcher(askJson: AskJson) {
  const isNew = async (): Promise<boolean> => {
    const { application } = await askJson<Reply>('/api/network-applications');
    // A missing application and a draft both count as not yet applied; with any other status the
    // user has applied.
    return !application || application.status === 'draft';
  };

  return {
    isNew,
    /** Only the answer to the newest check counts, and none after `dispose`. */
    watch(callback: (isNew: boolean) => void) {
      const checks = newestWins();
      let isOver = false;
      const refresh = async () => {
        if (isOver) return;
        // Taken before the request starts. If a second refresh begins while the first still waits,
        // the first answer is dropped, even when it arrives last.
        const isCurrent = checks.begin();
        // This stays false when the request fails, so an error is reported and the callback hears
        // that there is nothing to apply for.
        let answer = false;
        try {
          answer = await isNew();
        } catch (error) {
          reportHandled(error);
        }
        if (isCurrent()) callback(answer);
      };
      const unsubscribe = subscribeNetworkApplicationChanged(refresh);
      const dispose = () => {
        // The flag stops refreshes called after disposal, while `cancel` discards the answer to
        // one that is still running.
        isOver = true;
        checks.cancel();
        unsubscribe();
      };
      return { refresh, dispose };
    },
  };
}

export const networkApplicationWatcher = createNetworkApplicationWatcher((path) => apiJson(path));
