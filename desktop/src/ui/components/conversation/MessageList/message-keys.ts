import type { SessionMessage } from '../../../../shared/types';

/** Every field that some message carries. */
interface KeyFields {
  type: string;
  uuid?: string;
  subtype?: string;
  queue_item_id?: string;
  prompt?: string;
  sender_name?: string;
  channel?: string;
  id?: string;
  error?: string;
  workspace_id?: string;
  path?: string;
  result?: string;
  tc_id_trace?: string;
  message?: { id?: string; content?: { type: string; id?: string }[] };
}

/**
 * What a row is known by. It outlives streaming and sorting, and a queued prompt keeps it when the service's own
 * record of it comes.
 */
export function messageKey(message: SessionMessage, position: number): string {
  const fields = message as KeyFields;
  if (fields.type === 'user_prompt' && fields.queue_item_id) return `user_prompt_queue:${fields.queue_item_id}`;
  return fields.message?.id || fields.uuid || fallbackMessageKey(message, position);
}

export function fallbackMessageKey(message: SessionMessage, position: number): string {
  const fields = message as KeyFields;
  const joined = (...parts: (string | undefined)[]) => [fields.type, ...parts.map((part) => part ?? '')].join(':');
  switch (fields.type) {
    case 'user_prompt':
      return joined(fields.prompt, fields.sender_name, fields.channel);
    case 'system':
      return joined(fields.subtype, fields.id, fields.error, fields.workspace_id, fields.path);
    case 'result':
      return joined(fields.subtype, fields.error, fields.result);
    case 'assistant': {
      const firstTool = fields.message?.content?.find(({ type }) => type === 'tool_use');
      return joined(fields.tc_id_trace, firstTool?.id, 'index', String(position));
    }
    case 'user':
      return joined(fields.message?.id, 'index', String(position));
    default:
      return `message:index:${position}`;
  }
}

/** The keys of a list in order; repeats are numbered. */
export function uniqueMessageKeys(messages: readonly SessionMessage[]): string[] {
  const repeats = new Map<string, number>();
  return messages.map((message, position) => {
    const key = messageKey(message, position);
    const count = repeats.get(key);
    repeats.set(key, (count ?? 0) + 1);
    return count ? `${key}#${count}` : key;
  });
}

/** The key of the last message where it is a prompt that this user or the platform sent: its turn gets a runway. */
export function bottomRunwayKey(messages: readonly SessionMessage[]): string | undefined {
  const last = messages.at(-1);
  if (last?.type !== 'user_prompt' || last.author_role === 'external') return undefined;
  return messageKey(last, messages.length - 1);
}
