/** Error texts of failed replies, as the user reads them. */
import { backendErrorMessage, responseErrorMessage } from '../../../shared/http/error-message';

export { backendErrorMessage, responseErrorMessage };

/** Networks that want a sign-in of their own, and proxies, answer every request with a page, and call it a success. */
export const NOT_THE_SERVICE = 'Something other than Kavu has answered. Check your connection and try again.';

/** The service itself has no pages. */
export const isPage = ({ headers }: Pick<Response, 'headers'>): boolean =>
  headers.get('content-type')?.toLowerCase().includes('text/html') ?? false;

export const formatApiErrorBody = (body: unknown, fallback: string): string => backendErrorMessage(body) || fallback;

/** Fails with the reply's own message, or the fallback, unless the reply is a success. */
export async function assertOk(response: Response, fallback: string): Promise<void> {
  if (!response.ok) throw new Error(await responseErrorMessage(response, fallback));
}

/** The text for a failed request: what the service says in the error or in the body, or the fallback. */
export const getErrorMessage = (failure: unknown, fallback: string): string =>
  backendErrorMessage(failure instanceof Error ? failure.message : failure) ?? fallback;
