/** This installation's own name towards the service's streams, whoever is signed in. */
import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { app } from '../../platform';
import { reportHandled } from '../../shared/report-handled';
import { writeFileAtomicallySync } from './files';

interface ClientIdentity {
  id: string;
  label: string;
}

let identity: ClientIdentity | null = null;

export const getClientId = (): string => clientIdentity().id;
export const getClientLabel = (): string => clientIdentity().label;

function clientIdentity(): ClientIdentity {
  if (!identity) {
    const path = join(app.userDataFolder, 'client-id.json');
    identity = readIdentity(path) ?? createIdentity(path);
  }
  return identity;
}

function readIdentity(path: string): ClientIdentity | null {
  if (!existsSync(path)) return null;
  try {
    const stored = JSON.parse(readFileSync(path, 'utf8')) as Partial<Record<keyof ClientIdentity, unknown>> | null;
    if (!stored || typeof stored.id !== 'string' || !stored.id) return null;
    return { id: stored.id, label: typeof stored.label === 'string' && stored.label ? stored.label : hostname() };
  } catch (error) {
    reportHandled(error);
    return null;
  }
}

/** Without a place to keep it the identity holds for this run. */
function createIdentity(path: string): ClientIdentity {
  const created = { id: randomUUID(), label: hostname() };
  try {
    writeFileAtomicallySync(path, JSON.stringify(created, null, 2));
  } catch (error) {
    reportHandled(error);
    console.error('[client-identity] Failed to persist client ID:', error);
  }
  return created;
}
