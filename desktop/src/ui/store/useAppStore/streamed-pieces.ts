/**
 * The pieces of running turns come by the thousand. They are put into their sessions once a frame, all together, and
 * before anything else that the store does.
 */
import { extractChannelDisplayText } from '../../../shared/format';
import { mergeStreamingAssistantMessage } from '../../../shared/mergeStreamingMessage';
import type { ServerEvent, SessionMessage } from '../../../shared/types';
import { inNextFrame } from '../notify-per-frame';
import { resortAfterInsert, upsertSessionMessage } from './message-order';
import { deriveSessionTitle, withFields } from './session-record';
import { foldMessage, foldProgress, ToolDraft } from './tool-data';
import type { AppState, SessionState } from './types';

export type StreamedPiece = Extract<ServerEvent, { type: 'stream.message' | 'stream.tool_progress' }>;

export const isStreamedPiece = (event: ServerEvent): event is StreamedPiece =>
  event.type === 'stream.message' || event.type === 'stream.tool_progress';

export interface StreamedPieces {
  /**
   * A piece only waits here. The store changes when `apply` runs, in the next frame or sooner if a
   * caller runs it first.
   */
  add: (piece: StreamedPiece) => void;
  apply: () => void;
}

export function streamedPieces(
  get: () => AppState,
  set: (fields: Pick<AppState, 'sessions'>) => void,
  onMessage: (sessionId: string, message: SessionMessage, messages: SessionMessage[]) => void,
): StreamedPieces {
  let waiting: StreamedPiece[] = [];

  const apply = () => {
    if (waiting.length === 0) return;
    const pieces = waiting;
    // Emptied before anything is set: a piece added while subscribers or `onMessage` run goes into
    // a new list, so it is neither lost nor folded twice.
    waiting = [];
    const { sessions } = get();
    const changed: AppState['sessions'] = {};
    // Each session is folded once over its own pieces, in the order they came, and one `set` then
    // covers all the sessions.
    for (const sessionId of new Set(pieces.map(({ payload }) => payload.sessionId))) {
      const record = sessions[sessionId];
      const own = pieces.filter(({ payload }) => payload.sessionId === sessionId);
      // Pieces of a session that the store doesn't hold end here: they change nothing, and
      // `onMessage` doesn't hear of them.
      const next = record && foldPieces(record, own);
      if (next && next !== record) changed[sessionId] = next;
    }
    if (Object.keys(changed).length) set({ sessions: { ...sessions, ...changed } });
    // Comes after `set`, so the store already holds the batch. Each message is told together with
    // the list as it stands after the whole batch, not as it was right after that message.
    for (const { type, payload } of pieces) {
      const { messages } = changed[payload.sessionId] ?? {};
      if (type === 'stream.message' && messages) onMessage(payload.sessionId, payload.message, messages);
    }
  };

  return {
    add: (piece) => {
      waiting.push(piece);
      inNextFrame(apply);
    },
    apply,
  };
}

/**
 * Works on local copies of the fields and gives back the very same record when none of them
 * changed, which is what `apply` compares. `next` holds one message back until a different one
 * follows.
 */
function foldPieces(record: SessionState, pieces: StreamedPiece[]): SessionState {
  const tools = new ToolDraft(record);
  let { messages, title, lastPrompt, executionPhase } = record;
  let next: SessionMessage | undefined;
  const put = () => {
    if (!next) return;
    const upsert = upsertSessionMessage(messages, next);
    messages = resortAfterInsert(upsert.messages, next, upsert.replaced);
    next = undefined;
  };

  for (const { type, payload } of pieces) {
    if (type === 'stream.tool_progress') {
      foldProgress(tools, payload.toolCallId, payload.content, payload.eventId);
      // Progress lives in the tool data alone, so it neither puts the held message into the list
      // nor ends the execution phase.
      continue;
    }
    const { message } = payload;
    foldMessage(tools, message);
    if (message.type === 'user_prompt') {
      // The back end words it otherwise, and its title has come already or comes in a moment.
      title ||= deriveSessionTitle(message.prompt) ?? title;
      // Follows each prompt, whereas the title is only filled in while it is empty. A prompt
      // without display text leaves the former one.
      lastPrompt = extractChannelDisplayText(message.prompt) || lastPrompt;
    } else executionPhase = undefined;
    // Versions of one answer that follow each other need only one place in the list.
    const isNextVersion =
      next?.type === 'assistant' && message.type === 'assistant' && next.message.id === message.message.id;
    // Three versions of one answer followed by a tool result are merged in `next` and cost a
    // single search of the list, made when the tool result arrives.
    if (isNextVersion) next = mergeStreamingAssistantMessage(next as typeof message, message);
    else {
      put();
      next = message;
    }
  }
  // The last message is still held back at this point; without this it would never reach the list.
  put();
  const { toolData, toolEventIds } = tools.end();
  return withFields(record, { messages, toolData, toolEventIds, title, lastPrompt, executionPhase });
}
