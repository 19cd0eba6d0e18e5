/**
 * The latest transcript entries of each session.
 *
 * A streamed assistant message arrives as thousands of versions, each with all the text so far. Only its first
 * and its final version are written as they come; the newest of those between is held in memory until anything
 * else is written or read for its session. So the file is never behind the session's event marker, and what a
 * crash can lose is sent again.
 */
import { randomUUID } from 'node:crypto';
import { mergeStreamingAssistantMessage } from '../../../shared/mergeStreamingMessage';
import type { AssistantMessage, SessionMessage } from '../../../shared/types';
import type { UserDatabase } from '../user-database';

export const MAX_CACHED_MESSAGES_PER_SESSION = 2000;
/** Finding the oldest entries sorts the whole session, so they leave in batches. Reading never shows the surplus. */
const TRIM_BATCH = 200;

interface StreamedMessage {
  id: string;
  message: AssistantMessage;
  written: boolean;
}

export class MessageTable {
  readonly #database: UserDatabase;
  readonly #streamed = new Map<string, StreamedMessage>();
  readonly #counts = new Map<string, number>();
  readonly #select;
  readonly #insert;
  readonly #update;
  readonly #count;
  readonly #trim;
  readonly #all;
  readonly #clear;
  readonly #delete;

  constructor(database: UserDatabase) {
    this.#database = database;
    this.#select = database
      .prepare<[string, string]>('SELECT data FROM messages WHERE id = ? AND session_id = ?')
      .pluck();
    this.#insert = database.prepare<[string, string, string, number]>(
      'INSERT OR IGNORE INTO messages (id, session_id, data, created_at) VALUES (?, ?, ?, ?)',
    );
    this.#update = database.prepare<[string, string, string]>(
      'UPDATE messages SET data = ? WHERE id = ? AND session_id = ?',
    );
    this.#count = database.prepare<[string]>('SELECT count(*) FROM messages WHERE session_id = ?').pluck();
    this.#trim = database.prepare<[string, number]>(
      `DELETE FROM messages WHERE rowid IN
         (SELECT rowid FROM messages WHERE session_id = ? ORDER BY created_at, rowid LIMIT ?)`,
    );
    this.#all = database
      .prepare<[string]>('SELECT data FROM messages WHERE session_id = ? ORDER BY created_at, rowid')
      .pluck();
    this.#clear = database.prepare<[string]>('DELETE FROM messages WHERE session_id = ?');
    this.#delete = database.prepare<[string, string]>('DELETE FROM messages WHERE id = ? AND session_id = ?');
  }

  /** Stores an entry, or folds a further version of a streamed message into the stored one. */
  record(sessionId: string, id: string, message: SessionMessage): void {
    if (message.type !== 'assistant' || !message.message) {
      this.flush(sessionId);
      this.#add(sessionId, id, message, Date.now());
      this.trim(sessionId, TRIM_BATCH);
      return;
    }
    const isFinal = 'stop_reason' in message.message;
    const existing = this.#existing(sessionId, id);
    if (existing) {
      const merged = mergeStreamingAssistantMessage(existing, message);
      this.#streamed.set(sessionId, { id, message: merged, written: false });
    } else if (this.#add(sessionId, id, message, Date.now())) {
      this.#streamed.set(sessionId, { id, message, written: true });
      this.trim(sessionId, TRIM_BATCH);
    }
    if (isFinal) this.flush(sessionId);
  }

  /** Stores entries as they are; one whose id is there already is left out. */
  recordAll(sessionId: string, messages: { id: string; message: SessionMessage }[]): void {
    this.flush(sessionId);
    const now = Date.now();
    this.#database.transaction(() => {
      for (const { id, message } of messages) this.#add(sessionId, id, message, now);
      this.trim(sessionId);
    })();
  }

  all(sessionId: string): SessionMessage[] {
    this.flush(sessionId);
    this.trim(sessionId);
    return (this.#all.all(sessionId) as string[]).map((data) => JSON.parse(data) as SessionMessage);
  }

  clear(sessionId: string): void {
    this.#streamed.delete(sessionId);
    this.#clear.run(sessionId);
    this.#counts.delete(sessionId);
  }

  delete(sessionId: string, id: string): void {
    if (this.#streamed.get(sessionId)?.id === id) this.#streamed.delete(sessionId);
    this.#delete.run(id, sessionId);
    this.#counts.delete(sessionId);
  }

  /** Writes the version of a streamed message that is only in memory. */
  flush(sessionId: string): void {
    const streamed = this.#streamed.get(sessionId);
    if (!streamed) return;
    this.#streamed.delete(sessionId);
    if (!streamed.written) this.#update.run(JSON.stringify(streamed.message), streamed.id, sessionId);
  }

  flushAll(): void {
    for (const sessionId of [...this.#streamed.keys()]) this.flush(sessionId);
  }

  /** Removes the oldest entries above the bound once there are more than `surplus` of them. */
  trim(sessionId: string, surplus = 0): void {
    const tooMany = MAX_CACHED_MESSAGES_PER_SESSION + surplus;
    if ((this.#counts.get(sessionId) ?? tooMany + 1) <= tooMany) return;
    // The running count only tells when to look: it does not know of changes that were rolled back.
    const count = this.#count.get(sessionId) as number;
    if (count > tooMany) this.#trim.run(sessionId, count - MAX_CACHED_MESSAGES_PER_SESSION);
    this.#counts.set(sessionId, count > tooMany ? MAX_CACHED_MESSAGES_PER_SESSION : count);
  }

  #existing(sessionId: string, id: string): AssistantMessage | null {
    const streamed = this.#streamed.get(sessionId);
    if (streamed?.id === id) return streamed.message;
    this.flush(sessionId);
    const data = this.#select.get(id, sessionId) as string | undefined;
    return data === undefined ? null : (JSON.parse(data) as AssistantMessage);
  }

  #add(sessionId: string, id: string, message: SessionMessage, createdAt: number): boolean {
    const added = this.#insert.run(id, sessionId, JSON.stringify(message), createdAt).changes === 1;
    const count = this.#counts.get(sessionId);
    if (added && count !== undefined) this.#counts.set(sessionId, count + 1);
    return added;
  }
}

/** Versions of one assistant message share its id; a message without any id is never met again. */
export function getMessageId(message: SessionMessage): string {
  if (message.type === 'assistant' && message.message?.id) return String(message.message.id);
  return message.uuid || randomUUID();
}
