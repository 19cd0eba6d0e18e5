/*
 * Lists a user's approval requests and settles one through a page. Launching looks the request up
 * for the signed-in user and answers with an address on the service's own origin; opening that
 * address finds the request by its id and marks it completed, so a mere GET changes state.
 */
import { refuse } from '../answers';
import type { App, Service } from '../service';
import { approvalsOf } from '../state/approvals';

const CLOSED = 'This request is no longer open.';

export function register(app: App, service: Service): void {
  const approvals = approvalsOf(service);

  app.get('/api/permissions', (c) => c.json({ permissions: approvals.of(c.var.userId) }));

  app.post('/api/billing/user-actions/:id/launch', (c) => {
    const request = approvals.find(c.var.userId, c.req.param('id')) ?? refuse(404, CLOSED);
    return c.json({ url: `${new URL(c.req.url).origin}/billing/action/${encodeURIComponent(request.id)}` });
  });

  /** Stands for the page on which the user would pay. Opening it settles the request. */
  app.get('/billing/action/:id', (c) => {
    const request = approvals.byId(c.req.param('id')) ?? refuse(404, CLOSED);
    approvals.resolve(request, 'completed');
    return c.html('<!doctype html><title>Done</title><p>That is settled. You can return to Kavu.</p>');
  });
}
