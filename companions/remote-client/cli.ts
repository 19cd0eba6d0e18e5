/** Serves one folder for as long as the program that started it lives. The README tells what it is given. */
import { statSync } from 'node:fs';
import { hostname } from 'node:os';
import { createInterface } from 'node:readline';
import { parseArgs } from 'node:util';
import { openRuntimeBroker } from './broker';
import { Connection, describe, Rejected, type ServiceRequest } from './connection';
import { Folder } from './folder';

const EXIT = { auth: 78, parentLost: 79, incompatible: 80 };
const PARENT_CHECK_MS = 1000;

const text = { type: 'string' } as const;
const { values } = parseArgs({
  options: { server: text, workspace: text, 'workspace-path': text, 'client-id': text },
});
const { server = '', workspace = '', 'workspace-path': path = '', 'client-id': clientId = '' } = values;
const { CORVESSA_TOKEN: token = '', CORVESSA_PARENT_PID: parent } = process.env;

if (!server || !path || !token) fail('Error: --server, --workspace-path and CORVESSA_TOKEN are needed');
if (!statSync(path, { throwIfNoEntry: false })?.isDirectory()) fail(`Error: There is no folder ${path}`);

function fail(message: string, code = 1): never {
  console.error(message);
  process.exit(code);
}

const send = (message: object): void => {
  if (process.connected) process.send?.(message);
};

const folder = new Folder(path);
/** What the service may ask for. */
const operations: Record<string, (...args: never[]) => Promise<unknown>> = {
  list: (at: string) => folder.list(at),
  read: (at: string) => folder.read(at),
  write: (at: string, base64: string, parents?: boolean) => folder.write(at, base64, parents),
  edit: (at: string, before: string, after: string) => folder.edit(at, before, after),
  remove: (at: string) => folder.remove(at),
  run: (command: string) => folder.run(command),
};

async function answer({ operation, args }: ServiceRequest): Promise<unknown> {
  const act = Object.hasOwn(operations, operation) ? operations[operation] : undefined;
  if (!act) throw new Error(`This client does not know "${operation}".`);
  return (await act(...(args as never[]))) ?? null;
}

const connection = new Connection({
  server: server.replace(/^ws/, 'http'),
  // The name under which the computer's other programs speak of it, too.
  about: { path, client_id: clientId, machine: `${hostname()}-${workspace.slice(0, 6)}` },
  token,
  askForToken: () => send({ type: 'workspace-token-refresh' }),
  answer,
  report: (event, details) =>
    send({ type: 'workspace-diagnostic', event, details, occurredAt: new Date().toISOString() }),
});

createInterface({ input: process.stdin }).on('line', (line) => {
  if (line === 'reconnect-now') return connection.reconnect();
  // The user's own token is for local agents, of which this client runs none.
  const command = JSON.parse(line) as { type?: string; token?: string };
  if (command.type === 'workspace-token' && command.token) connection.renew(command.token);
});

const firstParent = process.ppid;

/** A process whose parent has died is given another one at once; Windows leaves it the old number. */
function isParentLost(): boolean {
  if (process.ppid !== firstParent) return true;
  try {
    return parent !== undefined && !process.kill(Number(parent), 0);
  } catch {
    return true;
  }
}
setInterval(() => isParentLost() && process.exit(EXIT.parentLost), PARENT_CHECK_MS);
process.on('disconnect', () => process.exit(EXIT.parentLost));

const { KAVU_RUNTIME_BROKER: runtime } = process.env;
if (runtime) {
  await openRuntimeBroker(JSON.parse(runtime));
  send({ type: 'runtime-ready' });
}

connection.run().catch((error) => {
  fail(`Error: ${describe(error)}`, error instanceof Rejected ? EXIT[error.reason] : 1);
});
