import { DESKTOP_BRIDGE_CHANNELS, enabledBridgeAccounts, forgetBridgeAccounts } from '../agent-store';
import { comeBackToWeChat, logOutOfWeChat, stopWeChatBridge } from '../wechat-bridge-spawner';
import { comeBackToWhatsApp, logOutOfWhatsApp, stopWhatsAppBridge } from '../whatsapp-bridge-spawner';

interface Bridges {
  stop: (accountId: string, userId?: string) => Promise<void>;
  logOut: (accountId: string, userId: string) => Promise<void>;
  comeBack: (accountId: string) => Promise<void>;
}

/** The channels whose accounts are served by programs on this computer. */
export const OWN_BRIDGES: ReadonlyMap<string, Bridges> = new Map([
  ['wechat', { stop: stopWeChatBridge, logOut: logOutOfWeChat, comeBack: comeBackToWeChat }],
  ['whatsapp', { stop: stopWhatsAppBridge, logOut: logOutOfWhatsApp, comeBack: comeBackToWhatsApp }],
]);

const enabledAccounts = () => Promise.all(DESKTOP_BRIDGE_CHANNELS.map((channel) => enabledBridgeAccounts(channel)));

/** Brings the accounts' configurations up to date; one that was switched on or off elsewhere is so here as well. */
export async function withBridgesInStep<Result>(sync: () => Promise<Result>): Promise<Result> {
  const before = await enabledAccounts();
  const result = await sync();
  const after = await enabledAccounts();
  for (const [index, channel] of DESKTOP_BRIDGE_CHANNELS.entries()) {
    const { stop, comeBack } = OWN_BRIDGES.get(channel)!;
    const [old, now] = [before[index]!, after[index]!];
    for (const accountId of old) if (!now.includes(accountId)) await stop(accountId);
    for (const accountId of now) if (!old.includes(accountId)) await comeBack(accountId);
  }
  return result;
}

/** Nothing stays signed in for an agent that is gone. */
export const logOutOfDeletedAgents = (userId: string, isDeleted: (slug: string) => boolean): Promise<void> =>
  forgetBridgeAccounts(userId, isDeleted, async (channel, accountId) =>
    OWN_BRIDGES.get(channel)?.logOut(accountId, userId),
  );
