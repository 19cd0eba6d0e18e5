/** What the command-line tool writes down of its background bridge. We only read it. */
import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { findRuntimeBroker } from '../../../../../shared/local-agent/runtime-broker';
import { reportHandled } from '../../../shared/report-handled';
import { asPlainObject, type Fields, isText } from '../../../shared/values';
import { BACKEND_URL } from '../../config';
import { isPidAlive } from '../process-end';

const ANSWER_MS = 750;

const folder = join(homedir(), '.kavu', 'bridge');
const PREFERENCES = join(folder, 'desktop.json');
const STATE = join(folder, 'bridge.json');

const UNREADABLE =
  'Background connection settings could not be read. Repair ~/.kavu/bridge/desktop.json or contact support; no replacement connection was started.';
export const STOPPED = 'Background connection is stopped. Start it in Settings > Devices.';

const preferenceTypes = {
  enabled: 'boolean',
  paused: 'boolean',
  autoStart: 'boolean',
  userId: 'string',
  backendUrl: 'string',
};

/** Whether anybody has ever switched background access on here. */
export const wasBridgeWanted = (): boolean => existsSync(PREFERENCES);

/** The text of the preferences, when they want a bridge for this user; fails when the user has stopped it. */
export function wantedBridge(userId: string): string | null {
  if (!existsSync(PREFERENCES)) return null;
  const { text, fields } = readPreferences();
  if (!fields.enabled || fields.userId !== userId || fields.backendUrl !== BACKEND_URL) return null;
  if (fields.paused) throw new Error(STOPPED);
  return text;
}

function readPreferences(): { text: string; fields: Fields } {
  try {
    const text = readFileSync(PREFERENCES, 'utf8');
    const fields = asPlainObject(JSON.parse(text));
    const isWhole = fields && Object.entries(preferenceTypes).every(([name, type]) => typeof fields[name] === type);
    if (isWhole) return { text, fields };
    throw new Error('The preferences are incomplete');
  } catch (error) {
    reportHandled(error);
    throw new Error(UNREADABLE, { cause: error });
  }
}

/** The bridge that says it serves this user, if its processes live. */
function readState(userId: string): Fields | null {
  const state = asPlainObject(JSON.parse(readFileSync(STATE, 'utf8')));
  if (state?.user_id !== userId || state.backend_url !== BACKEND_URL || state.status !== 'running') return null;
  return isPidAlive(state.pid) && isPidAlive(state.child_pid) ? state : null;
}

/** Whether the bridge's own runtime answers for this user. Never fails. */
export async function probeOwnedBroker(userId: string): Promise<boolean> {
  try {
    const state = readState(userId);
    const broker = state && findRuntimeBroker(userId, BACKEND_URL);
    if (!broker || broker.pid !== state.child_pid) return false;
    const reply = await fetch(`${broker.origin}/v1/local-agent/health`, {
      headers: { 'X-Kavu-Broker-Secret': broker.secret },
      signal: AbortSignal.timeout(ANSWER_MS),
      redirect: 'error',
    });
    const health = reply.ok ? asPlainObject(await reply.json()) : null;
    return health?.ok === true && health.user_id === userId;
  } catch (error) {
    reportHandled(error);
    return false;
  }
}

/** The secret goes to this address, so it has to be a port of this computer and nothing else. */
const LOOPBACK = /^http:\/\/127\.0\.0\.1:\d{1,5}\/?$/;

/** True when a running bridge of this user has taken the request. */
export async function signalBackgroundBridgeReconnect(userId: string): Promise<boolean> {
  const control = userId ? controlOf(userId) : null;
  if (!control) return false;
  const { ok } = await fetch(new URL('/reconnect', control.origin), {
    method: 'POST',
    headers: {
      'X-Kavu-Bridge-Secret': control.secret,
      'X-Kavu-Bridge-User': userId,
      'X-Kavu-Bridge-Backend': BACKEND_URL,
    },
    signal: AbortSignal.timeout(ANSWER_MS),
    redirect: 'error',
  });
  return ok;
}

function controlOf(userId: string): { origin: string; secret: string } | null {
  try {
    const state = wantedBridge(userId) ? readState(userId) : null;
    if (state?.version !== 1) return null;
    const { control_origin: origin, control_secret: secret } = state;
    const isGood = isText(origin) && LOOPBACK.test(origin) && isText(secret) && secret.trim() !== '';
    return isGood ? { origin, secret } : null;
  } catch (error) {
    reportHandled(error);
    return null;
  }
}
