/*
 * Answers the page's requests about agents, mostly by handing them straight to the agent store.
 * After an agent is created or updated, the sessions are reconciled before the answer goes back; a
 * failed store call skips that step. When a channel account is logged out, switched off or
 * deleted, or a whole agent is deleted, the accounts concerned are released for the signed-in user
 * afterwards.
 */
import { reportHandled } from '../../shared/report-handled';
import * as agents from '../libs/agent-store';
import { getSafeUserId } from '../libs/auth';
import { releaseAccount, releaseAccountsOf } from '../libs/channel-bridges/in-step';
import { broadcast, getSessionStore } from '../libs/session-hub';
import { reconcileSessionsWithServer } from '../libs/startup-sync';
import { stopSubscription } from '../libs/subscriptions';
import { register } from './register';

export function registerAgentChannels(): void {
  register({
    'agents:getAll': agents.getAll,
    'agents:create': async (...args) => {
      const agent = await agents.createAgent(...args);
      await reconcileSessionsWithServer('agent create');
      return agent;
    },
    'agents:update': async (...args) => {
      const agent = await agents.updateAgent(...args);
      await reconcileSessionsWithServer('agent update');
      return agent;
    },
    'agents:updateConfig': agents.updateAgentConfig,
    'agents:delete': deleteAgent,
    'agents:syncToServer': agents.syncToServer,
    'agents:pullFromServer': agents.pullFromServer,
    'agents:openFolder': () => void agents.openFolder(),
    'agents:defaultWorkspacePath': agents.getDefaultWorkspacePath,
    'agents:loadFull': agents.loadFull,
    'agents:getEditorTabContent': agents.loadEditorTabContent,
    'agents:saveChannelConfig': agents.saveChannelConfig,
    'agents:logoutChannel': async (slug, channel, accountId) => {
      // Read before the logout is awaited, so the release names the user who was signed in
      // beforehand. Without a user the release is skipped.
      const userId = await getSafeUserId();
      await agents.logoutChannel(slug, channel, accountId);
      if (userId) await releaseAccount(userId, channel, accountId);
    },
    'agents:toggleChannel': async (slug, channel, accountId, enabled) => {
      const userId = await getSafeUserId();
      await agents.toggleChannel(slug, channel, accountId, enabled);
      // Only switching off releases the account; switching on leaves it alone.
      if (userId && !enabled) await releaseAccount(userId, channel, accountId);
    },
    'agents:deleteChannelConfig': async (slug, channel, accountId) => {
      const userId = await getSafeUserId();
      await agents.deleteChannelConfig(slug, channel, accountId);
      if (userId) await releaseAccount(userId, channel, accountId);
    },
    'agents:listFiles': (slug, path = '.') => agents.listFiles(slug, path),
    'agents:readFile': agents.readFile,
    'agents:fetchScheduleRunsAll': (slug, limit = 200) => agents.fetchScheduleRunsAll(slug, limit),
    'agents:fetchScheduleRuns': (slug, taskId, limit = 100) => agents.fetchScheduleRuns(slug, taskId, limit),
    'agents:ensureDedicatedThread': agents.ensureDedicatedThread,
  });
}

/** Deletes the agent, then its conversations from this computer; the page hears of each before the answer. */
export async function deleteAgent(slug: string): Promise<{ deletedThreadIds: string[] }> {
  const userId = await getSafeUserId();
  const deleted = await agents.deleteAgent(slug);
  // The deletion itself stands outside this block: if it fails, the request is rejected and no
  // session is touched.
  try {
    await removeSessions(deleted.deletedThreadIds);
    if (userId) await releaseAccountsOf(userId, [slug]);
  } catch (error) {
    // The agent is gone all the same, and the next sync removes what is left.
    reportHandled(error);
    console.error('[agents] Failed to remove what is left of a deleted agent:', error);
  }
  return deleted;
}

async function removeSessions(threadIds: string[]): Promise<void> {
  // With nothing to remove, the store is not even opened.
  if (!threadIds.length) return;
  const store = await getSessionStore();
  // Follows the ids that the store reports as pruned, not the ones asked for: if t1 and t2 are
  // asked for and only t2 comes back, only t2 is unsubscribed and announced.
  for (const sessionId of store.pruneSessions(threadIds)) {
    stopSubscription(sessionId);
    broadcast({ type: 'session.deleted', payload: { sessionId } });
  }
}
