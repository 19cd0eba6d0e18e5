import { convertEventToMessage } from '../../desktop/src/main/libs/event-transformer';
import type { ServerEvent, SessionMessage } from '../../desktop/src/shared/types';
import type { ThreadEvent } from '../../service/control';

/** What a reader sees of each message. Questions leave the transcript with their answer, so they are left out. */
function told(message: SessionMessage): string | null {
  switch (message.type) {
    case 'user_prompt':
      return `${message.uuid} prompt ${message.prompt}`;
    case 'assistant':
    case 'user':
      return `${message.message.id} ${message.type} ${JSON.stringify(message.message.content)}`;
    case 'system':
      return message.subtype === 'error' ? `${message.uuid} error ${message.error}` : null;
    default:
      return null;
  }
}

const tell = (messages: (SessionMessage | null)[]): string[] =>
  messages.map((message) => message && told(message)).filter((line) => line !== null);

export const ofService = (events: ThreadEvent[]): string[] => tell(events.map(convertEventToMessage));
export const ofPage = (messages: SessionMessage[] = []): string[] => tell(messages);

/**
 * What the events themselves say, in the order in which each message first came: any repetition but that of a
 * growing assistant message shows.
 */
export function ofEvents(events: ServerEvent[], sessionId: string): string[] {
  const messages: SessionMessage[] = [];
  for (const event of events) {
    if (event.type === 'session.clear_messages' && event.payload.sessionId === sessionId) messages.length = 0;
    if (event.type !== 'stream.message' || event.payload.sessionId !== sessionId) continue;
    const { message } = event.payload;
    if (message.uuid.startsWith('local-user-prompt:')) continue;
    const index = message.type === 'assistant' ? messages.findLastIndex(({ uuid }) => uuid === message.uuid) : -1;
    if (index < 0) messages.push(message);
    else messages[index] = message;
  }
  return tell(messages);
}
