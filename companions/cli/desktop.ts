/** What the application asks of the bridge: one request, answered with the bridge's state. */
import { spawn } from 'node:child_process';
import { hostname } from 'node:os';
import { setTimeout as delay } from 'node:timers/promises';
import {
  type Credential,
  credential,
  isAlive,
  machineId,
  preferences,
  runningBridge,
  SERVICE_MS,
  state,
} from './records';

export interface DesktopRequest {
  action: 'status' | 'ensure' | 'enable' | 'start' | 'stop' | 'disable' | 'logout';
  userId: string;
  backendUrl: string;
  accessToken?: string;
  autoStart?: boolean;
}

const UP_MS = 20_000;
const END_MS = 3000;
const RESTART = 'Restart the bridge in Settings > Devices to connect again.';
const NOT_REVOKED = 'This device connection could not be revoked. Remove it in Settings > Devices.';
const OTHER_ACCOUNT =
  'Background access on this computer belongs to another account. Disable it there, or run kavu bridge stop.';

/**
 * Acts first, then describes what the records say afterwards. While another account has access
 * enabled, a request changes nothing, and `enable` throws. A disabled entry of another account can
 * be taken over by `enable`.
 */
export async function answerDesktop(request: DesktopRequest): Promise<object> {
  const { action, userId, backendUrl, autoStart = false } = request;
  const wanted = preferences.read();
  const isOwn = wanted?.userId === userId && wanted.backendUrl === backendUrl;
  let warning: string | undefined;
  if (action === 'enable') {
    if (wanted?.enabled && !isOwn) throw new Error(OTHER_ACCOUNT);
    // Where the service refuses it, the bridge that runs goes on.
    const next = { userId, backendUrl, token: await connectDevice(request) };
    // Read before the new one overwrites it; it is ended at the service once the new one is
    // stored.
    const old = credential.read();
    await endBridge();
    credential.write(next);
    preferences.write({ enabled: true, paused: false, autoStart, userId, backendUrl });
    await giveBack(old);
    await startBridge();
  } else if (wanted && isOwn && wanted.enabled) {
    if (action === 'start') preferences.write({ ...wanted, paused: false, autoStart });
    // `wanted` still holds the values from before, so `start` doesn't look at `paused` here.
    // `ensure` leaves a bridge alone that was stopped on purpose.
    if (action === 'start' || (action === 'ensure' && !wanted.paused)) await startBridge();
    if (action === 'stop') {
      preferences.write({ ...wanted, paused: true });
      await endBridge();
    }
    if (action === 'disable' || action === 'logout') warning = await disableBridge();
  }
  return { ...(await describe(userId, backendUrl)), warning };
}

/** Ends background access, whoever has it. Tells what is left to be done. */
export async function disableBridge(): Promise<string | undefined> {
  const wanted = preferences.read();
  // Written first: an `ensure` that comes while the bridge is ending then finds access off and
  // starts nothing.
  if (wanted) preferences.write({ ...wanted, enabled: false });
  await endBridge();
  const old = credential.read();
  // Removed before the service is told, so no bridge can start with it here even when the service
  // is out of reach.
  credential.remove();
  return (await giveBack(old)) ? undefined : NOT_REVOKED;
}

async function describe(userId: string, backendUrl: string): Promise<object> {
  const wanted = preferences.read();
  const isOwn = wanted?.userId === userId && wanted.backendUrl === backendUrl;
  const enabled = wanted?.enabled === true && isOwn;
  const running = enabled ? await runningBridge() : null;
  // `runningBridge` gives null for a revoked bridge, so the record itself is read. The answer then
  // has the status `stopped` together with the error about the revocation.
  const isRevoked = enabled && state.read()?.status === 'revoked';
  const isOthers = wanted?.enabled === true && !isOwn;
  return {
    enabled,
    paused: enabled && wanted.paused,
    running: running?.status === 'running',
    owner: 'cli',
    status: isOthers ? 'other-account' : (running?.status ?? 'stopped'),
    autoStart: enabled && wanted.autoStart,
    autoStartSupported: false,
    error: (isOthers && OTHER_ACCOUNT) || (isRevoked && `This device connection was revoked. ${RESTART}`) || undefined,
  };
}

/** Resolves when the bridge runs; fails when it doesn't come up. */
async function startBridge(): Promise<void> {
  if (!(await runningBridge())) {
    // The stored credential was refused, so no start is tried. `enable` gets past this because
    // `endBridge` removes the record.
    if (state.read()?.status === 'revoked') return;
    if (!credential.read()) throw new Error(`The device connection is missing. ${RESTART}`);
    // A record left by a crash may still say `running`, and the loop below would take it for the
    // new bridge.
    state.remove();
    const args = [process.argv[1]!, 'bridge', 'run'];
    // Detached, unreferenced and without shared streams, the bridge outlives this command and
    // doesn't hold it open.
    spawn(process.execPath, args, { detached: true, stdio: 'ignore', windowsHide: true }).unref();
  }
  for (const start = Date.now(); Date.now() - start < UP_MS; await delay(50)) {
    const status = state.read()?.status;
    // `starting` and `restarting` don't count: the wait goes on until a client is ready or the
    // credential is refused.
    if (status === 'running' || status === 'revoked') return;
  }
  throw new Error('The background bridge did not start.');
}

/**
 * Signals go just to a bridge that `runningBridge` accepts; a record whose number belongs to
 * something else is merely removed. On SIGTERM the bridge ends its client too, so both are waited
 * for, up to 3 seconds, before SIGKILL.
 */
async function endBridge(): Promise<void> {
  const running = await runningBridge();
  if (running) {
    process.kill(running.pid, 'SIGTERM');
    const isOver = () => !isAlive(running.pid) && !isAlive(running.child_pid);
    for (const start = Date.now(); !isOver() && Date.now() - start < END_MS; ) await delay(20);
    for (const pid of [running.pid, running.child_pid]) if (isAlive(pid)) process.kill(pid, 'SIGKILL');
  }
  state.remove();
}

async function connectDevice({ backendUrl, accessToken }: DesktopRequest): Promise<string> {
  const reply = await fetch(`${backendUrl}/api/user/devices/machines`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ name: `Background bridge on ${hostname()}`, machine_id: machineId() }),
    signal: AbortSignal.timeout(SERVICE_MS),
  });
  if (!reply.ok) throw new Error(`The service did not accept this device (${reply.status}).`);
  return ((await reply.json()) as { token: string }).token;
}

/** Ends a credential at the service. False when the service could not be told. */
async function giveBack(old: Credential | null): Promise<boolean> {
  // Nothing to end counts as done, so `disableBridge` gives no warning.
  if (!old) return true;
  const headers = { Authorization: `Bearer ${old.token}` };
  return fetch(`${old.backendUrl}/machine`, { method: 'DELETE', headers, signal: AbortSignal.timeout(5000) }).then(
    // One that was revoked before is no longer known.
    ({ ok, status }) => ok || status === 401,
    () => false,
  );
}
