/** What the bridge leaves on this computer, for itself and for the application. */
import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

export interface Preferences {
  enabled: boolean;
  paused: boolean;
  autoStart: boolean;
  userId: string;
  backendUrl: string;
}

export interface BridgeState {
  version: 1;
  user_id: string;
  backend_url: string;
  status: 'starting' | 'running' | 'restarting' | 'revoked';
  pid: number;
  child_pid: number;
  control_origin: string;
  control_secret: string;
}

/** The bridge's own way into the account: it can serve the user's folder and nothing else. */
export interface Credential {
  userId: string;
  backendUrl: string;
  token: string;
}

/** A service that says nothing for so long is asked again later. */
export const SERVICE_MS = 20_000;

const kavuFolder = join(homedir(), '.kavu');
const folder = join(kavuFolder, 'bridge');

function record<Value extends object>(name: string) {
  const path = join(folder, name);
  return {
    read(): Value | null {
      try {
        return JSON.parse(readFileSync(path, 'utf8')) as Value;
      } catch {
        return null;
      }
    },
    write(value: Value): void {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      const temporary = `${path}.${randomBytes(6).toString('hex')}.tmp`;
      writeFileSync(temporary, `${JSON.stringify(value, null, 2)}\n`, { mode: 0o600 });
      renameSync(temporary, path);
    },
    remove: () => rmSync(path, { force: true }),
  };
}

export const preferences = record<Preferences>('desktop.json');
export const state = record<BridgeState>('bridge.json');
export const credential = record<Credential>('credential.json');

export const machineId = (): string =>
  (JSON.parse(readFileSync(join(kavuFolder, 'machine.json'), 'utf8')) as { machine_id: string }).machine_id;

/** The folder that holds the user's own agents. */
export function userRoot(userId: string): string {
  const name = createHash('sha256').update(userId).digest('hex').slice(0, 24);
  const path = join(kavuFolder, 'users', name);
  mkdirSync(path, { recursive: true });
  return path;
}

export function isAlive(pid: number | undefined): boolean {
  try {
    return pid !== undefined && pid > 0 && process.kill(pid, 0);
  } catch {
    return false;
  }
}

/** The bridge that runs now, whoever it serves. */
export async function runningBridge(): Promise<BridgeState | null> {
  const found = state.read();
  return found && found.status !== 'revoked' && isAlive(found.pid) && (await doesAnswer(found)) ? found : null;
}

const ANSWER_MS = 2000;

/** After a crash another program may have got the bridge's number. One that is only slow is still the bridge. */
async function doesAnswer({ control_origin, control_secret, user_id, backend_url }: BridgeState): Promise<boolean> {
  const headers = {
    'X-Kavu-Bridge-Secret': control_secret,
    'X-Kavu-Bridge-User': user_id,
    'X-Kavu-Bridge-Backend': backend_url,
  };
  try {
    const { status } = await fetch(control_origin, { headers, signal: AbortSignal.timeout(ANSWER_MS) });
    return status === 404;
  } catch (error) {
    return (error as Error).name === 'TimeoutError';
  }
}
