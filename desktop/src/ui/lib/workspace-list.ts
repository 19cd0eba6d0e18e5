import type { ClientEvent } from '../../shared/types';
import { desktopBridge } from '../services/desktop-bridge';

const LIST_INTERVAL_MS = 750;
let lastAskedAt = Number.NEGATIVE_INFINITY;

/** Asks for the workspace list. Unforced calls from anywhere in the page go out at most once per 750 ms. */
export function requestWorkspaceList(sendEvent?: ((event: ClientEvent) => void) | null, force = false): void {
  const now = performance.now();
  if (!force && now - lastAskedAt < LIST_INTERVAL_MS) return;
  lastAskedAt = now;
  const event: ClientEvent = { type: 'workspace.list' };
  if (sendEvent) sendEvent(event);
  else desktopBridge()?.sendClientEvent?.(event);
}
