/**
 * The runtime brokers of this computer: a program that runs a user's user-root runtime answers on a loopback address of
 * its own, and says so in a record in "~/.kavu/runtime-brokers". Every Kavu program finds it there.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

export interface RuntimeBroker {
  origin: string;
  secret: string;
  pid: number;
  user_id: string;
  backend_url: string;
  machine_id: string;
  capabilities: string[];
}

/** Tells a runtime from the broker of an open application, which only hands out tokens. */
export const RUNTIME_CAPABILITY = 'local-agent.runtime';

export const runtimeBrokerFolder = (): string => join(homedir(), '.kavu', 'runtime-brokers');

/** The living runtime of a user on this computer, if there is one. */
export function findRuntimeBroker(userId: string, backendUrl: string, machineId?: string): RuntimeBroker | null {
  for (const broker of readBrokers()) {
    const isAsked =
      broker.user_id === userId &&
      broker.backend_url === backendUrl &&
      (machineId === undefined || broker.machine_id === machineId);
    if (isAsked && isAlive(broker.pid)) return broker;
  }
  return null;
}

function readBrokers(): RuntimeBroker[] {
  const folder = runtimeBrokerFolder();
  let names: string[];
  try {
    names = readdirSync(folder).filter((name) => name.endsWith('.json'));
  } catch {
    // No program has ever made one.
    return [];
  }
  return names.flatMap((name) => {
    try {
      const record: unknown = JSON.parse(readFileSync(join(folder, name), 'utf8'));
      return isBroker(record) ? record : [];
    } catch {
      // It is just being written or removed.
      return [];
    }
  });
}

/** The secret goes to the address of the record, so that has to be this computer. */
function isBroker(value: unknown): value is RuntimeBroker {
  const { origin, secret, pid, capabilities } = (value ?? {}) as Record<string, unknown>;
  return (
    typeof origin === 'string' &&
    /^http:\/\/127\.0\.0\.1:\d{1,5}$/.test(origin) &&
    typeof secret === 'string' &&
    secret !== '' &&
    Number.isInteger(pid) &&
    Array.isArray(capabilities) &&
    capabilities.includes(RUNTIME_CAPABILITY)
  );
}

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}
