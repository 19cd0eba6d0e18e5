import { rmSync } from 'node:fs';
import { reportHandled } from '../../../shared/report-handled';
import { bridgeAccounts, DESKTOP_BRIDGE_CHANNELS, enabledBridgeAccounts, userRootOf } from '../agent-store';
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

/**
 * One of the user's agents has given an account up. It is served on while another has it switched on, and stays signed in
 * while another has it at all. By now the next user may be here, with an account of the same name.
 */
export async function releaseAccount(
  userId: string,
  channel: string,
  accountId: string,
  deleted: readonly string[] = [],
): Promise<void> {
  const left = bridgeAccounts(userRootOf(userId)).filter(
    (other) => other.channel === channel && other.accountId === accountId && !deleted.includes(other.slug),
  );
  if (left.some(({ isEnabled }) => isEnabled)) return;
  const bridges = OWN_BRIDGES.get(channel);
  await (left.length > 0 ? bridges?.stop(accountId, userId) : bridges?.logOut(accountId, userId));
}

/**
 * The folder of a deleted agent stays on this computer, but nobody is left to use its accounts. Where one can't be logged
 * out of, it is still known, and comes next time.
 */
export async function releaseAccountsOf(userId: string, deleted: readonly string[]): Promise<void> {
  for (const { slug, channel, accountId, file } of bridgeAccounts(userRootOf(userId))) {
    if (!deleted.includes(slug)) continue;
    try {
      await releaseAccount(userId, channel, accountId, deleted);
      rmSync(file, { force: true });
    } catch (error) {
      reportHandled(error);
      console.error(`[agents] Failed to log out of ${channel} ${accountId} of the deleted agent ${slug}:`, error);
    }
  }
}
