import { networkInterfaces } from 'node:os';
import type { Undo } from './types';

const INTERVAL_MS = 2000;

const addresses = (): Set<string> =>
  new Set(
    Object.values(networkInterfaces())
      .flatMap((entries = []) => entries)
      .filter(({ internal }) => !internal)
      .map(({ address }) => address),
  );

/**
 * Tells when this computer has lost one of its addresses, as it does on the way into another network. Connections
 * from that address are dead, and those that only listen would not learn it for many minutes.
 */
export function watchNetwork(onAddressLost: () => void): Undo {
  let before = addresses();
  const timer = setInterval(() => {
    const now = addresses();
    const isLost = [...before].some((address) => !now.has(address));
    before = now;
    if (isLost) onAddressLost();
  }, INTERVAL_MS);
  timer.unref();
  return () => clearInterval(timer);
}
