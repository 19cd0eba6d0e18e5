import { extractChannelDisplayText } from '../../../shared/format';
import type { StoredSession } from '../../../shared/types';
import type { SessionState } from './types';
import { applySessionPatch } from './waiting-events';

export const emptyTranscript = {
  messages: [],
  permissionRequests: [],
  toolData: {},
  toolEventIds: {},
  hydrated: false,
  historyLoading: false,
  hasMoreHistory: false,
  nextBeforeSeq: null,
};

export const createSessionRecord = (id: string): SessionState => ({
  id,
  title: '',
  status: 'idle',
  unavailable: false,
  ...emptyTranscript,
  queuedPrompts: [],
});

/** The record with new fields; the very same one when they say nothing new. */
export function withFields(record: SessionState, fields: Partial<SessionState>): SessionState {
  const names = Object.keys(fields) as (keyof SessionState)[];
  return names.every((name) => record[name] === fields[name]) ? record : { ...record, ...fields };
}

/** Brings a record up to what the back end has stored; its transcript is its own. */
export function refreshFromStored(held: SessionState | undefined, stored: StoredSession): SessionState {
  const record = held ?? createSessionRecord(stored.id);
  const { status, title, cwd, workspaceId, agentSlug, a2aCount, lastPrompt, createdAt, updatedAt } = stored;
  return applySessionPatch(
    withFields(record, {
      status,
      title,
      cwd,
      workspaceId,
      agentSlug,
      a2aCount,
      lastPrompt: lastPrompt ?? record.lastPrompt,
      createdAt,
      updatedAt,
      isDefaultThread: stored.isDefaultThread ?? record.isDefaultThread,
      permissionMode: stored.permissionMode ?? record.permissionMode,
    }),
  );
}

const TITLE_LENGTH = 100;

/** A session is named after its latest prompt: the first line that says something. */
export function deriveSessionTitle(prompt: string): string | undefined {
  const text = prompt && extractChannelDisplayText(prompt);
  if (!text) return undefined;
  const line = text.split('\n').find((candidate) => candidate.trim()) ?? text;
  return line.length > TITLE_LENGTH ? `${line.slice(0, TITLE_LENGTH).trim()}...` : line;
}
