/*
 * Tells people which of their workspaces are online, issues spawn tokens and keeps the connection
 * to the programs that serve workspaces. A person's routes check the workspace against
 * c.var.userId with own; the program's routes take both user and workspace from its spawn token
 * with ownerOf. An open connect stream makes a workspace online, which status and wait then
 * report, and what the program posts to /workspace/answer is handed to folders.
 */
import type { Context } from 'hono';
import { bearerToken, readBody, refuse, required, textOf } from '../answers';
import type { App, Env, Service } from '../service';
import { foldersOf } from '../state/folders';
import { workspacesOf } from '../state/workspaces';

const LONGEST_WAIT_SECONDS = 60;

export function register(app: App, service: Service): void {
  const workspaces = workspacesOf(service);
  const folders = foldersOf(service);

  // Gives the id back so that it can wrap an argument. Somebody else's workspace and one that
  // doesn't exist get the same 404.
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
    // Written as a negation to catch NaN too: "abc" becomes NaN, for which seconds < 0 would be
    // false. A timeout of 500 passes and is cut to 60 seconds below.
    if (!(seconds >= 0)) refuse(422, 'timeout must be a number of seconds.');
    const limit = Math.min(seconds, LONGEST_WAIT_SECONDS) * 1000;
    const online = await workspaces.waitFor(own(c.var.userId, c.req.param('id')), limit);
    return c.json(online ? { online } : { online, error: 'The workspace did not come online in time.' });
  });

  app.post('/api/workspace/spawn-token', async (c) => {
    const body = await readBody(c);
    const workspaceId = own(c.var.userId, required(body, 'workspace_id'));
    return c.json({ token: workspaces.spawnToken(c.var.userId, workspaceId, required(body, 'client_id')) });
  });

  app.post('/api/workspace/spawn-started', async (c) => {
    // Called only for its refusal; nothing is stored.
    own(c.var.userId, required(await readBody(c), 'workspace_id'));
    return c.json({ noted: true });
  });

  app.post('/api/workspace/spawn-failed', async (c) => {
    const body = await readBody(c);
    folders.refused(own(c.var.userId, required(body, 'workspace_id')), textOf(body.error));
    return c.json({ noted: true });
  });

  const ownerOf = (c: Context<Env>) =>
    workspaces.ownerOfToken(bearerToken(c)) ?? refuse(401, 'This spawn token is not known.');

  /** The program that serves a workspace keeps this stream open; while it does, the workspace is online. */
  app.get('/workspace/connect', (c) => {
    const { userId, workspaceId } = ownerOf(c);
    const { path, machine } = c.req.query();
    workspaces.remember(userId, workspaceId, { path, machine });
    const answer = service.streams.answer(c, { kind: 'workspace', id: workspaceId, userId }, undefined, () => {
      // A workspace may have several streams, as when a program connects again before its old
      // stream has ended. With two open, the end of the first leaves one and the workspace stays
      // online; the end of the second takes it offline. This counts on the ended stream being out
      // of the list already.
      if (service.streams.to('workspace', workspaceId).length) return;
      workspaces.setOnline(userId, workspaceId, false);
      folders.disconnected(workspaceId);
    });
    // Comes after the stream is made, so that whoever waits for the workspace finds a stream to
    // send to.
    workspaces.setOnline(userId, workspaceId, true);
    return answer;
  });

  app.post('/workspace/answer', async (c) => {
    const { workspaceId } = ownerOf(c);
    const body = await readBody(c);
    folders.answer(workspaceId, required(body, 'id'), body);
    return c.json({ received: true });
  });

  app.get('/api/desktop/control/events/:machineId', (c) =>
    service.streams.answer(c, { kind: 'machine', id: c.req.param('machineId'), userId: c.var.userId }),
  );

  app.post('/api/desktop/control/response', async (c) => {
    await readBody(c);
    return c.json({ received: true });
  });
}
