/** Terminals that only repeat what is typed. */
import { randomUUID } from 'node:crypto';
import { readBody, refuse, required } from '../answers';
import type { App, Service } from '../service';
import { ownThread } from '../thread-access';
import { turnsOf } from '../turns';

export function register(app: App, service: Service): void {
  // Leads from the id of an open terminal to its thread. It lives in memory only, so after a
  // restart earlier ids are unknown.
  const open = new Map<string, string>();

  app.post('/api/terminal/create', async (c) => {
    const thread = ownThread(service, c.var.userId, required(await readBody(c), 'thread_id'));
    const id = randomUUID();
    open.set(id, thread.id);
    return c.json({ pty_id: id });
  });

  for (const action of ['write', 'resize', 'destroy']) {
    app.post(`/api/terminal/${action}`, async (c) => {
      const body = await readBody(c);
      const thread = ownThread(service, c.var.userId, required(body, 'thread_id'));
      const id = required(body, 'pty_id');
      // Covers an unknown id, a destroyed terminal and one that belongs to a different thread. A
      // resize does nothing beyond this check.
      if (open.get(id) !== thread.id) refuse(404, 'Terminal not found');
      // What was typed goes straight back to the thread as output.
      if (action === 'write') turnsOf(service).live(thread, 'pty_data', { pty_id: id, data: body.data });
      if (action === 'destroy') {
        // The id is removed first, so a second destroy gets a 404 and no second exit is reported.
        open.delete(id);
        turnsOf(service).live(thread, 'pty_exit', { pty_id: id, exit_code: 0, signal: null });
      }
      return c.json({ done: true });
    });
  }
}
