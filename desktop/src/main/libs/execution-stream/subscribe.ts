import { backendStream, threadSegment } from '../backend-client';

/**
 * Opens a thread's event stream behind the given marker; the stream's own id goes before the event's. The
 * persistent form stays open over later executions.
 */
export const subscribeToExecution = (
  threadId: string,
  lastEventId: string | undefined,
  lastSseEventId: string | undefined,
  signal: AbortSignal,
  options: { persistent?: boolean } = {},
): Promise<Response> => {
  const marker = lastSseEventId || lastEventId;
  return backendStream(`/api/chat/events/${threadSegment(threadId)}${options.persistent ? '?persistent=1' : ''}`, {
    headers: marker ? { 'Last-Event-ID': marker } : undefined,
    signal,
    threadId,
  });
};
