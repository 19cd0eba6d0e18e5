/*
 * Serves the actions on local agent sessions, with one POST route for each entry of a table. A
 * request's body names a thread and a session; the session is looked up within a thread that
 * ownThread grants the user, and then the action gets both session and body. Session objects are
 * shared with the store, so a change made to one here is seen by later requests.
 */
import { type Body, readBody, refuse, required } from '../answers';
import type { App, Service } from '../service';
import { localAgentsOf } from '../state/local-agents';
import { ownThread } from '../thread-access';

export function register(app: App, service: Service): void {
  const sessions = localAgentsOf(service);
  type Session = ReturnType<typeof sessions.start>;

  function find(userId: string, body: Body): Session {
    const thread = ownThread(service, userId, required(body, 'thread_id'));
    const id = required(body, 'session_id');
    return sessions.find(thread.id, id) ?? refuse(404, `Unknown local agent session: ${id}`);
  }

  /** What an action returns joins its answer. */
  const actions: Record<string, (session: Session, body: Body) => unknown> = {
    // Without a usable tail the last 50 events are sent; a tail of 20 sends the last 20, still in
    // their order.
    events: (session, body) => ({
      session_id: session.id,
      workspace: session.workspace,
      agent: session.agent,
      cwd: session.cwd,
      status: session.status,
      muted: session.muted,
      modes: sessions.modes(session),
      events: session.events.slice(-(Number(body.tail) || 50)),
    }),
    send: (session, body) => sessions.send(session, { message: required(body, 'message'), source: 'user' }),
    'set-mode': (session, body) => sessions.setMode(session, required(body, 'mode_id')),
    mute: (session, body) => {
      // Only a literal true mutes; a missing or different value unmutes.
      session.muted = body.muted === true;
      return { muted: session.muted };
    },
    cancel: (session) => sessions.cancel(session),
    stop: (session) => sessions.stop(session),
    'permission-response': (session, body) => {
      sessions.resolvePermission(session, required(body, 'permission_id'), required(body, 'option_id'));
      return { reloaded: false };
    },
  };

  for (const [name, act] of Object.entries(actions)) {
    app.post(`/api/local-agent/${name}`, async (c) => {
      const body = await readBody(c);
      // The result is copied in without being awaited, so an action has to return its fields
      // directly; one that returns undefined adds nothing.
      return c.json(Object.assign({ success: true }, act(find(c.var.userId, body), body)));
    });
  }
}
