/** The agent store's requests to the service. */
import { formatApiErrorBody } from '../../../shared/api-errors';
import { reportHandled } from '../../../shared/report-handled';
import { getAuthHeader } from '../auth';
import { backendUrl, bodyText, pathSegment, patientFetch, REPLY_MS, sendRenewed } from '../backend-client';

export interface BackendFetchOptions {
  method?: string;
  body?: string;
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** The user waits for it: a token that is refused is renewed even if it has only just come. */
  isUrgent?: boolean;
}

/** Sends one request as the signed-in user and gives the reply whatever its status; the caller's headers win. */
export async function backendFetch(apiPath: string, options: BackendFetchOptions = {}): Promise<Response> {
  const { isUrgent, ...init } = options;
  const send = (authorization: Record<string, string>) =>
    patientFetch(backendUrl(apiPath), {
      signal: AbortSignal.timeout(REPLY_MS),
      ...init,
      headers: { 'Content-Type': 'application/json', ...authorization, ...options.headers },
    });
  return sendRenewed(send, await getAuthHeader(), isUrgent);
}

/** Gives up with the caller's text when no reply has come in time. */
export async function backendFetchWithTimeout(
  apiPath: string,
  timeoutMs: number,
  timeoutMessage: string,
  options: BackendFetchOptions = {},
): Promise<Response> {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), timeoutMs);
  try {
    return await backendFetch(apiPath, { ...options, signal: abort.signal });
  } catch (error) {
    if (abort.signal.aborted) throw new Error(timeoutMessage);
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

export async function describeBackendError(reply: Response, prefix: string): Promise<string> {
  const text = await bodyText(reply);
  let message = text.trim();
  try {
    message = formatApiErrorBody(JSON.parse(text), '');
  } catch {
    // Not JSON: the text itself is the message.
  }
  return `${prefix}: ${message || reply.status}`;
}

/** The body as a record, or nothing when it is something else. */
export async function bodyRecord(reply: Response): Promise<Record<string, unknown> | null> {
  try {
    const body: unknown = await reply.json();
    return body && typeof body === 'object' && !Array.isArray(body) ? (body as Record<string, unknown>) : null;
  } catch (error) {
    reportHandled(error);
    return null;
  }
}

export const agentPath = (slug: string, rest = ''): string => `/api/agents/${pathSegment(slug)}${rest}`;
