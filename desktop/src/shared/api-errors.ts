/** Error texts of failed replies, as the user reads them. */
import { backendErrorMessage, responseErrorMessage } from '../../../shared/http/error-message';

export { backendErrorMessage, responseErrorMessage };

export const formatApiErrorDetail = (detail: unknown): string | undefined => backendErrorMessage(detail);

export const formatApiErrorBody = (body: unknown, fallback: string): string => backendErrorMessage(body) || fallback;

/** Fails with the reply's own message, or the fallback, unless the reply is a success. */
export async function assertOk(response: Response, fallback: string): Promise<void> {
  if (!response.ok) throw new Error(await responseErrorMessage(response, fallback));
}
