import { DESKTOP_BRIDGE_CHANNELS, enabledBridgeAccounts } from '../agent-store';
import { comeBackToWeChat, stopWeChatBridge } from '../wechat-bridge-spawner';
import { comeBackToWhatsApp, stopWhatsAppBridge } from '../whatsapp-bridge-spawner';

type Act = (accountId: string) => Promise<void>;

const bridges: Record<string, { stop: Act; comeBack: Act }> = {
  wechat: { stop: stopWeChatBridge, comeBack: comeBackToWeChat },
  whatsapp: { stop: stopWhatsAppBridge, comeBack: comeBackToWhatsApp },
};

const enabledAccounts = () => Promise.all(DESKTOP_BRIDGE_CHANNELS.map(enabledBridgeAccounts));

/** Brings the accounts' configurations up to date; one that was switched on or off elsewhere is so here as well. */
export async function withBridgesInStep<Result>(sync: () => Promise<Result>): Promise<Result> {
  const before = await enabledAccounts();
  const result = await sync();
  const after = await enabledAccounts();
  for (const [index, channel] of DESKTOP_BRIDGE_CHANNELS.entries()) {
    const { stop, comeBack } = bridges[channel]!;
    const [old, now] = [before[index]!, after[index]!];
    for (const accountId of old) if (!now.includes(accountId)) await stop(accountId);
    for (const accountId of now) if (!old.includes(accountId)) await comeBack(accountId);
  }
  return result;
}
