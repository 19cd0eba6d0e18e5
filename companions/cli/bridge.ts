/**
 * The bridge itself: it stays when the application is closed, keeps the user's own folder connected and starts its
 * client again when that ends. It leaves when it is stopped, or when its credential no longer opens the account.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';
import {
  type BridgeState,
  type Credential,
  credential,
  machineId,
  runningBridge,
  SERVICE_MS,
  state,
  userRoot,
} from './records';

/**
 * Indexed by `attempt`: clients that keep ending early are started again after 1, 2, 5, 10 and
 * then 15 seconds, where it stays. The 0 applies after a steady run.
 */
const PAUSES_MS = [0, 1000, 2000, 5000, 10_000, 15_000];
/** A client that lives this long has come up; one that ends sooner is started again after a longer pause. */
const STEADY_MS = 30_000;
/**
 * Must equal `EXIT.incompatible` in the client's cli.ts. The client ends with it when the service
 * answers 426, and the bridge then leaves instead of starting it again.
 */
const INCOMPATIBLE = 80;

/**
 * Tells a refused credential (401) from failures worth another try; `runBridge` ends on it.
 */
class Revoked extends Error {}

export async function runBridge(): Promise<void> {
  const own = credential.read();
  if (!own || (await runningBridge())) return;
  const current: BridgeState = {
    version: 1,
    user_id: own.userId,
    backend_url: own.backendUrl,
    status: 'starting',
    pid: process.pid,
    child_pid: 0,
    control_origin: '',
    control_secret: randomBytes(32).toString('base64url'),
  };
  // Null until the first client is ready. After a client ends, this still points at it until the
  // next one is ready, hence the `?.` and the ignored errors on stdin.
  let client: ChildProcess | null = null;
  // Memory and file change together. The first write waits for the port, so no reader finds this
  // bridge's record with an empty origin.
  const note = (changes: Partial<BridgeState>) => state.write(Object.assign(current, changes));

  const server = createServer((request, response) => {
    const isKnown =
      request.headers['x-kavu-bridge-secret'] === current.control_secret &&
      request.headers['x-kavu-bridge-user'] === current.user_id &&
      request.headers['x-kavu-bridge-backend'] === current.backend_url;
    const isReconnect = request.method === 'POST' && request.url === '/reconnect';
    if (isKnown && isReconnect) client?.stdin?.write('reconnect-now\n');
    // The 404 is the sign of life: `doesAnswer` sends a GET with the three headers and takes 404
    // as proof that the right bridge holds the port. With another status the bridge would count as
    // not running.
    response.writeHead(isKnown ? (isReconnect ? 204 : 404) : 401).end();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  note({ control_origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}` });

  const leave = () => {
    client?.kill('SIGTERM');
    // The file may by now hold another bridge's record, which must stay.
    if (state.read()?.pid === process.pid) state.remove();
    process.exit(0);
  };
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, leave);

  for (let attempt = 0; ; ) {
    const startedAt = Date.now();
    try {
      client = await startClient(own);
      note({ status: 'running', child_pid: client.pid });
      const [code] = (await once(client, 'exit')) as [number | null];
      if (code === INCOMPATIBLE) leave();
    } catch (error) {
      // Exits without `leave`, so that the record stays with `revoked` in it; `startBridge` and
      // `describe` read it there.
      if (error instanceof Revoked) {
        note({ status: 'revoked' });
        process.exit(0);
      }
    }
    // A child number of 0 keeps `endBridge` from waiting for, or killing, a program that has since
    // got the ended client's number.
    note({ status: 'restarting', child_pid: 0 });
    attempt = Date.now() - startedAt > STEADY_MS ? 0 : Math.min(attempt + 1, PAUSES_MS.length - 1);
    await delay(PAUSES_MS[attempt]);
  }
}

/** Resolves when other programs can reach the client. */
async function startClient(own: Credential): Promise<ChildProcess> {
  const machine = machineId();
  const clientId = randomUUID();
  const workspace = `${machine}/user-root`;
  const token = await spawnToken(own, `${own.userId}/${workspace}`, clientId);
  // `https:` becomes `wss:`, since just the leading `http` is replaced.
  const server = own.backendUrl.replace(/^http/, 'ws');
  const client = spawn(
    process.execPath,
    [
      process.env.KAVU_REMOTE_CLIENT_ENTRYPOINT ?? '',
      ...['--server', server, '--workspace', workspace, '--workspace-path', userRoot(own.userId)],
      ...['--client-id', clientId],
    ],
    {
      stdio: ['pipe', 'ignore', 'ignore', 'ipc'],
      env: {
        ...process.env,
        CORVESSA_TOKEN: token,
        CORVESSA_PARENT_PID: String(process.pid),
        KAVU_RUNTIME_BROKER: JSON.stringify({
          user_id: own.userId,
          backend_url: own.backendUrl,
          machine_id: machine,
        }),
      },
    },
  );
  // An `error` event without a listener would be thrown and end the bridge. The promise below
  // still rejects on it.
  client.on('error', () => undefined);
  client.stdin?.on('error', () => undefined);
  // The client asks here when the service refuses its token, and gets the new one as a line on
  // stdin.
  client.on('message', async ({ type }: { type?: string }) => {
    if (type !== 'workspace-token-refresh') return;
    const renewed = await spawnToken(own, `${own.userId}/${workspace}`, clientId).catch(() => null);
    if (renewed) client.stdin?.write(`${JSON.stringify({ type: 'workspace-token', token: renewed })}\n`);
    // The next start finds out why.
    else client.kill('SIGTERM');
  });
  await new Promise<void>((resolve, reject) => {
    client.on('message', ({ type }: { type?: string }) => type === 'runtime-ready' && resolve());
    for (const end of ['error', 'exit']) client.once(end, () => reject(new Error('The client did not come up')));
  });
  return client;
}

async function spawnToken({ backendUrl, token }: Credential, workspaceId: string, clientId: string): Promise<string> {
  const reply = await fetch(`${backendUrl}/machine/spawn-token`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ workspace_id: workspaceId, client_id: clientId }),
    signal: AbortSignal.timeout(SERVICE_MS),
  });
  if (reply.status === 401) throw new Revoked();
  if (!reply.ok) throw new Error(`The service answered ${reply.status}`);
  return ((await reply.json()) as { token: string }).token;
}
