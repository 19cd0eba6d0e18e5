/*
 * Answers the page's requests about messaging bridges, contacts and the stored A2A list. The
 * bridge modules do their own work, while the A2A store is asked for anew with each request
 * instead of being held here.
 */
import { getA2AListCacheStore } from '../libs/a2a-cache-store';
import { currentUserId } from '../libs/auth';
import { getBackgroundBridgeIssue, handleBridgeControl } from '../libs/background-bridge';
import { fetchServerContacts } from '../libs/contacts';
import { getWeChatBridgeStatus, spawnWeChatBridge, stopWeChatBridge } from '../libs/wechat-bridge-spawner';
import { getWhatsAppBridgeStatus, spawnWhatsAppBridge, stopWhatsAppBridge } from '../libs/whatsapp-bridge-spawner';
import { register } from './register';

export function registerMessagingChannels(): void {
  register({
    'bridge:control': handleBridgeControl,
    'bridge:issue': async () => {
      const userId = await currentUserId();
      // With nobody signed in there is no issue to look up, and the page gets null.
      return userId ? getBackgroundBridgeIssue(userId) : null;
    },
    'whatsapp:startBridge': spawnWhatsAppBridge,
    'whatsapp:stopBridge': stopWhatsAppBridge,
    'whatsapp:getStatus': getWhatsAppBridgeStatus,
    'wechat:startBridge': spawnWeChatBridge,
    'wechat:stopBridge': stopWeChatBridge,
    'wechat:getStatus': getWeChatBridgeStatus,
    'a2a:getListCache': async () => (await getA2AListCacheStore()).getSnapshot() ?? null,
    'a2a:setListCache': async (snapshot) => {
      const store = await getA2AListCacheStore();
      // A list that names another user than the one signed in now is dropped silently; one that
      // names no user is kept.
      if (!snapshot.userId || snapshot.userId === (await currentUserId())) store.setSnapshot(snapshot);
    },
    'a2a:clearListCache': async () => (await getA2AListCacheStore()).clear(),
    'contacts:list': fetchServerContacts,
  });
}
