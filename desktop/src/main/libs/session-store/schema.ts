/*
 * Brings the tables of a session database up to date and leaves existing rows in place. Missing
 * tables are created first, then `sessions` is compared with the list of added columns, so a
 * second run finds nothing left to do.
 */
import type { UserDatabase } from '../user-database';

/** Columns that joined the table after its first form; files of every age get what they lack, in this order. */
const addedColumns = {
  last_event_id: 'TEXT',
  last_sse_event_id: 'TEXT',
  panel_tabs: 'TEXT',
  workspace_id: 'TEXT',
  agent_slug: 'TEXT',
  a2a_count: 'INTEGER DEFAULT 0',
  // Reserved.
  dm_username: 'TEXT',
  dm_target_agent: 'TEXT',
  permission_mode: 'TEXT',
};

export function createSchema(database: UserDatabase): void {
  database.exec(`
    CREATE TABLE IF NOT EXISTS sessions (
      id TEXT PRIMARY KEY,
      title TEXT,
      claude_session_id TEXT,
      status TEXT NOT NULL,
      cwd TEXT,
      workspace_id TEXT,
      allowed_tools TEXT,
      last_prompt TEXT,
      permission_mode TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE TABLE IF NOT EXISTS messages (
      id TEXT PRIMARY KEY,
      session_id TEXT NOT NULL,
      data TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      FOREIGN KEY (session_id) REFERENCES sessions(id)
    );
    CREATE INDEX IF NOT EXISTS messages_session_id ON messages(session_id);
  `);
  // Read after the CREATE: a new file has `workspace_id` and `permission_mode` by now and gets the
  // other seven from the loop, while an older table was left as it was.
  const present = new Set((database.pragma('table_info(sessions)') as { name: string }[]).map((column) => column.name));
  for (const [name, definition] of Object.entries(addedColumns)) {
    // SQLite refuses to add a column that the table already has, hence the check.
    if (!present.has(name)) database.exec(`ALTER TABLE sessions ADD COLUMN ${name} ${definition}`);
  }
}
