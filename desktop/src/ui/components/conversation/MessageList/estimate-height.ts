import type { SessionMessage } from '../../../../shared/types';

export const DEFAULT_MESSAGE_HEIGHT_PX = 120;

const heights: Readonly<Record<string, number>> = { user: 116, user_prompt: 88, system: 84, result: 92 };

/** About how high a message stands, for as long as it is out of sight and not laid out. */
export function estimateMessageHeight(message: SessionMessage): number {
  if (message.type !== 'assistant') return heights[message.type] ?? DEFAULT_MESSAGE_HEIGHT_PX;
  const blocks = message.message?.content ?? [];
  if (blocks.length === 0) return 0;
  if (!blocks.some(({ type }) => type === 'tool_use')) return 124;
  return blocks.some(({ type }) => type === 'text' || type === 'thinking') ? 180 : 84;
}
