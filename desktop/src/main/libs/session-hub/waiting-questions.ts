import { isWindowReady } from '../../main-window';
import { getPendingInterrupts } from '../pending-interrupts';
import { isSyncDone } from '../session-runtime';
import { broadcastHydratedPendingInterrupt } from './questions';
import { getSessionStore } from './store';

/** Asks the page again what waits for the user, once it is ready and the sessions are in line with the service. */
export async function maybeBroadcastPendingInterrupts(): Promise<void> {
  const waiting = getPendingInterrupts();
  if (!isWindowReady() || !isSyncDone() || waiting.length === 0) return;
  console.log(`[startup] Window ready, broadcasting ${waiting.length} pending interrupts`);
  const store = await getSessionStore();
  for (const { sessionId, interrupt } of [...waiting]) broadcastHydratedPendingInterrupt(store, sessionId, interrupt);
}
