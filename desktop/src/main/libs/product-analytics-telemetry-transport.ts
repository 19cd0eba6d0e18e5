/**
 * Posts the page's analytics batches, a few at a time. Every failure is just "not accepted": the page keeps its events
 * and tries again, so that reporting each attempt would only push real failures out of the diagnostics.
 */
import type { ProductAnalyticsSendRequest } from '../../shared/types';

const CONSENT_VERSION = 'product-analytics-v1';
const MAX_PENDING = 4;
const MAX_EVENTS = 50;
const TIMEOUT_MS = 10_000;
const isText = (value: unknown, limit: number): value is string => typeof value === 'string' && value.length <= limit;

export function createProductAnalyticsTransport(baseUrl: string, request: typeof fetch = fetch) {
  const address = `${baseUrl.replace(/\/+$/, '')}/api/user-analytics/events`;
  const pending = new Map<string, AbortController>();
  const keyOf = (owner: string, requestId: string) => `${owner}:${requestId}`;

  return {
    /** True when the service has accepted the batch. Never fails. */
    async send(owner: string, batch: ProductAnalyticsSendRequest): Promise<boolean> {
      const { requestId, token, body } = (batch ?? {}) as Partial<ProductAnalyticsSendRequest>;
      if (!isText(requestId, 100) || !token || !isText(token, 16_384) || !isText(body, 32_768)) return false;
      const key = keyOf(owner, requestId);
      if (pending.has(key) || pending.size >= MAX_PENDING) return false;
      const cancellation = new AbortController();
      const timer = setTimeout(() => cancellation.abort(), TIMEOUT_MS);
      pending.set(key, cancellation);
      try {
        if (!isBatch(JSON.parse(body))) return false;
        const response = await request(address, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
          body,
          signal: cancellation.signal,
        });
        await response.body?.cancel();
        return response.ok;
      } catch {
        return false;
      } finally {
        clearTimeout(timer);
        pending.delete(key);
      }
    },

    cancel(owner: string, requestId: string): void {
      pending.get(keyOf(owner, requestId))?.abort();
    },
  };
}

function isBatch(batch: { consent_version?: unknown; events?: unknown } | null): boolean {
  const events = batch?.events;
  return (
    batch?.consent_version === CONSENT_VERSION &&
    Array.isArray(events) &&
    events.length > 0 &&
    events.length <= MAX_EVENTS
  );
}
