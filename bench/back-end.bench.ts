/*
 * Measures the back end as the client drives it: recording events, streaming one long turn,
 * opening a long session and syncing a thousand of them. The tests give compare two functions that
 * return durations, the path under test first and its reference second, and the ratio of the
 * medians must stay within a limit. They share one service and one signed-in client, so what an
 * earlier test has seeded is still there for the later ones.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SessionMessage } from '../desktop/src/shared/types';
import type { LocalService } from '../service';
import { type Client, startSignedIn } from '../test/session-pipeline/client';
import { compare, timed } from './measure';
import { readPlainly } from './plain-reader';

let service: LocalService;
let client: Client;
let userId: string;
let accessToken: string;

beforeAll(async () => {
  ({ service, client, userId, accessToken } = await startSignedIn());
});

afterAll(async () => {
  client.quit();
  await service.close();
});

test('recording a stream event', async () => {
  const COUNT = 5000;
  const message = (id: string): SessionMessage => ({
    type: 'user',
    uuid: id,
    message: {
      id,
      type: 'message',
      role: 'user',
      content: [{ type: 'tool_result', tool_use_id: id, content: 'x'.repeat(400), is_error: false }],
    },
  });
  const store = await client.getSessionStore();
  const bare = new Database(join(mkdtempSync(join(tmpdir(), 'kavu-bench-')), 'bare.db'));
  // The primary key and of_session give each bare insert two indexes to maintain besides the
  // table, so the reference isn't a mere append to a file.
  bare.exec(
    `PRAGMA journal_mode = WAL; CREATE TABLE messages (id TEXT PRIMARY KEY, session_id TEXT, data TEXT, at INTEGER);
     CREATE INDEX of_session ON messages (session_id)`,
  );
  const insert = bare.prepare('INSERT INTO messages VALUES (?, ?, ?, ?)');
  let round = 0;
  await compare(
    'recording a stream event, against the bare insert',
    2,
    9,
    () => {
      // Since compare runs the reference first, the bare side writes ids of rounds 0 to 8 and the
      // store those of rounds 1 to 9. Within each database no id comes twice, which the bare
      // table's primary key would refuse.
      round += 1;
      // Made before the clock starts, so that only the 5,000 recordings count.
      const id = store.createSession({ title: 'Bench', agentSlug: 'main' }).id;
      return timed(() => {
        for (let n = 0; n < COUNT; n += 1) store.recordMessage(id, message(`${round}-${n}`));
      });
    },
    () =>
      timed(() => {
        for (let n = 0; n < COUNT; n += 1) {
          const one = message(`${round}-${n}`);
          insert.run(one.uuid, 's', JSON.stringify(one), Date.now());
        }
      }),
  );
  bare.close();
});

test('a turn of 10,000 pieces through the back end', async () => {
  const plainReader = () => timed(() => readPlainly(service, accessToken, '#stream:10000'));
  const throughBackEnd = () =>
    timed(async () => {
      const id = await client.start('#stream:10000');
      // Idle alone isn't enough: a length of 0 is falsy, so a session without messages isn't taken
      // for a finished turn.
      await client.until(() => client.session(id)?.status === 'idle' && client.session(id)?.messages.length);
    });
  await compare('10,000 streamed pieces, against a plain reader', 2, 3, throughBackEnd, plainReader);
});

test('the first page of a long session', async () => {
  const ROUNDS = 9;
  /** Each round opens a session for the first time; all are there before, so that only the opening counts. */
  const sessionsOf = async (messages: number) => {
    const ids = Array.from({ length: ROUNDS }, () => service.control.seedThread(userId, { messages }));
    for (const id of ids) {
      await client.send({ type: 'session.subscribe-thread', payload: { threadId: id, agentSlug: 'main' } });
      await client.until(() => client.session(id));
    }
    return () =>
      timed(async () => {
        // One id is used up per call. There are ROUNDS ids and compare is given the same ROUNDS,
        // so pop never meets an empty array; more rounds than ids would.
        const id = ids.pop()!;
        await client.open(id);
        await client.until(() => client.session(id)?.hydrated);
      });
  };
  const [long, short] = [await sessionsOf(10_000), await sessionsOf(50)];
  await compare('first page of 10,000 messages, against one of 50', 1.5, ROUNDS, long, short);
});

test('start-up sync of 1,000 sessions', async () => {
  const COUNT = 1000;
  const { performStartupSync } = await import('../desktop/src/main/libs/startup-sync');
  const store = await client.getSessionStore();
  service.control.seedThreads(userId, COUNT, 4);
  const bare = new Database(join(mkdtempSync(join(tmpdir(), 'kavu-bench-')), 'bare.db'));
  bare.exec('PRAGMA journal_mode = WAL; CREATE TABLE kept (id TEXT PRIMARY KEY, data TEXT)');
  const insert = bare.prepare('INSERT OR REPLACE INTO kept VALUES (?, ?)');
  // Keeps the reply as plain text under the id. A conversation's row from keepList is replaced by
  // its page of events, as both use the thread's id.
  const keep = async (id: string, path: string) => {
    const reply = await fetch(service.url + path, { headers: { Authorization: `Bearer ${accessToken}` } });
    const text = await reply.text();
    insert.run(id, text);
    return text;
  };
  const keepList = async () => {
    const { conversations } = JSON.parse(await keep('list', '/api/conversations?limit=1000')) as {
      conversations: { thread_id: string }[];
    };
    for (const one of conversations) insert.run(one.thread_id, JSON.stringify(one));
    return conversations.map(({ thread_id: id }) => id);
  };
  const sync = async () => {
    // A sync that reports errors fails here instead of passing for a quick one.
    expect((await performStartupSync(store)).errors).toEqual([]);
    // At least, because the same user also owns the threads seeded by the test before.
    expect(store.listSessions().length).toBeGreaterThanOrEqual(COUNT);
  };

  await compare(
    'first sync of 1,000 sessions, against bare requests and inserts',
    2,
    3,
    () => {
      // Emptied outside the clock, so that each round is a first sync again.
      store.pruneSessions(store.listSessions().map(({ id }) => id));
      return timed(sync);
    },
    () =>
      timed(async () => {
        for (const id of await keepList()) await keep(id, `/api/conversations/${id}/events_page?limit=50`);
      }),
  );
  // Nothing is pruned here: the store still holds what the last round above has synced, so this
  // comparison has to come second.
  await compare(
    'later sync of 1,000 sessions, against one request and inserts',
    2,
    7,
    () => timed(sync),
    () => timed(keepList),
  );
  bare.close();
});
