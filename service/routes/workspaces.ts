import { bearerToken, readBody, refuse, required, textOf } from '../answers';
import type { App, Service } from '../service';
import { workspacesOf } from '../state/workspaces';

const LONGEST_WAIT_SECONDS = 60;

export function register(app: App, service: Service): void {
  const workspaces = workspacesOf(service);

  const own = (userId: string, workspaceId: string): string =>
    workspaces.belongs(userId, workspaceId) ? workspaceId : refuse(404, 'Workspace not found');

  app.get('/api/workspaces', (c) =>
    c.json({
      workspaces: workspaces.of(c.var.userId).map(({ userId, ...workspace }) => ({
        ...workspace,
        online: workspaces.isOnline(workspace.workspaceId),
      })),
    }),
  );

  app.get('/api/workspace/:id/status', (c) =>
    c.json({ online: workspaces.isOnline(own(c.var.userId, c.req.param('id'))) }),
  );

  app.get('/api/workspace/:id/wait', async (c) => {
    const seconds = Number(c.req.query('timeout') ?? 10);
    if (!(seconds >= 0)) refuse(422, 'timeout must be a number of seconds.');
    const limit = Math.min(seconds, LONGEST_WAIT_SECONDS) * 1000;
    const online = await workspaces.waitFor(own(c.var.userId, c.req.param('id')), limit);
    return c.json(online ? { online } : { online, error: 'The workspace did not come online in time.' });
  });

  app.post('/api/workspace/spawn-token', async (c) => {
    const workspaceId = own(c.var.userId, required(await readBody(c), 'workspace_id'));
    return c.json({ token: workspaces.spawnToken(c.var.userId, workspaceId) });
  });

  for (const outcome of ['started', 'failed']) {
    app.post(`/api/workspace/spawn-${outcome}`, async (c) => {
      own(c.var.userId, required(await readBody(c), 'workspace_id'));
      return c.json({ noted: true });
    });
  }

  /** The program that serves a workspace keeps this stream open; while it does, the workspace is online. */
  app.get('/workspace/connect', (c) => {
    const owner = workspaces.ownerOfToken(bearerToken(c)) ?? refuse(401, 'This spawn token is not known.');
    const { userId, workspaceId } = owner;
    workspaces.remember(userId, workspaceId, { path: textOf(c.req.query('path')) });
    workspaces.setOnline(userId, workspaceId, true);
    return service.streams.answer(c, { kind: 'workspace', id: workspaceId, userId }, undefined, () => {
      if (!service.streams.to('workspace', workspaceId).length) workspaces.setOnline(userId, workspaceId, false);
    });
  });

  app.get('/api/desktop/control/events/:machineId', (c) =>
    service.streams.answer(c, { kind: 'machine', id: c.req.param('machineId'), userId: c.var.userId }),
  );

  app.post('/api/desktop/control/response', async (c) => {
    await readBody(c);
    return c.json({ received: true });
  });
}
