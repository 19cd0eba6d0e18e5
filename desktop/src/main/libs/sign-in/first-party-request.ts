/*
 * Sends one sign-in request and turns its outcome into a FirstPartyAuthResult, so that callers
 * need not catch a failed connection. The answer's JSON is read first; then a refused status, a
 * success without tokens and a success with tokens part ways. Failures thrown on the way are
 * sorted by the stage they happened in: reaching the service, or handling the session it gave.
 */
import { safeErrorDetails } from '../../../shared/diagnostic-error';
import { reportHandled } from '../../../shared/report-handled';
import type { FirstPartyAuthResult } from '../../../shared/types';
import { textOf } from '../../../shared/values';
import { reportDiagnostic } from '../diagnostics';

const TIMEOUT_MS = 30_000;

type SessionHandler = (accessToken: string, refreshToken: string) => Promise<void> | void;

/**
 * Posts to one of the service's sign-in addresses. Every outcome is a result with a text for the user. With a
 * session handler a success must bring tokens, and counts only once they have been handled.
 */
export async function postFirstPartyAuth(
  baseUrl: string,
  path: string,
  body: object,
  headers: Record<string, string> = {},
  onSession?: SessionHandler,
): Promise<FirstPartyAuthResult> {
  // Moves to 'session' just before the handler runs, so that the catch can tell a failed request
  // from tokens that could not be stored.
  let stage: 'request' | 'session' = 'request';
  try {
    const response = await fetch(`${baseUrl}${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    const answer = await readAnswer(response);
    if (!response.ok) return rejected(path, response.status, answer);
    if (!onSession) return { success: true };

    const accessToken = textOf(answer.access_token);
    const refreshToken = textOf(answer.refresh_token);
    // One token without the other counts as no session, since the handler needs both.
    if (!accessToken || !refreshToken) return withoutSession(answer);
    stage = 'session';
    await onSession(accessToken, refreshToken);
    return { success: true };
  } catch (error) {
    reportHandled(error);
    const details = safeErrorDetails(error);
    console.error('[auth] Operation failed', { path, stage, ...details });
    reportDiagnostic(stage === 'request' ? 'auth_request_failed' : 'auth_session_failed', {
      operation: path,
      ...details,
    });
    return {
      success: false,
      error:
        stage === 'request'
          ? "We couldn't connect to Kavu. Check your connection and try again. If you requested a code, check your inbox first."
          : "We couldn't save your sign-in. Please restart Kavu and try again.",
    };
  }
}

/** A refusal may come without JSON; a success may not: something other than the service has answered then. */
async function readAnswer(response: Response): Promise<Record<string, unknown>> {
  try {
    // A body of null is valid JSON; the empty object keeps the field reads that follow from
    // throwing.
    return ((await response.json()) ?? {}) as Record<string, unknown>;
  } catch (error) {
    if (response.ok) throw error;
    reportHandled(error);
    return {};
  }
}

function rejected(path: string, status: number, answer: Record<string, unknown>): FirstPartyAuthResult {
  console.warn('[auth] Request rejected', { path, status });
  // A status such as 503 goes to diagnostics as well; a 422 for a short password is only logged.
  if (status >= 500) reportDiagnostic('auth_request_rejected', { operation: path, status });
  const { msg, message, error_description, error, detail, retry_after_seconds: wait } = answer;
  // The first field with text wins, in this order: a blank error and a detail of ' Wrong code '
  // give 'Wrong code'.
  const reason = [msg, message, error_description, error, detail].map((field) => textOf(field).trim()).find(Boolean);
  // The wait is rounded up to whole seconds, so that a retry doesn't come too early: 12.2 gives
  // 13, and -5 gives 0.
  return {
    success: false,
    error: reason ?? 'Authentication failed. Please try again.',
    ...(typeof wait === 'number' && Number.isFinite(wait) ? { retryAfterSeconds: Math.max(0, Math.ceil(wait)) } : {}),
  };
}

/**
 * A password to confirm comes back without an error text, so the caller has to look at the flag.
 */
function withoutSession(answer: Record<string, unknown>): FirstPartyAuthResult {
  const emailConfirmationRequired = answer.email_confirmation_required === true;
  const passwordConfirmationRequired = answer.password_confirmation_required === true;
  const next = emailConfirmationRequired
    ? 'Enter the verification code sent to your email.'
    : 'No session returned. Please try again.';
  return {
    success: false,
    emailConfirmationRequired,
    passwordConfirmationRequired,
    ...(passwordConfirmationRequired ? {} : { error: next }),
  };
}
