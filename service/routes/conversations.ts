/*
 * Lists a user's conversations, reads their event logs in several forms, clears and deletes them,
 * and streams their events. The log of a thread is the common source: clients fetch it whole,
 * after a marker, by page, or as a stream that first replays what was missed. Routes that name a
 * conversation get it through ownThread first. Clearing and deleting abandon the running turn
 * before they touch the stored thread.
 */
import { wholeNumber } from '../answers';
import { eventFrame } from '../event-streams';
import type { App, Service } from '../service';
import { agentsOf } from '../state/agents';
import { threadsOf } from '../state/threads';
import { ownThread } from '../thread-access';
import { turnsOf } from '../turns';

/**
 * The most that one page may hold; a larger limit is cut down to this without an error.
 */
const LARGEST_PAGE = 500;

export function register(app: App, service: Service): void {
  const threads = threadsOf(service);
  const turns = turnsOf(service);

  app.get('/api/conversations', (c) => {
    // The times are compared as text, which gives the right order only while they share a format
    // in which text order is time order.
    const newest = threads.of(c.var.userId).sort((a, b) => b.updatedAt.localeCompare(a.updatedAt));
    // Cut after sorting, so a limit drops the oldest conversations. Without one, the newest 100
    // are sent.
    const limit = wholeNumber(c.req.query('limit'), 'limit') ?? 100;
    return c.json({ conversations: newest.slice(0, limit).map((thread) => threads.summary(thread)) });
  });

  app.get('/api/conversations/:id', (c) => {
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    return c.json({ ...threads.summary(thread), events: threads.log(thread).since(undefined) });
  });

  app.get('/api/conversations/:id/summary', (c) =>
    c.json(threads.summary(ownThread(service, c.var.userId, c.req.param('id')))),
  );

  app.get('/api/conversations/:id/events_since', (c) => {
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    const log = threads.log(thread);
    const events = log.since(c.req.query('last_event_id'));
    // A marker that the log does not know yields null, which goes out as an empty list with
    // marker_found false. An empty list with marker_found true means that nothing new has
    // happened, so a client must look at both.
    return c.json({
      events: events ?? [],
      last_event_id: log.lastEventId,
      is_executing: threads.summary(thread).is_executing,
      marker_found: events !== null,
    });
  });

  app.get('/api/conversations/:id/events_page', (c) => {
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    const limit = wholeNumber(c.req.query('limit'), 'limit') ?? 50;
    const before = wholeNumber(c.req.query('before_seq'), 'before_seq');
    // No limit gives 50 events, 200 gives 200, and 2000 gives 500. Without before_seq no upper
    // bound is passed on.
    return c.json(threads.log(thread).page(Math.min(limit, LARGEST_PAGE), before));
  });

  app.post('/api/conversations/:id/clear', async (c) => {
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    // Awaited before the log is cleared, since a turn that still ran could write into the fresh
    // conversation.
    await turns.abandon(thread);
    // The title goes back to the agent's name, or to its slug where the agent has no name or is
    // gone.
    thread.title = agentsOf(service).find(thread.userId, thread.agentSlug)?.name || thread.agentSlug;
    threads.clear(thread);
    return c.json({ cleared: true });
  });

  app.delete('/api/conversations/:id', async (c) => {
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    // The turn has to end while its thread still exists, and the streams are ended last, once
    // there is nothing left to follow.
    await turns.abandon(thread);
    threads.delete(thread.id);
    for (const stream of service.streams.to('thread', thread.id)) stream.end();
    return c.json({ deleted: true });
  });

  app.get('/api/chat/events/:id', (c) => {
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    const log = threads.log(thread);
    // A reader that reconnects names the last event it got in this header. An empty header counts
    // as none.
    const missed = log.after(c.req.header('last-event-id') || undefined);
    const persistent = c.req.query('persistent') === '1';
    return service.streams.answer(c, { kind: 'thread', id: thread.id, userId: thread.userId, persistent }, (stream) => {
      // The log cannot continue from the reader's marker. Replaying from elsewhere would leave a
      // gap or repeat events, so the reader is told to load the conversation anew and the stream
      // ends.
      if (!missed) {
        stream.send(eventFrame('sync_required', { thread_id: thread.id, current_last_id: log.lastEventId ?? '' }));
        stream.end();
        return;
      }
      // Replayed events carry their stream id, so a reader that drops out midway can go on from
      // the last one it received.
      for (const entry of missed) stream.send(eventFrame(entry.type, entry.data, log.streamId(entry)));
      // The plain form follows a running execution; where none runs, the reader has all there is.
      if (!persistent && thread.state !== 'running') stream.end();
    });
  });
}
