import { bridge } from '../../../platform';
import { mergeStreamingAssistantMessage } from '../../../shared/mergeStreamingMessage';
import type { AssistantMessage, ServerEvent } from '../../../shared/types';
import { currentSessionStore } from '../session-runtime';

/** Sends one event to every open window, in call order. */
export function broadcast(event: ServerEvent): void {
  if (growing.size > 0) sendGrowing();
  send(event);
}

/** For these members null says something; the service writes it for any that has no value. */
const NULL_MEANS_NONE = new Set(['nextBeforeSeq', 'phase', 'error']);

function send(event: ServerEvent): void {
  const members = Object.entries(event.payload).filter(([name, value]) => value !== null || NULL_MEANS_NONE.has(name));
  bridge.broadcast('server-event', JSON.stringify({ type: event.type, payload: Object.fromEntries(members) }));
}

const FRAME_MS = 16;

/** The newest version of each session's unfinished message, while the page still draws the one before it. */
const growing = new Map<string, AssistantMessage>();
let frame: NodeJS.Timeout | undefined;

/**
 * Sends a version of a message that is still being written. Each holds all the text so far, so of those that come
 * within one frame only the last one goes; any other event sends it first.
 */
export function broadcastGrowing(sessionId: string, message: AssistantMessage): void {
  const held = growing.get(sessionId);
  if (held && held.uuid !== message.uuid) sendGrowing();
  growing.set(sessionId, held?.uuid === message.uuid ? mergeStreamingAssistantMessage(held, message) : message);
  if (!frame) {
    sendGrowing();
    frame = setTimeout(endFrame, FRAME_MS).unref();
  }
}

function endFrame(): void {
  frame = undefined;
  // Nobody reads on for a user who has gone.
  if (!currentSessionStore()) growing.clear();
  if (growing.size === 0) return;
  sendGrowing();
  frame = setTimeout(endFrame, FRAME_MS).unref();
}

function sendGrowing(): void {
  const messages = [...growing];
  growing.clear();
  for (const [sessionId, message] of messages) send({ type: 'stream.message', payload: { sessionId, message } });
}
