/*
 * Joins the analytics queue and the consent store to the desktop page: batches leave through the
 * bridge, choices are kept in `localStorage`. The session is taken from the token's claims. Events
 * recorded through `whenReady` wait for the stored choice, because the queue drops what is tracked
 * while consent is off.
 */
import { desktopBridge } from '../desktop-bridge';
import { decodeJwtPayload } from '../token';
import { createAnalyticsConsentStore } from './consent';
import type { AnalyticsSession } from './events';
import { createProductAnalytics } from './queue';

/** The page's queue; the back end posts its batches to the service. */
export const analyticsClient = createProductAnalytics({
  platform: 'desktop',
  transport: async (batch, { token, signal }) => {
    const transport = desktopBridge()?.productAnalytics;
    // False leaves the events in the queue for a later flush.
    if (!transport || signal.aborted) return false;
    const requestId = crypto.randomUUID();
    // The bridge cancels by request id, so an abort is passed on under the id the batch was sent
    // with.
    signal.addEventListener('abort', () => void transport.cancel(requestId).catch(() => undefined), { once: true });
    return transport.send({ requestId, token, body: JSON.stringify(batch) });
  },
});

export const analyticsConsent = createAnalyticsConsentStore(analyticsClient, {
  getItem: (key) => localStorage.getItem(key),
  setItem: (key, value) => localStorage.setItem(key, value),
});

export function parseAnalyticsSession(token: string): AnalyticsSession | null {
  const claims = decodeJwtPayload(token);
  if (typeof claims?.sub !== 'string' || !claims.sub) return null;
  const scope = typeof claims.session_id === 'string' && claims.session_id ? claims.session_id : undefined;
  return { identity: claims.sub, token, ...(scope ? { scope } : {}) };
}

export const isPageActive = (): boolean => document.visibilityState === 'visible' && document.hasFocus();

export const recordLoginSuccess = (): void => analyticsConsent.whenReady(() => analyticsClient.track('login_success'));

export const recordUserActive = (): void =>
  analyticsConsent.whenReady(() => {
    // Asked only now, since the page may have lost focus while the choice was being read.
    if (isPageActive()) analyticsClient.track('user_active');
  });
