/*
 * Manages what is signed in or connected to an account: login sessions, OAuth connections and
 * machines, with the permissions of a connection. Taking access away has two halves, first the
 * stored entry and then the streams that are still open, because an open stream would outlive the
 * entry. User routes know the caller from the request context; the two /machine routes find the
 * user and the connection by the machine's own credential.
 */
import type { Context } from 'hono';
import { bearerToken, readBody, refuse, required, textOf } from '../answers';
import type { Table } from '../data-file';
import type { App, Env, Service } from '../service';
import { accountsOf, type SignIn } from '../state/accounts';
import { devicesOf } from '../state/devices';
import { workspacesOf } from '../state/workspaces';

/**
 * Serves as the answer for a connection without stored choices and as the list of permission names
 * that may be set. A new permission needs only a key here.
 */
const NOTHING_ALLOWED = { general_permissions: false, work_permissions: false, wallet_setup: false };
type Permissions = typeof NOTHING_ALLOWED;

export function register(app: App, service: Service): void {
  const devices = devicesOf(service);
  const accounts = accountsOf(service);
  // Entries are stored by connection key alone, without the user, so a key from a path must be
  // checked for its owner before it is used here.
  const permissions: Table<Permissions> = service.data.table('device-permissions');

  // Who calls has been noted with every request.
  app.post('/api/user/devices/register', (c) => c.json({ registered: true }));
  app.get('/api/user/devices', (c) => c.json({ devices: devices.list(c.var.userId, c.var.sessionId) }));

  // The routes below differ only in which sessions fit. The search covers the caller's own
  // sessions, so a key of someone else finds nothing and gives 404.
  function signOut(c: Context<Env>, fits: (session: SignIn) => boolean) {
    const revoked = accounts.sessionsOf(c.var.userId).filter(fits);
    if (!revoked.length) refuse(404, 'This device is not signed in any more.');
    for (const { id } of revoked) accounts.endSession(id);
    // A stream that stays open would keep a device that is signed out in the picture.
    for (const stream of service.streams.to('user', c.var.userId)) stream.cut();
    return c.json({ revoked: revoked.length });
  }
  // One installation may hold several sessions; all of them end, and the answer gives their
  // number.
  app.delete('/api/user/devices/installations/:key', (c) =>
    signOut(c, ({ installation }) => installation === c.req.param('key')),
  );
  app.delete('/api/user/devices/sessions/:key', (c) => signOut(c, ({ id }) => id === c.req.param('key')));
  // Sessions that name no installation end together, except the one that makes this call, so users
  // do not sign themselves out.
  app.delete('/api/user/devices/legacy-sessions', (c) =>
    signOut(c, ({ id, installation }) => !installation && id !== c.var.sessionId),
  );

  // The user id is a parameter because a machine that calls has it from its credential and not
  // from the request context.
  function disconnect(c: Context, userId: string, key: string) {
    // This comes first as the check: a key that is not connected for this user ends in 404 before
    // permissions or workspaces are touched.
    if (!devices.disconnect(userId, key)) refuse(404, 'This is not connected any more.');
    permissions.delete(key);
    const opened = workspacesOf(service).forgetMachine(key);
    // Forgetting the machine returns the ids of the workspaces it had opened, and these lead to
    // the streams that must be cut.
    for (const stream of opened.flatMap((workspaceId) => service.streams.withId(workspaceId))) stream.cut();
    return c.json({ disconnected: true });
  }
  // Both kinds of connection are removed by their key in the same way, so the place in the path
  // makes no difference to the handler.
  for (const place of ['oauth', 'machines']) {
    app.delete(`/api/user/devices/${place}/:key`, (c) => disconnect(c, c.var.userId, c.req.param('key')));
  }

  app.post('/api/user/devices/machines', async (c) =>
    c.json({ token: devices.connectMachine(c.var.userId, required(await readBody(c), 'name')) }),
  );

  /** These two are for the machine itself, with the credential that it was given. */
  const machineOf = (c: Context) =>
    devices.machineOf(bearerToken(c) ?? '') ?? refuse(401, 'This device connection is not known.');
  app.post('/machine/spawn-token', async (c) => {
    const { userId, key } = machineOf(c);
    const body = await readBody(c);
    const workspaceId = required(body, 'workspace_id');
    // A machine gets a token only for a workspace of its own user. The key goes into the token
    // call too, which ties the token to this connection.
    if (!workspacesOf(service).belongs(userId, workspaceId)) refuse(404, 'Workspace not found');
    return c.json({ token: workspacesOf(service).spawnToken(userId, workspaceId, required(body, 'client_id'), key) });
  });
  app.delete('/machine', (c) => {
    const { userId, key } = machineOf(c);
    return disconnect(c, userId, key);
  });

  // Returns the key from the path only if it is among the caller's connections; both permission
  // routes go through this before they read or write the table.
  function connectionOf(c: Context<Env>): string {
    const found = devices.connectionsOf(c.var.userId).find(({ key }) => key === c.req.param('key'));
    return found?.key ?? refuse(404, 'This is not connected any more.');
  }
  app.get('/api/user/devices/oauth/:key/permissions', (c) =>
    c.json(permissions.get(connectionOf(c)) ?? NOTHING_ALLOWED),
  );
  app.patch('/api/user/devices/oauth/:key/permissions', async (c) => {
    const key = connectionOf(c);
    const { permission, enabled } = await readBody(c);
    const name = textOf(permission);
    // hasOwn keeps inherited names such as "toString" out, and enabled must be a real boolean, so
    // the text "false" is refused and not taken for true.
    if (!Object.hasOwn(NOTHING_ALLOWED, name) || typeof enabled !== 'boolean') refuse(422, 'Unknown permission.');
    // Later parts win: defaults, then what is stored, then the one change. With work_permissions
    // stored as true, enabling general_permissions gives true for both and leaves wallet_setup
    // false.
    return c.json(permissions.set(key, { ...NOTHING_ALLOWED, ...permissions.get(key), [name]: enabled }));
  });
}
