import { inBackground } from './libs/background';
import { publishBillingReturn } from './libs/kavu-links';
import { startLocalBroker } from './libs/local-broker';

let start: Promise<void> | null = null;

/** The window does not wait for the broker; what needs it does. */
export function startLocalBrokerInBackground(): void {
  start = startLocalBroker({ onBillingReturn: publishBillingReturn });
  inBackground(start, '[local-broker] Failed to start:', 'warn');
}

/** Resolves when the broker runs; fails as its start failed. */
export async function whenLocalBrokerStarted(): Promise<void> {
  await start;
}
