/** What the page may load and reach. */
import { bridge } from '../platform';
import { reportHandled } from '../shared/report-handled';
import { BACKEND_URL } from './config';
import { DEV_PORT, isDev } from './run-mode';

export function buildCsp(): string {
  const devServer = isDev ? [`http://localhost:${DEV_PORT}`, `ws://localhost:${DEV_PORT}`] : [];
  const connections = ["'self'", backendOrigin(), ...devServer].filter(Boolean);
  return [
    "default-src 'self'",
    `script-src ${isDev ? "'self' 'unsafe-inline' 'unsafe-eval'" : "'self'"}`,
    "style-src 'self' 'unsafe-inline'",
    `connect-src ${connections.join(' ')}`,
    "img-src 'self' https: data: blob:",
    "font-src 'self' data:",
    "media-src 'self' data: blob:",
    // A worker's own requests pass nobody, so it may not be made of a text.
    "worker-src 'self'",
    "object-src 'none'",
    "base-uri 'self'",
    'frame-src https:',
    "frame-ancestors 'none'",
  ].join('; ');
}

function backendOrigin(): string {
  try {
    return new URL(BACKEND_URL).origin;
  } catch (error) {
    reportHandled(error);
    return '';
  }
}

/** Puts the policy on the page's own responses; what comes from elsewhere keeps its own. */
export function applyContentSecurityPolicy(): void {
  const headers = { 'Content-Security-Policy': buildCsp() };
  bridge.setResponseHeaders((url) =>
    url.startsWith('http://localhost:') || url.startsWith('file://') ? headers : null,
  );
}
