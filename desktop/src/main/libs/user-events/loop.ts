/*
 * Keeps the user's event stream open and turns its events into work in the main process and
 * messages to the main window. One loop, held by the module, is switched on and off by the two
 * exported functions. On a connection it has the sessions reconciled and tells the page; each
 * event then goes to a merged table of handlers, where those about threads, conversations, deals
 * and content come from createUserEventHandlers and the others are pushed to the page.
 */
import { fileLog } from '../../../platform';
import type { ConnectionEvent, PendingSystemRequest } from '../../../shared/types';
import { pushToMainWindow } from '../../main-window';
import { inBackground } from '../background';
import { createStreamLoop } from '../event-stream';
import { createReconnectReconciler } from '../reconnect-reconciler';
import { isSyncDone } from '../session-runtime';
import { reconcileSessionsWithServer, runStartupSyncWithRetry } from '../startup-sync';
import { createUserEventHandlers } from '../user-event-handlers';
import { processUserEventSSE, startUserEventStream, type UserEventHandlers } from './stream';

/**
 * Makes up for events missed while the stream was down by comparing the sessions with the service.
 * A failure is only logged and leaves the stream alone.
 */
const userEventReconnectReconciler = createReconnectReconciler({
  reconcile: () => reconcileSessionsWithServer('user-event reconnect'),
  onError: (error) => console.error('[user-events] Session reconciliation after reconnect failed:', error),
});

const loop = createStreamLoop({
  tag: '[user-events]',
  open: startUserEventStream,
  // The two tables have no handler in common; if they ever did, the one in pushHandlers would win.
  // That constant stands further down, which works because this runs only once the loop has been
  // started.
  read: (response, signal) =>
    processUserEventSSE(response, { ...createUserEventHandlers(fileLog), ...pushHandlers }, signal),
  onConnected: () => {
    userEventReconnectReconciler.onConnected();
    // The service may have been away for longer than the sync at the start was ready to wait.
    if (!isSyncDone()) inBackground(runStartupSyncWithRetry(), '[user-events] Session sync failed:');
    pushToMainWindow('user-event-stream-connected');
  },
  onAuthExpired: () => pushToMainWindow('auth-expired'),
});

export const startUserEventStreamLoop = (): void => loop.start();

export function stopUserEventStreamLoop(): void {
  // Otherwise a reconciliation still waiting from the last connection could run after the stop.
  userEventReconnectReconciler.cancelPending();
  loop.stop();
}

/**
 * Builds a handler that logs one field of the event and pushes the whole of it. With subject
 * 'other_username' and announcement 'connection_accepted with', the line reads
 * "connection_accepted with ann"; without an announcement the type takes its place.
 */
const pushConnectionEvent =
  (type: string, subject: string, announcement = type) =>
  async (event: Record<string, unknown>) => {
    console.log(`[user-events] ${announcement} ${event[subject]}`);
    pushToMainWindow('connection-event', { type, ...event } as ConnectionEvent);
  };

/** Events that go to the page as they are. */
const pushHandlers: UserEventHandlers = {
  onConnectionRequest: pushConnectionEvent('connection_request', 'requester_username', 'connection_request from'),
  onConnectionAccepted: pushConnectionEvent('connection_accepted', 'other_username', 'connection_accepted with'),
  onConnectionDeclined: pushConnectionEvent('connection_declined', 'id'),
  onConnectionRemoved: pushConnectionEvent('connection_removed', 'id'),
  // The cast checks nothing: a request reaches the page with whatever fields the service sent,
  // while a resolution has been reduced to two strings before.
  onLocalAgentConnectionRequested: async (event) =>
    pushToMainWindow('local-agent-connection-requested', event as unknown as PendingSystemRequest),
  onLocalAgentConnectionResolved: async (resolution) => pushToMainWindow('local-agent-connection-resolved', resolution),
  onWalletUserActionRequested: async (event) =>
    pushToMainWindow('wallet-user-action-requested', event as unknown as PendingSystemRequest),
  onWalletUserActionResolved: async (resolution) => pushToMainWindow('wallet-user-action-resolved', resolution),
  onMarketplaceChanged: async () => pushToMainWindow('marketplace-changed'),
  onSellerTaxRequirementsUpdated: async () => pushToMainWindow('billing-return', { source: 'tax-review' }),
};
