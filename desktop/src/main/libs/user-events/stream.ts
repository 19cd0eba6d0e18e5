/** The standing stream of events that concern the user as a whole: its request and what each event says. */
import type { ContentChangedEvent, DealUpdate, SystemRequestResolution } from '../../../shared/types';
import { backendStream } from '../backend-client';
import { readCommandStream } from '../event-stream';

type EventRecord = Record<string, unknown>;
/**
 * Names the thread where the page's event names the session; the handler puts the id back as
 * sessionId when it broadcasts.
 */
export type ContentChange = Omit<ContentChangedEvent, 'sessionId'> & { threadId: string };

/** An event whose callback is missing is read and dropped. The reader waits for each one. */
export interface UserEventHandlers {
  /**
   * Ids that the event lacks arrive as empty strings, here and in the handlers below that take
   * ids, so a check for undefined would miss them.
   */
  onThreadStarted?(threadId: string): Promise<void>;
  onThreadStopped?(threadId: string, reason: string): Promise<void>;
  onA2AUpdated?(conversationId: string, threadId: string, messageId?: string): Promise<void>;
  onA2ASyncRequired?(): Promise<void>;
  onCommerceDealUpdated?(update: DealUpdate): Promise<void>;
  onContentChanged?(change: ContentChange): Promise<void>;
  onUserMessagePendingCanceled?(threadId: string, queueItemIds: string[]): Promise<void>;
  /**
   * The connection events and the two requests below are handed on as received, with no field
   * checked or converted.
   */
  onConnectionRequest?(event: EventRecord): Promise<void>;
  onConnectionAccepted?(event: EventRecord): Promise<void>;
  onConnectionDeclined?(event: EventRecord): Promise<void>;
  onConnectionRemoved?(event: EventRecord): Promise<void>;
  onLocalAgentConnectionRequested?(event: EventRecord): Promise<void>;
  onLocalAgentConnectionResolved?(resolution: SystemRequestResolution): Promise<void>;
  onWalletUserActionRequested?(event: EventRecord): Promise<void>;
  onWalletUserActionResolved?(resolution: SystemRequestResolution): Promise<void>;
  /**
   * Stands for two event names, and does not learn which of them came.
   */
  onMarketplaceChanged?(): Promise<void>;
  onSellerTaxRequirementsUpdated?(): Promise<void>;
}

/** Events sent while the stream was down are not sent again. */
export const startUserEventStream = (signal: AbortSignal): Promise<Response> =>
  backendStream('/api/user/events', {
    signal,
    fallback: 'Failed to start user event stream',
  });

/** Reads the stream to its end, one event after the other. */
export const processUserEventSSE = (
  response: Response,
  handlers: UserEventHandlers,
  signal: AbortSignal,
): Promise<void> =>
  readCommandStream(response, signal, 'No response body for user event SSE', (name, event) => {
    // Some events wrap their fields in data and some carry them directly: {data: {thread_id:
    // 't1'}} and {thread_id: 't1'} give the same payload. A data of null falls back to the event
    // itself.
    const payload = (event as EventRecord).data ?? event;
    return dispatch(name, payload as EventRecord, handlers);
  });

/**
 * Makes a string of whatever the service sent: 7 becomes '7' and 0 becomes '0', while null and
 * undefined become empty. Callers then have only emptiness to test for.
 */
const text = (value: unknown): string => (value === undefined || value === null ? '' : String(value));
/**
 * Anything but an array gives an empty list, and empty entries drop out: ['t1', '', null] becomes
 * ['t1'].
 */
const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(text).filter(Boolean) : []);

/** The parts of a session's panel that another device may have changed. */
const PANEL_CONTENT_TABS = new Set(['skills', 'plugins', 'hooks', 'permissions', 'mcp']);

/**
 * Translates the service's field names and loose values into the arguments of one handler. There
 * is no default case: an event of an unknown name gives undefined and is passed over, so the
 * service can send new kinds without breaking the reader. The handler's promise must be returned,
 * or the reader could not wait for it.
 */
function dispatch(name: string, event: EventRecord, handlers: UserEventHandlers): Promise<void> | undefined {
  switch (name) {
    case 'thread_started':
      return handlers.onThreadStarted?.(text(event.thread_id));
    case 'thread_stopped':
      // The default applies before the conversion, so only a missing or null reason becomes
      // 'completed'; an empty one stays empty.
      return handlers.onThreadStopped?.(text(event.thread_id), text(event.reason ?? 'completed'));
    case 'a2a_updated':
      // An empty message id becomes undefined, as it is optional; the other two stay empty
      // strings.
      return handlers.onA2AUpdated?.(
        text(event.conversation_id),
        text(event.thread_id),
        text(event.message_id) || undefined,
      );
    case 'a2a_sync_required':
      return handlers.onA2ASyncRequired?.();
    case 'commerce.deal_updated':
      // The deal id may stay empty here, and the handler then ignores the update. State and time
      // become undefined when they are empty.
      return handlers.onCommerceDealUpdated?.({
        dealId: text(event.deal_id),
        state: text(event.state) || undefined,
        updatedAt: text(event.updated_at) || undefined,
        conversationIds: texts(event.conversation_ids),
        threadIds: texts(event.thread_ids),
      });
    case 'content_changed':
      // Tabs outside the known set are removed: ['mcp', 'weather', 'skills'] leaves 'mcp' and
      // 'skills'. The handler is called even when none is left, and decides for itself.
      return handlers.onContentChanged?.({
        threadId: text(event.thread_id),
        workspaceIds: texts(event.workspace_ids),
        tabs: texts(event.tabs).filter((tab) => PANEL_CONTENT_TABS.has(tab)),
        paths: texts(event.paths),
      });
    case 'user_message_pending_canceled':
      return handlers.onUserMessagePendingCanceled?.(text(event.thread_id), texts(event.queue_item_ids));
    case 'connection_request':
      return handlers.onConnectionRequest?.(event);
    case 'connection_accepted':
      return handlers.onConnectionAccepted?.(event);
    case 'connection_declined':
      return handlers.onConnectionDeclined?.(event);
    case 'connection_removed':
      return handlers.onConnectionRemoved?.(event);
    case 'local_agent_connection_requested':
      return handlers.onLocalAgentConnectionRequested?.(event);
    case 'local_agent_connection_resolved':
      return handlers.onLocalAgentConnectionResolved?.(resolution(event));
    case 'wallet_user_action_requested':
      return handlers.onWalletUserActionRequested?.(event);
    case 'wallet_user_action_resolved':
      return handlers.onWalletUserActionResolved?.(resolution(event));
    case 'marketplace_proposal':
    case 'marketplace_changed':
      return handlers.onMarketplaceChanged?.();
    case 'seller_tax_requirements_updated':
      return handlers.onSellerTaxRequirementsUpdated?.();
  }
}

/**
 * Keeps these two fields and drops the rest. {status: 'done'} gives an empty request_id beside the
 * status, so both are strings in any case.
 */
const resolution = (event: EventRecord): SystemRequestResolution => ({
  request_id: text(event.request_id),
  status: text(event.status),
});
