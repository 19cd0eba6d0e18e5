/** The WhatsApp accounts of this computer. */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { reportHandled } from '../../shared/report-handled';
import { isText } from '../../shared/values';
import { pushToMainWindow } from '../main-window';
import { ChannelBridges } from './channel-bridges/supervisor';

const HISTORY_MS = 15_000;
const HISTORY_LIMIT = 20;

/**
 * Names both keys as undefined instead of leaving them out, so that spreading it over an earlier
 * state clears the account that was connected.
 */
const NOBODY = { connectedJid: undefined, connectedName: undefined };
/**
 * An empty string stays as it is, which is why callers that need a fallback use `||` and not `??`.
 */
const textOf = (value: unknown): string | undefined => (isText(value) ? value : undefined);

const bridges = new ChannelBridges({
  channel: 'whatsapp',

  start: (folder, accountId) => ({ args: ['--auth-dir', folder, '--account-id', accountId] }),
  missing: (script) =>
    `whatsapp-bridge CLI not found at ${script}. Ensure it is installed for development or bundled in packaged builds.`,
  // Only the presence of the credentials file counts; its content is not read here.
  isPaired: (folder) => existsSync(join(folder, 'creds.json')),

  // As lines come in, `qr`, `status` and `error` set the state of the bridge, while
  // `history_response` and `command_error` settle the request whose `requestId` they carry. Other
  // types are ignored.
  onLine: (line, bridge) => {
    const { accountId } = bridge;
    switch (line.type) {
      case 'qr':
        bridges.report(bridge, 'qr', NOBODY);
        return pushToMainWindow('whatsapp:qr', { accountId, qr: String(line.data) });
      case 'status':
        // 'close' becomes 'stopped', and any other word but 'open' becomes 'connecting'. Neither
        // state keeps a connected account.
        if (line.status !== 'open')
          return bridges.report(bridge, line.status === 'close' ? 'stopped' : 'connecting', NOBODY);
        return bridges.report(bridge, 'connected', {
          connectedJid: textOf(line.connectedJid),
          connectedName: textOf(line.connectedName),
        });
      case 'error':
        console.error(`[whatsapp-bridge:${accountId}] Bridge error: ${line.error}`);
        return bridges.report(bridge, 'error', { error: textOf(line.error) });
      case 'history_response':
        // `fetchBridgeHistory` reads `messages` from this object; an answer without them becomes
        // an empty list.
        return bridges.settle(line.requestId, { messages: line.messages ?? [] });
      case 'command_error':
        return bridges.settle(line.requestId, new Error(textOf(line.error) || 'Bridge command failed'));
    }
  },

  // `mediaPath` is taken out because it is a path on this computer: it serves as the source of the
  // media and is not passed on in the body. The other fields go through as the bridge sent them.
  toInbound: ({ mediaPath, ...message }, accountId) => {
    const path = textOf(mediaPath);
    const type = textOf(message.mediaType) || 'application/octet-stream';
    return {
      media: path ? { source: { path }, name: basename(path) || 'attachment.bin', type } : null,
      // `stored` comes last, so its keys replace those of the same name in the message.
      body: (stored) => ({ account_id: accountId, ...message, ...stored }),
    };
  },

  failures: {
    notRunning: (accountId) => `No running bridge for account ${accountId}`,
    noInput: (accountId) => `Bridge stdin not available for ${accountId}`,
    // This text is the same for an exit, an error and a shutdown, so a caller can't tell these
    // three apart by it.
    exited: (accountId) => `Bridge ${accountId} exited`,
    failed: (accountId) => `Bridge ${accountId} exited`,
    shutDown: (accountId) => `Bridge ${accountId} exited`,
  },
});

/**
 * Called without the instance, so these must stay bound to it inside `ChannelBridges`.
 */
export const spawnWhatsAppBridge = bridges.start;
export const stopWhatsAppBridge = bridges.stop;
export const logOutOfWhatsApp = bridges.logOut;
export const stopAllWhatsAppBridges = bridges.stopAll;
export const cleanupOrphanedBridges = bridges.cleanupOrphans;
export const getWhatsAppBridgeStatus = bridges.status;
export const isWhatsAppBridgeRunning = bridges.isRunning;
/** Without whose accounts they are. */
export const getAllWhatsAppBridgeStatuses = () =>
  bridges.allStatuses().map(({ connectedJid, connectedName, ...status }) => status);
export const autoStartBridges = bridges.autoStart;
export const comeBackToWhatsApp = bridges.comeBack;

/** Passes a message of the service on as it is. Without a bridge that reads, or comes back, it is dropped. */
export async function sendToBridge(accountId: string, message: unknown): Promise<void> {
  try {
    // The `await` has to stand inside the `try`: if the promise were returned as it is, a
    // rejection would pass by the `catch` and reach the caller.
    await bridges.deliver(accountId, message);
  } catch (error) {
    reportHandled(error);
    console.warn('[whatsapp-bridge] A message could not be sent:', error);
  }
}

/** What was said in a chat, as the bridge tells it; `before` leads to an older page. */
export async function fetchBridgeHistory(
  accountId: string,
  chatId: string,
  limit = HISTORY_LIMIT,
  before?: string,
): Promise<unknown> {
  // The random part keeps requests for the same account apart when several wait at once, since an
  // answer is matched by this id alone.
  const command = { type: 'history', requestId: `${accountId}:${randomUUID()}`, chatId, limit, before };
  return (await bridges.request(accountId, command, HISTORY_MS, 'WhatsApp history request timed out')).messages;
}
