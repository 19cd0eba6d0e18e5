/** The WeChat accounts of this computer. */
import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ChannelBridgeState } from '../../shared/types';
import { asPlainObject, type Fields, isText, own } from '../../shared/values';
import { pushToMainWindow } from '../main-window';
import type { InboundMessage, MessageMedia } from './channel-bridges/relay';
import { type BridgeCommand, ChannelBridges } from './channel-bridges/supervisor';

/**
 * Default wait for an answer to a text reply; a caller of `sendReplyToBridge` can pass another
 * limit.
 */
const REPLY_MS = 20_000;
/** The file has to be fetched and passed on first. */
const MEDIA_MS = 30_000;

/**
 * Turns the bridge's own status words into the states that the app shows. A word without an entry
 * here is reported as 'connecting' by `onLine`.
 */
const states: Record<string, ChannelBridgeState> = { qr: 'qr', open: 'connected', error: 'error', close: 'stopped' };

/**
 * An empty string counts as missing too, so '' gives the fallback.
 */
const textOr = (value: unknown, fallback: string): string => (isText(value) && value ? value : fallback);

const bridges = new ChannelBridges({
  channel: 'wechat',

  start: (folder, accountId) => {
    // Only the exact word 'fake' selects that provider; an unset variable or any other value gives
    // 'sdk'.
    const provider = process.env.WECHAT_BRIDGE_PROVIDER === 'fake' ? 'fake' : 'sdk';
    return {
      args: ['--state-dir', folder, '--account-id', accountId, '--provider', provider, '--login'],
      env: { ZIZEZIZU_STATE_DIR: folder, ROZIRIVU_STATE_DIR: folder },
    };
  },
  missing: (script) => `wechat-bridge CLI not found at ${script}. Build the sibling wechat-bridge package first.`,

  // Paired means that the saved session names this very account and holds a non-empty
  // `sdkAccountId` and `baseUrl`. A session of another account, or one that is only half filled
  // in, doesn't count.
  isPaired: (folder, accountId) => {
    const state = readSessionState(join(folder, 'session-state.json'));
    return state?.accountId === accountId && [state.sdkAccountId, state.baseUrl].every((text) => isText(text) && text);
  },

  // A line either changes the state of the bridge (`qr`, `status`, `error`) or answers a waiting
  // request, found by its `requestId` (`reply_ok`, `command_error`). A line of another type does
  // nothing here.
  onLine: (line, bridge) => {
    const { accountId } = bridge;
    const error = isText(line.error) ? line.error : undefined;
    switch (line.type) {
      case 'qr':
        pushToMainWindow('wechat:qr', { accountId, qr: String(line.data) });
        return bridges.report(bridge, 'qr');
      case 'status':
        return bridges.report(bridge, own(states, String(line.status)) ?? 'connecting', {
          error: isText(line.reason) ? line.reason : undefined,
        });
      case 'error':
        console.error(`[wechat-bridge:${accountId}] ${line.code}: ${line.error}`);
        return bridges.report(bridge, 'error', { error });
      case 'reply_ok':
        console.log(`[wechat-bridge:${accountId}] reply ok conversation=${line.conversationId}`);
        return bridges.settle(line.requestId, { messageId: line.messageId });
      case 'command_error':
        console.error(`[wechat-bridge:${accountId}] command error ${line.code}: ${line.error}`);
        // An Error in place of fields marks the request as failed, with the bridge's code in front
        // of its text.
        return bridges.settle(line.requestId, new Error(`${line.code}: ${line.error}`));
    }
  },

  // The fields not named here gather in `file`, from which the media is worked out. `body` is a
  // function because it needs `stored`, which is spread last so that its keys replace those of the
  // same name from the network. The body lists its fields one by one, so a new field of the bridge
  // has to be added here to get through.
  toInbound: (
    { id, conversationId, senderId, senderName, content, timestamp, ...file },
    accountId,
  ): InboundMessage => ({
    media: mediaOf(file),
    body: (stored) => ({
      ...{ account_id: accountId, type: 'message', id, conversationId, senderId, senderName, content, timestamp },
      ...{ mediaUrl: file.mediaUrl, mediaType: file.mediaType, mediaFilename: file.mediaFilename },
      ...stored,
    }),
  }),

  failures: {
    notRunning: (accountId) => `No running bridge stdin for ${accountId}`,
    noInput: (accountId) => `No running bridge stdin for ${accountId}`,
    exited: (accountId) => `WeChat bridge exited before reply completed for ${accountId}`,
    failed: (accountId) => `WeChat bridge error before reply completed for ${accountId}`,
    shutDown: () => 'WeChat bridge shutting down',
  },
});

/**
 * A missing file and broken JSON both end as null, so `isPaired` answers false instead of
 * throwing.
 */
function readSessionState(path: string): Fields | null {
  try {
    return asPlainObject(JSON.parse(readFileSync(path, 'utf8')));
  } catch {
    // Never paired, or in the middle of it.
    return null;
  }
}

/** The network gives some files as an address only. */
function mediaOf({ mediaPath, mediaUrl, mediaFilename, mediaType }: Fields): MessageMedia | null {
  const path = textOr(mediaPath, '');
  const url = textOr(mediaUrl, '');
  if (!path && !url) return null;
  // A local path wins when both are given. Without a filename, '/tmp/a.jpg' is named 'a.jpg'; with
  // an address only, `basename` of the empty path is empty and the name becomes 'attachment.bin'.
  return {
    source: path ? { path } : { url },
    name: textOr(mediaFilename, basename(path) || 'attachment.bin'),
    type: textOr(mediaType, 'application/octet-stream'),
  };
}

/**
 * These functions are taken off the instance and called without it, so in `ChannelBridges` they
 * must stay bound to it; a plain method that uses `this` would lose it.
 */
export const spawnWeChatBridge = bridges.start;
export const stopWeChatBridge = bridges.stop;
export const logOutOfWeChat = bridges.logOut;
export const stopAllWeChatBridges = bridges.stopAll;
export const cleanupOrphanedWeChatBridges = bridges.cleanupOrphans;
export const getWeChatBridgeStatus = bridges.status;
export const autoStartWeChatBridges = bridges.autoStart;
export const comeBackToWeChat = bridges.comeBack;

const lateText = (accountId: string): string => `Timed out waiting for WeChat bridge reply for ${accountId}`;

/** Resolves with the `messageId` under which the network has it. */
export const sendReplyToBridge = (accountId: string, command: BridgeCommand, timeoutMs = REPLY_MS): Promise<Fields> =>
  bridges.request(accountId, command, timeoutMs, lateText(accountId));

/**
 * Differs from a text reply only in its longer default limit.
 */
export const sendMediaToBridge = (accountId: string, command: BridgeCommand, timeoutMs = MEDIA_MS): Promise<Fields> =>
  bridges.request(accountId, command, timeoutMs, lateText(accountId));
