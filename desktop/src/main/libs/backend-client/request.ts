/**
 * How the back end asks the service: the address, the user's token, the identifying headers, one rule for error texts.
 * What the page asks passes through `api-fetch-handler`.
 */
import { isPage, NOT_THE_SERVICE, responseErrorMessage } from '../../../shared/api-errors';
import { reportHandled } from '../../../shared/report-handled';
import { BACKEND_URL } from '../../config';
import { ensureValidToken, getAuthHeader, refreshSessionAfterUnauthorized } from '../auth';
import { inBackground } from '../background';
import { getClientId, getClientLabel } from '../client-identity';
import { getMachineId, getOrCreateSystemInfo } from '../system-info';
import { patientFetch } from './connections';
import { RequestFailedError, repeatRead, retryAfterMs } from './repeated-reads';

export type HeaderRecord = Record<string, string>;

/** How long somebody may wait for an answer. On a connection that has died without a sign none ever comes. */
export const REPLY_MS = 30_000;

/** The service no longer has a thread, or not for this user. */
export class ThreadUnavailableError extends Error {
  override readonly name = 'ThreadUnavailableError';

  constructor(
    readonly threadId: string,
    message = 'Conversation not found',
    readonly status = 404,
  ) {
    super(message);
  }
}

export interface BackgroundOption {
  /** Marks a read that the user is not waiting for. */
  background?: boolean;
}

export interface BackendRequestOptions extends BackgroundOption {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  /** Sent as JSON; members without a value are left out. */
  body?: unknown;
  headers?: HeaderRecord;
  /** The authorization header, when the caller has taken it already. */
  authorization?: HeaderRecord;
  /** Names this client as the desktop's interface. */
  ui?: boolean;
  signal?: AbortSignal;
  /** Limit of the whole exchange, reading the answer included; `REPLY_MS` without it. */
  timeoutMs?: number;
}

export interface FailureOptions {
  /** Text of a failure for which the service gives none. */
  fallback?: string | ((answer: Response) => string);
  /** The thread that the request is about: a 404 then fails with `ThreadUnavailableError`. */
  threadId?: string;
  /** Failure statuses that are an answer to the caller. */
  accept?: readonly number[];
}

export function backendUrl(path: string): string {
  if (!path.startsWith('/')) throw new Error('A path of the service begins with "/"');
  return `${BACKEND_URL}${path}`;
}

/** An id as one segment of a path: it can neither leave its place nor add a query. */
export function pathSegment(id: string): string {
  if (id === '' || id === '.' || id === '..') throw new Error(`Not an id: "${id}"`);
  return encodeURIComponent(id);
}

export function threadSegment(threadId: string): string {
  if (threadId === '' || threadId === '.' || threadId === '..') throw new ThreadUnavailableError(threadId);
  return encodeURIComponent(threadId);
}

const uiHeaders: HeaderRecord = { 'X-UI-Type': 'desktop' };

/** A header takes Latin-1 only; another label is sent percent-encoded. */
const headerText = (text: string): string => (/[^\t\x20-\x7e\x80-\xff]/.test(text) ? encodeURIComponent(text) : text);

export const streamHeaders = (): HeaderRecord => ({
  Accept: 'text/event-stream',
  ...uiHeaders,
  'X-Client-Id': getClientId(),
  'X-Client-Label': headerText(getClientLabel()),
});

/** Name this computer in the user's list of devices. */
export function deviceHeaders(): HeaderRecord {
  const { device_model: model } = getOrCreateSystemInfo();
  return {
    'X-Kavu-Device-Registry': '1',
    'X-Kavu-Installation-ID': getMachineId(),
    'X-Kavu-Client': 'desktop',
    'X-Kavu-Device-Platform': process.platform,
    'X-Kavu-Device-Model': encodeURIComponent(model ?? ''),
  };
}

export const withBackgroundHeaders = (headers: HeaderRecord, options?: BackgroundOption): HeaderRecord =>
  options?.background ? { ...headers, 'X-Kavu-Background-Work': '1' } : headers;

/** The header of a signed-in user; fails before anything is sent when there is none. */
export async function authorize(): Promise<HeaderRecord> {
  await ensureValidToken();
  return { ...(await getAuthHeader()) };
}

function limited(signal: AbortSignal | undefined, timeoutMs: number): AbortSignal | undefined {
  if (timeoutMs === Number.POSITIVE_INFINITY) return signal;
  const limit = AbortSignal.timeout(timeoutMs);
  return signal ? AbortSignal.any([signal, limit]) : limit;
}

/** Sends one request as the signed-in user and gives the answer whatever its status. */
export async function backendFetch(path: string, options: BackendRequestOptions = {}): Promise<Response> {
  const url = backendUrl(path);
  const { method = 'GET', body, ui, headers } = options;
  const isRead = method === 'GET';
  const send = (authorization: HeaderRecord) =>
    patientFetch(url, {
      method,
      headers: {
        ...(body === undefined ? {} : { 'Content-Type': 'application/json' }),
        ...(ui ? uiHeaders : {}),
        ...headers,
        ...withBackgroundHeaders(authorization, options),
      },
      body: body === undefined ? undefined : JSON.stringify(body),
      signal: limited(options.signal, options.timeoutMs ?? REPLY_MS),
    });
  return sendRenewed(send, options.authorization ?? (await authorize()), !isRead);
}

/**
 * Sends with the user's token. One that the service refuses before its time is renewed, and the request goes out once
 * more. `isUrgent` is for what a user waits for: it may renew a token that has only just come, too.
 */
export async function sendRenewed<Header extends HeaderRecord>(
  send: (authorization: Header) => Promise<Response>,
  authorization: Header,
  isUrgent = false,
): Promise<Response> {
  const answer = ofService(await send(authorization));
  if (answer.status !== 401) return answer;
  const token = await refreshSessionAfterUnauthorized(authorization, isUrgent).catch((error) => {
    reportHandled(error);
    return null;
  });
  if (!token) return answer;
  drain(answer);
  return ofService(await send({ ...authorization, Authorization: `Bearer ${token}` }));
}

/** A page that counts as a success comes from some network in between, which did nothing. */
function ofService(answer: Response): Response {
  if (!answer.ok || !isPage(answer)) return answer;
  drain(answer);
  throw new SyntaxError(NOT_THE_SERVICE);
}

/**
 * The service no longer knows a token that should still be good. The request has failed; the next one has a new
 * token, or the page says that the user is signed out.
 */
export function renewSessionAfter({ status }: Response, refused: HeaderRecord): void {
  if (status !== 401) return;
  inBackground(refreshSessionAfterUnauthorized(refused), '[auth] Cannot renew the session:', 'warn');
}

/** The text of a failed answer: the service's own, else the fallback. */
export function failureText(answer: Response, fallback: FailureOptions['fallback'] = 'Backend error'): Promise<string> {
  const text = typeof fallback === 'function' ? fallback(answer) : `${fallback}: ${answer.status} ${answer.statusText}`;
  return responseErrorMessage(answer, text);
}

/** Networks that want a sign-in of their own, and proxies, answer with a page; only the service itself speaks JSON. */
const isOwnAnswer = (answer: Response): boolean => /\bjson\b/.test(answer.headers.get('content-type') ?? '');

export async function throwThreadScopedResponseError(answer: Response, threadId: string): Promise<never> {
  if (answer.status !== 404 || !isOwnAnswer(answer)) return throwFailure(answer);
  throw new ThreadUnavailableError(threadId, await failureText(answer, () => 'Conversation not found'));
}

export const failureOf = (answer: Response, text: string): RequestFailedError =>
  new RequestFailedError(text, answer.status, isOwnAnswer(answer), retryAfterMs(answer));

async function throwFailure(answer: Response, fallback?: FailureOptions['fallback']): Promise<never> {
  throw failureOf(answer, await failureText(answer, fallback));
}

/** Sends one request as the signed-in user; an answer that is no success fails with its text. */
export async function backendRequest(
  path: string,
  options: BackendRequestOptions & FailureOptions = {},
): Promise<Response> {
  const answer = await backendFetch(path, options);
  if (answer.ok || (options.accept?.includes(answer.status) && isOwnAnswer(answer))) return answer;
  if (options.threadId !== undefined) return throwThreadScopedResponseError(answer, options.threadId);
  return throwFailure(answer, options.fallback);
}

/** How long the service may take to begin a stream, which may then be silent for as long as it likes. */
const OPEN_MS = 20_000;

export async function backendStream(
  path: string,
  { signal, headers, ...options }: Pick<BackendRequestOptions, 'headers'> & FailureOptions & { signal: AbortSignal },
): Promise<Response> {
  const opening = new AbortController();
  const limit = AbortSignal.timeout(OPEN_MS);
  const giveUp = () => opening.abort(limit.reason);
  limit.addEventListener('abort', giveUp);
  try {
    return await backendRequest(path, {
      ...options,
      timeoutMs: Number.POSITIVE_INFINITY,
      headers: { ...streamHeaders(), ...headers },
      signal: AbortSignal.any([signal, opening.signal]),
    });
  } finally {
    limit.removeEventListener('abort', giveUp);
  }
}

/** The JSON record that a request is answered with. A read without a limit of its own is repeated until it has one. */
export async function backendJson<Answer extends object>(
  path: string,
  options: BackendRequestOptions & FailureOptions = {},
): Promise<Answer> {
  const ask = async (timeoutMs = options.timeoutMs) =>
    readRecord<Answer>(await backendRequest(path, { ...options, timeoutMs }));
  const isRepeated = (options.method ?? 'GET') === 'GET' && options.timeoutMs === undefined;
  return isRepeated ? repeatRead(ask) : ask();
}

export async function readRecord<Answer extends object>(answer: Response): Promise<Answer> {
  const record: unknown = await answer.json();
  if (!record || typeof record !== 'object') throw new Error('Unexpected answer from the service');
  return record as Answer;
}

/** A request whose answer says nothing beyond its status. */
export async function backendCall(path: string, options: BackendRequestOptions & FailureOptions = {}): Promise<void> {
  drain(await backendRequest(path, options));
}

/** Frees the connection of an answer that nobody reads. */
export function drain(answer: Response): void {
  answer.arrayBuffer().catch(() => undefined);
}
