/** Settings that are fixed for the life of the process. Loading this module fails when one of them is invalid. */
import { resolveBackendUrl } from './backend-url';

const DEFAULT_DEBUG_PORT = 9333;

export function parseDebugPort(): number {
  const text = process.env.KAVU_DEBUG_PORT;
  if (!text) return DEFAULT_DEBUG_PORT;
  const port = Number(text);
  if (!Number.isInteger(port) || port < 1 || port > 65535) {
    throw new Error(`KAVU_DEBUG_PORT must be an integer from 1 to 65535, got ${JSON.stringify(text)}`);
  }
  return port;
}

export const BACKEND_URL = resolveBackendUrl();
export const DEBUG_PORT = parseDebugPort();
