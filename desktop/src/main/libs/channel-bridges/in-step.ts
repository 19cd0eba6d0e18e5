import { DESKTOP_BRIDGE_CHANNELS, enabledBridgeAccounts } from '../agent-store';
import { stopWeChatBridge } from '../wechat-bridge-spawner';
import { stopWhatsAppBridge } from '../whatsapp-bridge-spawner';

const stops: Record<string, (accountId: string) => Promise<void>> = {
  wechat: stopWeChatBridge,
  whatsapp: stopWhatsAppBridge,
};

const enabledAccounts = () => Promise.all(DESKTOP_BRIDGE_CHANNELS.map(enabledBridgeAccounts));

/** Brings the accounts' configurations up to date; an account that was switched off elsewhere stops here as well. */
export async function withBridgesInStep<Result>(sync: () => Promise<Result>): Promise<Result> {
  const before = await enabledAccounts();
  const result = await sync();
  const after = await enabledAccounts();
  for (const [index, channel] of DESKTOP_BRIDGE_CHANNELS.entries()) {
    const isOff = (accountId: string) => !after[index]!.includes(accountId);
    for (const accountId of before[index]!.filter(isOff)) await stops[channel]!(accountId);
  }
  return result;
}
