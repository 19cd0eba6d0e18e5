import { fileURLToPath } from 'node:url';
import { bridge, type Sender, type SenderFrame } from '../platform';
import type { BridgeRequests, RequestChannel } from '../shared/bridge';
import { readableError } from './failure-text';
import { getUIPath } from './program-files';
import { DEV_PORT, isDev } from './run-mode';

type Handler<Channel extends RequestChannel> = (
  sender: Sender,
  ...args: Parameters<BridgeRequests[Channel]>
) => ReturnType<BridgeRequests[Channel]> | Promise<ReturnType<BridgeRequests[Channel]>>;

/** Registers the one handler of a request channel; only the application's own page gets through to it. */
export function registerBridgeHandler<Channel extends RequestChannel>(channel: Channel, handler: Handler<Channel>) {
  bridge.handle(channel, async (sender: Sender, ...args: unknown[]) => {
    validateEventFrame(sender.frame);
    try {
      return await handler(sender, ...(args as Parameters<BridgeRequests[Channel]>));
    } catch (error) {
      throw readableError(error);
    }
  });
}

/** Returns for the application's own page; fails for every other frame. */
export function validateEventFrame(frame: SenderFrame): void {
  if (frame.url === null) throw new Error('Malicious event');
  const { protocol, hostname, port, search, hash, href } = new URL(frame.url);
  if (isDev && hostname === 'localhost' && port === String(DEV_PORT)) return;
  const isOwnFile = protocol === 'file:' && !search && !hash && fileURLToPath(href) === getUIPath();
  if (!isOwnFile) throw new Error('Malicious event');
}
