/** The signed-in user's sessions: one SQLite row each, and beside it the live object with its runtime state. */
import { randomUUID } from 'node:crypto';
import type { Statement } from 'better-sqlite3';
import { extractChannelDisplayText } from '../../../shared/format';
import { reportHandled } from '../../../shared/report-handled';
import type { PanelTab, PanelTabsByClient, SessionMessage, SessionStatus, StoredSession } from '../../../shared/types';
import { openDatabase, type UserDatabase } from '../user-database';
import { normalizePermissionMode } from '../valid-permission-mode';
import type { LiveSession, NewSessionOptions, ServerSession, SessionUpdates } from './live-session';
import { getMessageId, MessageTable } from './message-table';
import { ANY_CLIENT, parsePanelTabs } from './panel-tabs';
import { createSchema } from './schema';
import { statusOf, storedWork, type Work } from './work';

const columns = {
  title: 'title',
  claudeSessionId: 'claude_session_id',
  status: 'status',
  cwd: 'cwd',
  workspaceId: 'workspace_id',
  allowedTools: 'allowed_tools',
  lastPrompt: 'last_prompt',
  lastEventId: 'last_event_id',
  lastSseEventId: 'last_sse_event_id',
  agentSlug: 'agent_slug',
  a2aCount: 'a2a_count',
  permissionMode: 'permission_mode',
  createdAt: 'created_at',
  updatedAt: 'updated_at',
} as const;

type RowUpdates = SessionUpdates & { status?: SessionStatus };
type UpdateOptions = { touchUpdatedAt?: boolean; mustBeKept?: boolean };
type Field = keyof typeof columns;
const fieldNames = Object.keys(columns) as Field[];
type Row = { id: string } & Record<(typeof columns)[Field], string | number | null>;

/** Panel tabs can be large and are read on their own. */
const ROW = `SELECT id, ${Object.values(columns).join(', ')} FROM sessions`;

export const normalizeAgentSlug = (value: unknown): string | undefined =>
  (typeof value === 'string' && value.trim()) || undefined;

const text = (value: unknown): string | undefined => (value ? String(value) : undefined);

export class SessionStore {
  readonly #database: UserDatabase;
  readonly #messages: MessageTable;
  readonly #live = new Map<string, LiveSession>();
  /** In memory only: the service tells it anew after each start. */
  readonly #defaultThreads = new Set<string>();
  /** What a full disk has kept out of the rows. */
  readonly #owed = new Map<string, RowUpdates>();
  #moment = 0;
  readonly #statements = new Map<string, Statement<unknown[]>>();

  constructor(path: string) {
    this.#database = openDatabase(path);
    createSchema(this.#database);
    this.#messages = new MessageTable(this.#database);
    this.#loadSessions();
  }

  /** Runs changes that belong together: all of them are stored, or none. */
  transaction<Result>(change: () => Result): Result {
    return this.#database.transaction(change)();
  }

  close(): void {
    this.#messages.flushAll();
    this.#database.close();
  }

  /** The time in milliseconds, never the same twice: taken before a question, it tells what has changed since. */
  nextMoment(): number {
    this.#moment = Math.max(performance.now(), this.#moment + 0.001);
    return this.#moment;
  }

  // Sessions

  /** A session that begins here. The service makes its thread under the same id with the first turn. */
  createSession(options: NewSessionOptions): LiveSession {
    const agentSlug = normalizeAgentSlug(options.agentSlug);
    if (!agentSlug) throw new Error('agentSlug is required to create a session');
    const session: LiveSession = {
      ...runtimeState(randomUUID()),
      title: options.title,
      cwd: options.cwd,
      workspaceId: options.workspaceId,
      allowedTools: options.allowedTools,
      lastPrompt: options.prompt,
      agentSlug,
      permissionMode: options.permissionMode ?? 'autoReview',
    };
    const now = Date.now();
    this.#writeRow(session.id, { ...session, createdAt: now, updatedAt: now });
    this.#live.set(session.id, session);
    return session;
  }

  /** Takes in a session that the service knows. One that is here already keeps its object and what only we know of it. */
  createSessionFromServer(data: ServerSession): LiveSession {
    const createdAt = data.createdAt ?? Date.now();
    const known = {
      title: data.title || 'Synced Session',
      claudeSessionId: data.id,
      cwd: data.cwd,
      workspaceId: data.workspaceId,
      lastEventId: data.lastEventId,
      lastSseEventId: data.lastSseEventId,
      agentSlug: normalizeAgentSlug(data.agentSlug),
      permissionMode: data.permissionMode,
    };
    const live = this.#live.get(data.id) ?? runtimeState(data.id);
    this.#writeRow(data.id, {
      ...known,
      status: live.status,
      a2aCount: data.a2aCount ?? 0,
      createdAt,
      updatedAt: data.updatedAt ?? createdAt,
    });
    const session = Object.assign(live, known);
    this.#live.set(data.id, session);
    this.setDefaultThread(data.id, data.isDefaultThread === true);
    this.#messages.trim(data.id);
    return session;
  }

  getSession(id: string): LiveSession | undefined {
    return this.#live.get(id);
  }

  hasSession(id: string): boolean {
    return this.#live.has(id);
  }

  /** Every session, the one updated last first. */
  listSessions(): StoredSession[] {
    return (this.#prepare(`${ROW} ORDER BY updated_at DESC`).all() as Row[]).map((row) => this.#stored(row));
  }

  getStoredSession(id: string): StoredSession | null {
    const row = this.#prepare(`${ROW} WHERE id = ?`).get(id) as Row | undefined;
    return row ? this.#stored(row) : null;
  }

  /** The folders worked in last; those known to be on another computer than the given one are left out. */
  listRecentCwds(limit = 8, machineId = ''): string[] {
    return this.#prepare(
      `SELECT cwd FROM sessions
       WHERE trim(cwd) <> '' AND (:machineId = '' OR instr(ifnull(workspace_id, ''), '/') = 0
         OR instr(workspace_id, '/' || :machineId || '/') > 0)
       GROUP BY cwd ORDER BY max(updated_at) DESC LIMIT :limit`,
    )
      .pluck()
      .all({ limit, machineId }) as string[];
  }

  /**
   * Writes fields to the live session and its row; one given as undefined is cleared. Moves the session to the top
   * of the list unless told otherwise. Gives nothing, and writes nothing, for a session that is not here. Where the disk
   * has no room the live session goes on, and its row follows with the next change; only an update that must be kept
   * fails then.
   */
  updateSession(id: string, updates: SessionUpdates, options: UpdateOptions = {}): LiveSession | undefined {
    return this.#change(id, updates, options);
  }

  /** How a session stands now; the row holds what counts after a start. */
  setWork(id: string, work: Work, options: UpdateOptions = {}): void {
    const session = this.#live.get(id);
    if (!session) return;
    session.work = work;
    const status = statusOf(work);
    if (status !== session.status) this.#change(id, { status }, options);
  }

  #change(id: string, updates: RowUpdates, options: UpdateOptions): LiveSession | undefined {
    const session = this.#live.get(id);
    if (!session) return undefined;
    const changes = { ...updates };
    // The stream's own marker goes before the event's, so one that is older than it would send back what was read.
    if (
      changes.lastEventId !== undefined &&
      !('lastSseEventId' in changes) &&
      changes.lastEventId !== session.lastEventId
    ) {
      changes.lastSseEventId = undefined;
    }
    Object.assign(session, changes);
    if ('isDefaultThread' in changes) this.setDefaultThread(id, changes.isDefaultThread === true);
    if (!fieldNames.some((field) => field in changes)) return session;
    if (options.touchUpdatedAt !== false) changes.updatedAt ??= Date.now();
    const owed = { ...this.#owed.get(id), ...changes };
    try {
      this.#updateRow(id, owed);
      this.#owed.delete(id);
    } catch (error) {
      if (options.mustBeKept || (error as { code?: string }).code !== 'SQLITE_FULL') throw error;
      reportHandled(error);
      this.#owed.set(id, owed);
    }
    return session;
  }

  #updateRow(id: string, changes: RowUpdates): void {
    const fields = fieldNames.filter((field) => field in changes);
    this.#messages.flush(id);
    this.#prepare(`UPDATE sessions SET ${fields.map((field) => `${columns[field]} = ?`).join(', ')} WHERE id = ?`).run(
      ...fields.map((field) => changes[field] ?? null),
      id,
    );
  }

  setDefaultThread(id: string, isDefault: boolean): void {
    const session = this.#live.get(id);
    if (session) session.isDefaultThread = isDefault;
    if (isDefault) this.#defaultThreads.add(id);
    else this.#defaultThreads.delete(id);
  }

  setAbortController(id: string, abortController?: AbortController): void {
    const session = this.#live.get(id);
    if (session) session.abortController = abortController;
  }

  /** Removes a session with its messages; false when there was none. */
  deleteSession(id: string): boolean {
    const removed = this.transaction(() => {
      this.#messages.clear(id);
      return this.#prepare('DELETE FROM sessions WHERE id = ?').run(id).changes > 0;
    });
    this.#defaultThreads.delete(id);
    this.#owed.delete(id);
    return this.#live.delete(id) || removed;
  }

  /** Removes sessions and gives the ids of those that were there. */
  pruneSessions(ids: string[]): string[] {
    return this.transaction(() => ids.filter((id) => this.deleteSession(id)));
  }

  // Messages

  getMessageId(message: SessionMessage): string {
    return getMessageId(message);
  }

  /** Stores one entry as it comes from a stream: versions of one assistant message become one entry. */
  recordMessage(sessionId: string, message: SessionMessage): void {
    this.#messages.record(sessionId, getMessageId(message), message);
    if (message.type === 'user_prompt') this.notePrompt(sessionId, message.prompt);
  }

  /** Stores a batch; an entry that is here already stays as it is. */
  recordMessages(sessionId: string, messages: SessionMessage[]): void {
    this.#messages.recordAll(
      sessionId,
      messages.map((message) => ({ id: getMessageId(message), message })),
    );
    const latest = messages.findLast((message) => message.type === 'user_prompt');
    if (latest) this.notePrompt(sessionId, latest.prompt);
  }

  /** What was asked last tells sessions apart, also where it was written on another device. */
  notePrompt(sessionId: string, prompt: string): void {
    const lastPrompt = extractChannelDisplayText(prompt);
    if (!lastPrompt || this.#live.get(sessionId)?.lastPrompt === lastPrompt) return;
    this.updateSession(sessionId, { lastPrompt }, { touchUpdatedAt: false });
  }

  /** Puts these entries in place of all that were there. */
  replaceMessages(sessionId: string, messages: SessionMessage[]): void {
    this.transaction(() => {
      this.clearMessages(sessionId);
      this.recordMessages(sessionId, messages);
    });
  }

  clearMessages(id: string): void {
    this.#messages.clear(id);
  }

  deleteMessage(sessionId: string, messageId: string): void {
    if (sessionId && messageId) this.#messages.delete(sessionId, messageId);
  }

  /** The session with what is cached of its transcript, oldest first. */
  getSessionHistory(
    id: string,
  ): { session: StoredSession; messages: SessionMessage[]; panelTabs?: PanelTabsByClient } | null {
    const session = this.getStoredSession(id);
    return session && { session, messages: this.#messages.all(id), panelTabs: this.getPanelTabs(id) };
  }

  /** Forgets what was said and shown in a session that goes on. */
  clearConversationState(id: string): void {
    this.transaction(() => {
      this.#messages.clear(id);
      this.#prepare('UPDATE sessions SET panel_tabs = NULL, updated_at = ? WHERE id = ?').run(Date.now(), id);
    });
  }

  // Panel tabs

  getPanelTabs(id: string): PanelTabsByClient | undefined {
    return parsePanelTabs(
      this.#prepare('SELECT panel_tabs FROM sessions WHERE id = ?').pluck().get(id) as string | null | undefined,
    );
  }

  /** Replaces the tabs that are meant for one client, or for any. */
  savePanelTabs(sessionId: string, tabs: PanelTab[], clientId?: string): void {
    const all = { ...this.getPanelTabs(sessionId), [clientId || ANY_CLIENT]: tabs };
    this.#prepare('UPDATE sessions SET panel_tabs = ?, updated_at = ? WHERE id = ?').run(
      JSON.stringify(all),
      Date.now(),
      sessionId,
    );
  }

  #loadSessions(): void {
    const rewriteMode = this.#prepare('UPDATE sessions SET permission_mode = ?, updated_at = ? WHERE id = ?');
    this.transaction(() => {
      for (const row of this.#prepare(ROW).all() as Row[]) {
        const permissionMode = normalizePermissionMode(row.permission_mode);
        if (row.permission_mode !== null && row.permission_mode !== permissionMode) {
          rewriteMode.run(permissionMode ?? null, Date.now(), row.id);
        }
        const work = storedWork(row.status as SessionStatus);
        this.#live.set(row.id, { ...runtimeState(row.id), ...fieldsOf(row), work, status: statusOf(work) });
      }
    });
  }

  #stored(row: Row): StoredSession {
    return {
      ...fieldsOf(row),
      a2aCount: Number(row.a2a_count ?? 0),
      createdAt: Number(row.created_at),
      updatedAt: Number(row.updated_at),
      ...this.#owed.get(row.id),
      id: row.id,
      isDefaultThread: this.#defaultThreads.has(row.id),
    };
  }

  /** Inserts a row, or sets the given fields of the one that is there. */
  #writeRow(id: string, values: RowUpdates): void {
    const fields = fieldNames.filter((field) => field in values);
    const names = fields.map((field) => columns[field]);
    this.#prepare(
      `INSERT INTO sessions (id, ${names.join(', ')}) VALUES (?${', ?'.repeat(names.length)})
       ON CONFLICT(id) DO UPDATE SET ${names.map((name) => `${name} = excluded.${name}`).join(', ')}`,
    ).run(id, ...fields.map((field) => values[field] ?? null));
  }

  #prepare(sql: string): Statement<unknown[]> {
    let statement = this.#statements.get(sql);
    if (!statement) {
      statement = this.#database.prepare(sql);
      this.#statements.set(sql, statement);
    }
    return statement;
  }
}

type RuntimeState = Pick<LiveSession, 'id' | 'status' | 'work' | 'pendingPermissions' | 'resolvedPermissionIds'>;

const runtimeState = (id: string): RuntimeState => ({
  id,
  status: 'idle',
  work: storedWork('idle'),
  pendingPermissions: new Map(),
  resolvedPermissionIds: new Set(),
});

/** The fields that live and stored sessions share. An empty text counts as none. */
const fieldsOf = (row: Row) => ({
  title: String(row.title ?? ''),
  status: row.status as SessionStatus,
  cwd: text(row.cwd),
  workspaceId: text(row.workspace_id),
  allowedTools: text(row.allowed_tools),
  lastPrompt: text(row.last_prompt),
  claudeSessionId: text(row.claude_session_id),
  lastEventId: text(row.last_event_id),
  lastSseEventId: text(row.last_sse_event_id),
  agentSlug: normalizeAgentSlug(row.agent_slug),
  permissionMode: normalizePermissionMode(row.permission_mode),
});
