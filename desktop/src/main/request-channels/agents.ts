import { reportHandled } from '../../shared/report-handled';
import * as agents from '../libs/agent-store';
import { withBridgesInStep } from '../libs/channel-bridges/in-step';
import { broadcast, getSessionStore } from '../libs/session-hub';
import { reconcileSessionsWithServer } from '../libs/startup-sync';
import { stopSubscription } from '../libs/subscriptions';
import { logOutOfWeChat, stopWeChatBridge } from '../libs/wechat-bridge-spawner';
import { logOutOfWhatsApp, stopWhatsAppBridge } from '../libs/whatsapp-bridge-spawner';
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
      await agents.logoutChannel(slug, channel, accountId);
      await releaseAccount(channel, accountId, 'logOut');
    },
    'agents:toggleChannel': async (slug, channel, accountId, enabled) => {
      await agents.toggleChannel(slug, channel, accountId, enabled);
      if (!enabled) await releaseAccount(channel, accountId, 'stop');
    },
    'agents:deleteChannelConfig': async (slug, channel, accountId) => {
      await agents.deleteChannelConfig(slug, channel, accountId);
      await releaseAccount(channel, accountId, 'logOut');
    },
    'agents:listFiles': (slug, path = '.') => agents.listFiles(slug, path),
    'agents:readFile': agents.readFile,
    'agents:fetchScheduleRunsAll': (slug, limit = 200) => agents.fetchScheduleRunsAll(slug, limit),
    'agents:fetchScheduleRuns': (slug, taskId, limit = 100) => agents.fetchScheduleRuns(slug, taskId, limit),
    'agents:ensureDedicatedThread': agents.ensureDedicatedThread,
  });
}

/** The channels whose accounts are served by programs on this computer. */
const OWN_BRIDGES = new Map([
  ['whatsapp', { stop: stopWhatsAppBridge, logOut: logOutOfWhatsApp }],
  ['wechat', { stop: stopWeChatBridge, logOut: logOutOfWeChat }],
]);

/** People may reach another of the user's agents through the same account: then it stays. */
async function releaseAccount(channel: string, accountId: string, how: 'stop' | 'logOut'): Promise<void> {
  const isUsed = (await agents.enabledBridgeAccounts(channel)).includes(accountId);
  if (!isUsed) await OWN_BRIDGES.get(channel)?.[how](accountId);
}

/** Deletes the agent, then its conversations from this computer; the page hears of each before the answer. */
export async function deleteAgent(slug: string): Promise<{ deletedThreadIds: string[] }> {
  const deleted = await agents.deleteAgent(slug);
  try {
    await removeSessions(deleted.deletedThreadIds);
    await withBridgesInStep(() => agents.forgetBridgeAccounts((name) => name === slug));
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
