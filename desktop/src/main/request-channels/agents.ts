import { reportHandled } from '../../shared/report-handled';
import * as agents from '../libs/agent-store';
import { getSafeUserId } from '../libs/auth';
import { logOutOfDeletedAgents, OWN_BRIDGES } from '../libs/channel-bridges/in-step';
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
      const userId = await getSafeUserId();
      await agents.logoutChannel(slug, channel, accountId);
      await releaseAccount(channel, accountId, 'logOut', userId);
    },
    'agents:toggleChannel': async (slug, channel, accountId, enabled) => {
      const userId = await getSafeUserId();
      await agents.toggleChannel(slug, channel, accountId, enabled);
      if (!enabled) await releaseAccount(channel, accountId, 'stop', userId);
    },
    'agents:deleteChannelConfig': async (slug, channel, accountId) => {
      const userId = await getSafeUserId();
      await agents.deleteChannelConfig(slug, channel, accountId);
      await releaseAccount(channel, accountId, 'logOut', userId);
    },
    'agents:listFiles': (slug, path = '.') => agents.listFiles(slug, path),
    'agents:readFile': agents.readFile,
    'agents:fetchScheduleRunsAll': (slug, limit = 200) => agents.fetchScheduleRunsAll(slug, limit),
    'agents:fetchScheduleRuns': (slug, taskId, limit = 100) => agents.fetchScheduleRuns(slug, taskId, limit),
    'agents:ensureDedicatedThread': agents.ensureDedicatedThread,
  });
}

/**
 * People may reach another of the user's agents through the same account: then it stays. The user is the one who asked: until
 * the service has answered, the next one may have signed in, with an account of the same name.
 */
async function releaseAccount(
  channel: string,
  accountId: string,
  how: 'stop' | 'logOut',
  userId: string | null,
): Promise<void> {
  if (!userId) return;
  const isUsed = (await agents.enabledBridgeAccounts(channel, userId)).includes(accountId);
  if (!isUsed) await OWN_BRIDGES.get(channel)?.[how](accountId, userId);
}

/** Deletes the agent, then its conversations from this computer; the page hears of each before the answer. */
export async function deleteAgent(slug: string): Promise<{ deletedThreadIds: string[] }> {
  const userId = await getSafeUserId();
  const deleted = await agents.deleteAgent(slug);
  try {
    await removeSessions(deleted.deletedThreadIds);
    if (userId) await logOutOfDeletedAgents(userId, (name) => name === slug);
  } catch (error) {
    // The agent is gone all the same, and the next sync removes what is left.
    reportHandled(error);
    console.error('[agents] Failed to remove what is left of a deleted agent:', error);
  }
  return deleted;
}

async function removeSessions(threadIds: string[]): Promise<void> {
  if (!threadIds.length) return;
  const store = await getSessionStore();
  for (const sessionId of store.pruneSessions(threadIds)) {
    stopSubscription(sessionId);
    broadcast({ type: 'session.deleted', payload: { sessionId } });
  }
}
