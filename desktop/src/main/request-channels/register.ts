/*
 * Ties handlers, typed by the bridge contract, to their channels and drops the sender before each
 * call.
 */
import type { BridgeRequests, RequestChannel } from '../../shared/bridge';
import { registerBridgeHandler } from '../bridge-handler';

type Answer<Channel extends RequestChannel> = (
  ...args: Parameters<BridgeRequests[Channel]>
) => ReturnType<BridgeRequests[Channel]> | Promise<ReturnType<BridgeRequests[Channel]>>;

export type RequestHandlers = { [Channel in RequestChannel]?: Answer<Channel> };

/** Registers handlers that need to know nothing of the sending page. */
export function register(handlers: RequestHandlers): void {
  for (const channel of Object.keys(handlers) as RequestChannel[]) {
    // The loop loses which arguments belong to which channel; the table's type has already checked
    // each pair.
    const answer = handlers[channel] as (...args: unknown[]) => never;
    registerBridgeHandler(channel, (_sender, ...args) => answer(...args));
  }
}
