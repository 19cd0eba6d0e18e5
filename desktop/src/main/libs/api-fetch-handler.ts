/** The page's way to the service: its request leaves from here, as the signed-in user and as this computer. */
import { safeErrorDetails } from '../../shared/diagnostic-error';
import type { ApiFetchRequest, ApiFetchResponse } from '../../shared/types';
import { getAuthHeader, refreshSessionAfterUnauthorized } from './auth';
import { backendUrl, deviceHeaders, patientFetch, REPLY_MS } from './backend-client';
import { reportDiagnostic } from './diagnostics';

/** Installing something from a slow place takes a while; but no dialog waits for ever for what it has begun. */
const CHANGE_MS = 120_000;

export async function handleApiFetch(request: ApiFetchRequest): Promise<ApiFetchResponse> {
  try {
    const authorization = await getAuthHeader();
    let response = await send(request, authorization);
    if (response.status === 401 && (await refreshSessionAfterUnauthorized(authorization))) {
      response = await send(request, await getAuthHeader());
    }
    if (!response.ok) reportDiagnostic('api_request_failed', { status: response.status });
    return await toAnswer(response);
  } catch (error) {
    reportDiagnostic('api_request_failed', safeErrorDetails(error));
    throw error;
  }
}

async function send(
  { path, method, headers, body, timeoutMs }: ApiFetchRequest,
  authorization: { Authorization: string },
): Promise<Response> {
  // Header names know no case: what the page sends can add to our own headers, never replace or join them.
  const sent = new Headers(headers);
  const own = { ...authorization, ...deviceHeaders() };
  for (const [name, value] of Object.entries(own)) sent.set(name, value);
  return patientFetch(backendUrl(path), {
    method: method || 'GET',
    headers: Object.fromEntries(sent),
    body,
    // On a connection that has died without a sign no answer ever comes.
    signal: AbortSignal.timeout(timeoutMs ?? (!method || method === 'GET' ? REPLY_MS : CHANGE_MS)),
  });
}

async function toAnswer(response: Response): Promise<ApiFetchResponse> {
  const { status, statusText } = response;
  const headers = Object.fromEntries(response.headers);
  const type = response.headers.get('content-type') ?? '';
  if (type.startsWith('text/') || /json|xml|javascript/.test(type)) {
    return { status, statusText, headers, body: await response.text() };
  }
  const bytes = Buffer.from(await response.arrayBuffer());
  return { status, statusText, headers, body: '', bodyBase64: bytes.toString('base64') };
}
