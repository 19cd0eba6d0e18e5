/** Answers this computer's other Kavu programs for the runtime that this client is. */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** `about` names the user, the service and the machine; others find the broker by them. */
export async function openRuntimeBroker(about: { user_id: string }): Promise<void> {
  // New for this process; other programs learn it from the record written below.
  const secret = randomBytes(32).toString('base64url');
  const answers: Record<string, object> = {
    '/v1/local-agent/health': { ok: true, user_id: about.user_id },
    '/v1/local-agent/agents': { agents: [] },
  };
  const server = createServer((request, response) => {
    // The whole URL is compared, so a path with a query string gets 404.
    const answer = Object.hasOwn(answers, request.url ?? '') ? answers[request.url!] : undefined;
    const isKnown = request.headers['x-kavu-broker-secret'] === secret;
    // Without the secret a caller gets 401 for known and unknown paths alike, so it can't tell
    // which exist.
    response.writeHead(isKnown ? (answer ? 200 : 404) : 401, { 'Content-Type': 'application/json' });
    response.end(JSON.stringify(isKnown && answer ? answer : { error: isKnown ? 'not_found' : 'unauthorized' }));
  });
  // Port 0 lets the system choose. The record needs the chosen port, so it is written after
  // `listening`.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');

  const folder = join(homedir(), '.kavu', 'runtime-brokers');
  const path = join(folder, `${process.pid}.json`);
  const record = {
    ...about,
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    secret,
    pid: process.pid,
    capabilities: ['local-agent.runtime'],
  };
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(`${path}.tmp`, JSON.stringify(record, null, 2), { mode: 0o600 });
  // The rename makes the finished file appear in one step, so a reader of the `.json` name doesn't
  // meet a half-written one.
  renameSync(`${path}.tmp`, path);
  process.on('exit', () => rmSync(path, { force: true }));
  // A signal's default end skips the `exit` handlers and would leave the record behind;
  // `process.exit` runs them.
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.on(signal, () => process.exit(0));
}
