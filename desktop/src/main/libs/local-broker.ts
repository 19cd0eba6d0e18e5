/**
 * A small server for this computer alone, for as long as the application runs. The product's command-line programs get
 * the signed-in user's token from it, with the secret that stands in a file which only this user of the computer can
 * read. A browser that comes back from a billing page is sent to it.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { chmodSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { newestWins } from '../../shared/async';
import { reportHandled } from '../../shared/report-handled';
import { asPlainObject } from '../../shared/values';
import { BACKEND_URL } from '../config';
import { getToken, parseTokenPayload } from './auth';
import { inBackground } from './background';
import { answerJson, type LoopbackServer, listenOnLoopback } from './loopback-server';

const BROKER_DIR = join(homedir(), '.kavu');
const BROKER_FILE = join(BROKER_DIR, 'local-broker.json');
const USER_BROKER_DIR = join(BROKER_DIR, 'local-brokers');
const CAPABILITIES = ['auth.token', 'billing.return', 'health'];
const BILLING_RETURN_PATH = '/v1/billing/return';

/**
 * The JSON as it stands on disk. `user_id` is null until a refresh has found who is signed in;
 * `secret` and `origin` together tell which start of the application wrote the record.
 */
interface LocalBrokerDiscovery {
  version: 1;
  origin: string;
  secret: string;
  pid: number;
  user_id: string | null;
  backend_url: string;
  created_at: string;
  capabilities: string[];
}

interface Broker {
  server: LoopbackServer;
  discovery: LocalBrokerDiscovery;
  /** The copy of the record under the user's own name. */
  userFile: string | null;
}

/**
 * Null unless a broker is running. It is set only after the record is on disk and cleared first
 * when stopping, so code that resumes after an await has to look at it again.
 */
let broker: Broker | null = null;
/**
 * This token travels in a browser address, so it is separate from the broker's secret and opens
 * nothing but the return page.
 */
let billingReturnToken: string | null = null;
let onBillingReturn: (() => void) | undefined;
/**
 * Lets a refresh that was waiting for its token notice that a later one has begun or that the
 * broker was stopped.
 */
const refreshes = newestWins();

/**
 * 32 bytes become 43 characters, none of which needs escaping in a query string.
 */
const newSecret = (): string => randomBytes(32).toString('base64url');

/**
 * Does nothing while a broker is running. The server has to listen before the record is built,
 * because the system picks the port that goes into `origin`.
 */
export async function startLocalBroker(options: { onBillingReturn?: () => void } = {}): Promise<void> {
  if (broker) return;
  billingReturnToken = newSecret();
  onBillingReturn = options.onBillingReturn;
  const server = await listenOnLoopback((request, response) => void answer(request, response));
  const discovery: LocalBrokerDiscovery = {
    version: 1,
    origin: `http://127.0.0.1:${server.port}`,
    secret: newSecret(),
    pid: process.pid,
    user_id: null,
    backend_url: BACKEND_URL,
    created_at: new Date().toISOString(),
    capabilities: CAPABILITIES,
  };
  try {
    writeDiscoveryPath(BROKER_FILE, discovery);
  } catch (error) {
    // Without its record no program could find the server, so it is closed, `broker` stays null
    // and a later start can try again.
    await server.close();
    throw error;
  }
  // Until this line `hasSecret` has nothing to compare with, and requests for the token or health
  // get 401.
  broker = { server, discovery, userFile: null };
  refreshLocalBrokerUser();
  console.log(`[local-broker] Listening at ${discovery.origin}`);
}

/**
 * The state is cleared before the first await, so requests that arrive while the server closes are
 * refused and a refresh that resumes finds no broker. The records go before the server does, since
 * closing can take about a second.
 */
export async function stopLocalBroker(): Promise<void> {
  const stopped = broker;
  broker = null;
  billingReturnToken = null;
  onBillingReturn = undefined;
  refreshes.cancel();
  if (!stopped) return;
  for (const path of [BROKER_FILE, stopped.userFile]) if (path) removeDiscoveryPath(path, stopped.discovery);
  await stopped.server.close();
}

export function refreshLocalBrokerUser(): void {
  inBackground(refreshDiscoveryUser(), '[local-broker] Failed to refresh user-scoped discovery:');
}

/** Where a billing page sends the browser when it is done. */
export function getLocalBrokerBillingReturnUrl(): string {
  if (!broker || !billingReturnToken) throw new Error('Local broker is not ready');
  return `${broker.discovery.origin}${BILLING_RETURN_PATH}?token=${billingReturnToken}`;
}

/** The files name whoever is signed in now. */
async function refreshDiscoveryUser(): Promise<void> {
  if (!broker) return;
  // Taken before the await, so that of two overlapping refreshes only the later one writes. From
  // the check below onwards everything is synchronous and no other refresh can come in between.
  const isNewest = refreshes.begin();
  const token = await getToken();
  if (!broker || !isNewest()) return;
  const userId = userOf(token);
  const { discovery, userFile } = broker;
  // Also ends the first refresh when nobody is signed in: null equals the null the record started
  // with.
  if (discovery.user_id === userId) return;
  const next = { ...discovery, user_id: userId };
  // Encoding keeps the file inside its folder: the id `a/b` gives `a%2Fb.json`. A blank id gets no
  // file of its own.
  const nextFile = userId?.trim() ? join(USER_BROKER_DIR, `${encodeURIComponent(userId)}.json`) : null;
  writeDiscoveryPath(BROKER_FILE, next);
  // After a change of user the former user's copy must go, or it would still lead to a broker that
  // now serves somebody else.
  if (userFile && userFile !== nextFile) removeDiscoveryPath(userFile, discovery);
  broker.userFile = nextFile;
  if (nextFile) writeDiscoveryPath(nextFile, next);
  // Assigned last: if a write above fails, the old `user_id` remains and the next refresh tries
  // again instead of returning early.
  broker.discovery = next;
}

/**
 * `sub` comes before `user_id`; null when there is no token, no readable payload or neither field.
 */
function userOf(token: string | null): string | null {
  const payload = token ? parseTokenPayload(token) : null;
  return payload?.sub ?? payload?.user_id ?? null;
}

/** Nobody else may read it, not even for a moment. */
function writeDiscoveryPath(path: string, discovery: LocalBrokerDiscovery): void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  // The temporary file is a sibling of its target, so the rename stays on one file system and a
  // reader finds either the old record or the new one, never half of one.
  const temporary = `${path}.${process.pid}.${Date.now()}.${randomBytes(6).toString('hex')}.tmp`;
  try {
    writeFileSync(temporary, `${JSON.stringify(discovery, null, 2)}\n`, { mode: 0o600 });
    // The mode given at creation is subject to the process's umask; this sets it exactly, before
    // the file gets its final name.
    chmodSync(temporary, 0o600);
    renameSync(temporary, path);
  } catch (error) {
    // `force` keeps a temporary file that was never created from hiding the original error.
    rmSync(temporary, { force: true });
    throw error;
  }
}

/** Another start of the application may have put its own record there since. */
function removeDiscoveryPath(path: string, { secret, origin }: LocalBrokerDiscovery): void {
  try {
    const found = readRecord(path);
    // A record with another secret or origin belongs to another start and is left alone. One that
    // cannot be read or parsed comes back as null and is removed.
    if (found && (found.secret !== secret || found.origin !== origin)) return;
    rmSync(path);
  } catch (error) {
    // Reported but not thrown, so that stopping goes on to the other record and to closing the
    // server.
    reportHandled(error);
  }
}

function readRecord(path: string) {
  try {
    return asPlainObject(JSON.parse(readFileSync(path, 'utf8')));
  } catch {
    return null;
  }
}

type Respond = (response: ServerResponse, request: IncomingMessage, url: URL) => void | Promise<void>;

const routes: Record<string, { isAllowed: (request: IncomingMessage, url: URL) => boolean; respond: Respond }> = {
  [BILLING_RETURN_PATH]: {
    isAllowed: (_request, url) => isSame(url.searchParams.get('token'), billingReturnToken),
    respond: showReturnPage,
  },
  '/v1/auth/token': { isAllowed: hasSecret, respond: handleAuthToken },
  '/v1/health': {
    isAllowed: hasSecret,
    respond: (response) => {
      const { pid = process.pid, user_id = null } = broker?.discovery ?? {};
      answerJson(response, 200, { ok: true, pid, user_id, capabilities: CAPABILITIES });
    },
  },
};

/**
 * The checks run in a fixed order: unknown path 404, wrong method 405, missing or wrong credential
 * 401, and only then the route's own answer.
 */
async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  // A request target that does not begin with a slash is treated as `/`, which is no route and so
  // ends in 404.
  const url = new URL(`http://127.0.0.1${request.url?.startsWith('/') ? request.url : '/'}`);
  const route = Object.hasOwn(routes, url.pathname) ? routes[url.pathname] : undefined;
  if (!route) return answerJson(response, 404, { error: 'not_found' });
  if (request.method !== 'GET') return answerJson(response, 405, { error: 'method_not_allowed' });
  if (!route.isAllowed(request, url)) return answerJson(response, 401, { error: 'unauthorized' });
  await route.respond(response, request, url);
}

function hasSecret(request: IncomingMessage): boolean {
  const given = request.headers['x-kavu-broker-secret'];
  return isSame(typeof given === 'string' ? given : null, broker?.discovery.secret ?? null);
}

/**
 * A missing or empty value on either side never matches, so a stopped broker refuses everything.
 * `timingSafeEqual` throws on unequal lengths, hence the comparison of byte lengths first.
 */
function isSame(given: string | null, expected: string | null): boolean {
  if (!given || !expected) return false;
  const [one, other] = [Buffer.from(given), Buffer.from(expected)];
  return one.length === other.length && timingSafeEqual(one, other);
}

async function handleAuthToken(response: ServerResponse): Promise<void> {
  try {
    const token = await getToken();
    if (!token) return answerJson(response, 401, { error: 'not_authenticated' });
    const userId = userOf(token);
    // Awaited so that the record names this user before the token is handed out. If writing it
    // fails, the caller gets 500 and no token.
    if (userId) await refreshDiscoveryUser();
    // `exp` is in seconds and `expires_at` in milliseconds: 1700000000 becomes 1700000000000. A
    // missing expiry is passed on as null.
    const expiry = parseTokenPayload(token)?.exp;
    answerJson(response, 200, {
      access_token: token,
      expires_at: expiry ? expiry * 1000 : null,
      user_id: userId,
      backend_url: BACKEND_URL,
    });
  } catch (error) {
    reportHandled(error);
    console.error('[local-broker] Failed to return auth token:', error);
    answerJson(response, 500, { error: 'internal_error' });
  }
}

const RETURN_PAGE = `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <title>Return to Kavu</title>
  </head>
  <body><p>Billing updated. You can close this tab and return to Kavu.</p></body>
</html>
`;

function showReturnPage(response: ServerResponse): void {
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' });
  // The callback runs once the page has been handed over for sending. It is looked up at that
  // moment, so after a stop nothing is called.
  response.end(RETURN_PAGE, () => onBillingReturn?.());
}
