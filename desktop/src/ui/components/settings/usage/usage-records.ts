/** What the service tells of the models' use, and the ways to ask for it. */
import { apiJson } from '../../../services/api-client';

/**
 * The counters that the whole summary, a thread and a model have in common.
 */
interface Figures {
  total_spend_usd: number;
  request_count: number;
  token_volume: number;
}

export interface UsageSummary extends Figures {
  /** From 0 to 1. */
  cache_hit_rate: number;
  blended_cost_per_million: number;
}

export interface UsageThreadSummary extends Figures {
  thread_id: string;
  thread_title: string;
  last_active: string;
}

export interface UsageModelSummary extends Figures {
  model_id: string;
  cache_hit_rate: number;
}

/**
 * Each part may be missing, and the summary may lack single fields, so readers need a fallback for
 * every one of them.
 */
export interface UsageOverview {
  summary?: Partial<UsageSummary>;
  top_threads?: UsageThreadSummary[];
  top_models?: UsageModelSummary[];
}

export interface UsageCall {
  call_id: string;
  completed_at: string;
  model_id: string;
  provider?: string | null;
  /** "platform" for what the credits paid for; all else went over the user's own key. */
  source_type: string;
  input_tokens: number;
  cache_read_tokens: number;
  output_tokens: number;
  duration_ms: number;
  cost_usd: number;
  thread_id: string;
  thread_title?: string | null;
}

/**
 * Both fields are optional: a reader has to cope with a page that brings no items or no page
 * count.
 */
export interface UsageCallPage {
  items?: UsageCall[];
  total_pages?: number;
}

/**
 * A string, since it goes straight into the query parameters.
 */
const PAGE_SIZE = '50';

/**
 * Undefined values are dropped first, because URLSearchParams would write them out as the word
 * "undefined". With no `since`, page 2 of the calls gives "?limit=50&page=2"; with nothing left
 * there is no question mark either.
 */
const query = (parameters: Record<string, string | undefined>): string => {
  const given = Object.entries(parameters).filter((entry): entry is [string, string] => entry[1] !== undefined);
  return given.length ? `?${new URLSearchParams(given)}` : '';
};

/**
 * An undefined `since` leaves the parameter out, which is how all time is asked for. The signal
 * lets the caller abandon a request, for instance when the period changes.
 */
export const fetchUsageOverview = (since: string | undefined, signal: AbortSignal): Promise<UsageOverview> =>
  apiJson(`/api/usage/overview${query({ since })}`, { signal });

export const fetchUsageCalls = (since: string | undefined, page: number, signal: AbortSignal): Promise<UsageCallPage> =>
  apiJson(`/api/usage/calls${query({ limit: PAGE_SIZE, page: String(page), since })}`, { signal });
