/** The projects that a thread may work in. */
import { createHash } from 'node:crypto';
import { posix } from 'node:path';
import { readBody, refuse, required, textOf } from '../answers';
import type { App, Service } from '../service';
import { type Thread, threadsOf } from '../state/threads';
import { workspacesOf } from '../state/workspaces';
import { ownThread } from '../thread-access';

export function register(app: App, service: Service): void {
  const threads = threadsOf(service);
  const workspaces = workspacesOf(service);

  // The current id and path are sent as null when there is none, because undefined would drop the
  // fields from the JSON.
  const listed = (thread: Thread) => ({
    workspaces: thread.workspaces.map((workspace) => ({
      ...workspace,
      online: workspaces.isOnline(workspace.workspace_id),
      is_current: workspace.workspace_id === thread.workspaceId,
    })),
    current_workspace_id: thread.workspaceId ?? null,
    current_workspace_path: thread.workspacePath ?? null,
  });

  // Notes the project for the user each time, but lists it in the thread only once: an entry that
  // is already there keeps its machine name and path. The thread isn't saved here.
  function attach(thread: Thread, workspaceId: string, path: string, machineName: string): void {
    workspaces.remember(thread.userId, workspaceId, { path, machine: machineName });
    if (thread.workspaces.some(({ workspace_id }) => workspace_id === workspaceId)) return;
    thread.workspaces.push({ workspace_id: workspaceId, machine_name: machineName, path });
  }

  // Makes a listed project the current one. Id and path are set together because the thread holds
  // both; saving is left to the caller.
  function select(thread: Thread, workspaceId: string): void {
    const workspace = thread.workspaces.find(({ workspace_id }) => workspace_id === workspaceId);
    if (!workspace) refuse(404, 'This project is not part of the conversation.');
    thread.workspaceId = workspaceId;
    thread.workspacePath = workspace.path;
  }

  app.get('/api/chat/thread/:id/workspaces', (c) => {
    // A session that was just started may ask before its first prompt has arrived.
    if (!threads.get(c.req.param('id'))) {
      return c.json({ workspaces: [], current_workspace_id: null, current_workspace_path: null });
    }
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    // Asking repeatedly adds nothing more, as attach skips a project that is already listed.
    if (thread.workspaceId) attachCurrent(thread, thread.workspaceId);
    return c.json(listed(thread));
  });

  app.post('/api/chat/thread/:id/workspaces', async (c) => {
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    const body = await readBody(c);
    // A project is given either by the id of one the user already has, or by a path and a machine.
    // An id that isn't among the user's own is refused and doesn't fall back to the path.
    const known = workspaces.of(thread.userId).find(({ workspaceId }) => workspaceId === body.workspace_id);
    if (body.workspace_id && !known) refuse(404, 'Workspace not found');
    // For a known project, path, id and machine come from the store and those in the body are
    // ignored. For a new one workspace_path and machine_id are required, since its id is made from
    // them.
    const path = known?.path ?? required(body, 'workspace_path');
    const id = known?.workspaceId ?? workspaceIdOf(thread.userId, required(body, 'machine_id'), path);
    attach(thread, id, path, known?.machine ?? textOf(body.machine_name));
    // Has to follow attach, because select refuses a project that isn't in the thread's list.
    if (body.set_current === true) select(thread, id);
    threads.save(thread);
    return c.json(listed(thread));
  });

  app.post('/api/chat/thread/:id/workspaces/select', async (c) => {
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    select(thread, required(await readBody(c), 'workspace_id'));
    threads.save(thread);
    return c.json(listed(thread));
  });

  app.delete('/api/chat/thread/:id/workspaces/:workspaceId', (c) => {
    const thread = ownThread(service, c.var.userId, c.req.param('id'));
    const removed = c.req.param('workspaceId');
    thread.workspaces = thread.workspaces.filter(({ workspace_id }) => workspace_id !== removed);
    // If the current project was removed, the first one left takes its place: with A and B listed
    // and A current, removing A makes B current. After the last one both fields are undefined.
    if (thread.workspaceId === removed) {
      thread.workspaceId = thread.workspaces[0]?.workspace_id;
      thread.workspacePath = thread.workspaces[0]?.path;
    }
    threads.save(thread);
    return c.json(listed(thread));
  });

  /** The project that the session was started in belongs to the list from the beginning. */
  function attachCurrent(thread: Thread, workspaceId: string): void {
    const known = workspaces.of(thread.userId).find((workspace) => workspace.workspaceId === workspaceId);
    // The thread's own path goes before the remembered one; the machine's name is known only from
    // the user's projects.
    attach(thread, workspaceId, thread.workspacePath ?? known?.path ?? '', known?.machine ?? '');
  }
}

/** The same id that the application makes for a folder of this machine. */
function workspaceIdOf(userId: string, machineId: string, path: string): string {
  // Different spellings of a path are made equal before hashing: "C:\work\.\app" and "C:/work/app"
  // both become "C:/work/app" and so give the same id.
  const hash = createHash('sha256').update(posix.normalize(path.replaceAll('\\', '/')));
  // Eight hex digits of the hash stand for the path. User and machine come before them, so the
  // same path on two machines gives two ids. Another hash, length or order would no longer match
  // the ids already in use.
  return `${userId}/${machineId}/${hash.digest('hex').slice(0, 8)}`;
}
