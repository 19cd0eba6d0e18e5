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
 * Tells which addresses this computer has lost, as it does on the way into another network. Connections from such an
 * address are dead, and those that only listen would not learn it for many minutes.
 */
export function watchNetwork(onAddressesLost: (addresses: string[]) => void): Undo {
  let before = addresses();
  const timer = setInterval(() => {
    const now = addresses();
    const lost = [...before].filter((address) => !now.has(address));
    before = now;
    if (lost.length) onAddressesLost(lost);
  }, INTERVAL_MS);
  timer.unref();
  return () => clearInterval(timer);
}
