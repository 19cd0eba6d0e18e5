import { refuse } from './answers';
import type { Service } from './service';
import { type Thread, threadsOf } from './state/threads';

/** The user's thread; for anybody else it doesn't exist. */
export function ownThread(service: Service, userId: string, threadId: string): Thread {
  const thread = threadsOf(service).get(threadId);
  return thread?.userId === userId ? thread : refuse(404, 'Conversation not found');
}
