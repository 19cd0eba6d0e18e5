import { reportHandled } from '../../../shared/report-handled';
import { executionFraming, readEventStream } from '../event-stream';
import { isTranscriptError } from '../event-transformer';

/** Events whose id is a place in the transcript, from which the stream can be taken up again. */
export const TRACKED_EVENT_TYPES: ReadonlySet<string> = new Set([
  'user_message',
  'assistant_message',
  'tool_calls',
  'tool_call_result',
  'interrupt',
  'interrupt_response',
  'interrupt_resolved',
  'error',
]);

interface StreamMarkers {
  /** Id of the last tracked event. */
  lastEventId?: string;
  /** The last "id:" of the stream itself. */
  lastSseEventId?: string;
}

/** How a stream ended. Only "completed" and "backend_error" are an end that the service made in order. */
export type SSEStreamResult =
  | ({ status: 'completed' } & StreamMarkers)
  | ({ status: 'backend_error'; error: Error; eventId?: string } & StreamMarkers)
  | { status: 'error'; error: Error }
  /** The service no longer knows the markers: the thread's transcript has to be fetched anew. */
  | { status: 'sync_required'; threadId: string; currentLastId: string };

export interface ReadExecutionOptions {
  /** Called, and waited for, after each tracked event, with the stream's own id that was seen with it. */
  onTrackedEventId?: (eventId: string, sseEventId?: string) => void | Promise<void>;
}

/** Reads an execution's events to the end of the stream. Fails only when the caller aborts it. */
export async function processSSEStream(
  response: Response,
  onStreamEvent: (name: string, data: Record<string, unknown>) => void,
  abort?: AbortController,
  { onTrackedEventId }: ReadExecutionOptions = {},
): Promise<SSEStreamResult> {
  if (!response.body) return { status: 'error', error: new Error('No response body from backend') };
  const markers: StreamMarkers = {};
  let backendError: Error | null = null;
  let syncRequired: Extract<SSEStreamResult, { status: 'sync_required' }> | null = null;

  const onEvent = (name: string, event: unknown): void | Promise<void> => {
    const data = event as Record<string, unknown>;
    if (name === 'sync_required') {
      syncRequired = {
        status: 'sync_required',
        threadId: String(data.thread_id ?? ''),
        currentLastId: String(data.current_last_id ?? ''),
      };
      return;
    }
    onStreamEvent(name, data);
    if (name === 'error' && !isTranscriptError(data)) {
      backendError = new Error(data.error ? String(data.error) : 'Unknown error during graph execution');
    }
    if (!TRACKED_EVENT_TYPES.has(name) || !data.id) return;
    markers.lastEventId = String(data.id);
    return onTrackedEventId?.(markers.lastEventId, markers.lastSseEventId);
  };

  try {
    await readEventStream(
      response,
      {
        ...executionFraming,
        onId: (id) => {
          markers.lastSseEventId = id;
        },
        onEventFailure: (error, data) => console.error('Failed to parse SSE data:', error, data),
        isFinished: () => syncRequired !== null,
      },
      onEvent,
    );
  } catch (error) {
    reportHandled(error);
    if (abort?.signal.aborted || (error instanceof Error && error.name === 'AbortError')) throw error;
    return { status: 'error', error: error instanceof Error ? error : new Error(String(error)) };
  }
  if (syncRequired) {
    abort?.abort();
    return syncRequired;
  }
  if (backendError) return { status: 'backend_error', error: backendError, eventId: markers.lastEventId, ...markers };
  return { status: 'completed', ...markers };
}
