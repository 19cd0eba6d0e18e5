import { backendCall, type ChatRequestBody, type InterruptFeedback, messageBody } from '../backend-client';
import { subscribeToExecution } from './subscribe';

export interface ChatStreamRequest extends ChatRequestBody {
  /** Where the stream is taken up again. */
  previous_event_id?: string;
  /** Answers a question in place of sending a message. */
  interrupt_feedback?: InterruptFeedback;
}

/** Opens a thread's stream before it sends, so that nothing of the turn is missed; gives the open stream. */
export async function startChatStream(request: ChatStreamRequest, signal: AbortSignal): Promise<Response> {
  const { thread_id: threadId, interrupt_feedback: feedback } = request;
  const stream = await subscribeToExecution(threadId, request.previous_event_id, undefined, signal);
  try {
    await backendCall(feedback ? '/api/chat/respond' : '/api/chat/message', {
      method: 'POST',
      body: feedback ? { thread_id: threadId, feedback } : messageBody({ ...request, queue_item_id: undefined }),
      ui: true,
      signal,
    });
    return stream;
  } catch (error) {
    await stream.body?.cancel();
    throw error;
  }
}
