import { reportHandled } from '../../shared/report-handled';
import { decodeBase64 } from './base64';

/** The claims of an access token, unchecked: they are shown, never trusted. */
export function decodeJwtPayload(token: string): Record<string, unknown> | null {
  const payload = token.split('.')[1];
  if (!payload) return null;
  try {
    const bytes = decodeBase64(payload.replaceAll('-', '+').replaceAll('_', '/'));
    const claims: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return typeof claims === 'object' ? (claims as Record<string, unknown> | null) : null;
  } catch (error) {
    reportHandled(error);
    return null;
  }
}
