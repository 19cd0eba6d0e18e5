/** What a user's agents have used, as figures and call by call; and the credits that pay for it. */
import type { Context } from 'hono';
import { groupBy } from '../../desktop/src/shared/group-by';
import { refuse, wholeNumber } from '../answers';
import type { App, Env, Service } from '../service';
import { accountsOf } from '../state/accounts';
import { threadsOf } from '../state/threads';
import { type ModelCall, usageOf } from '../state/usage';

const LONGEST_PAGE = 200;
const LONGEST_LIST = 10;
const WELCOME_USD = 10;

/**
 * Adds up one amount over the calls; without calls it gives 0.
 */
const sum = (calls: readonly ModelCall[], amountOf: (call: ModelCall) => number): number =>
  calls.reduce((total, call) => total + amountOf(call), 0);

/**
 * The hit rate is the share of input tokens read from the cache: 300 of 1,200 gives 0.25. Dividing
 * by 1 when there is no input avoids 0 / 0, which would reach the client as null.
 */
const figuresOf = (calls: readonly ModelCall[]) => ({
  total_spend_usd: sum(calls, ({ cost_usd }) => cost_usd),
  request_count: calls.length,
  token_volume: sum(calls, ({ input_tokens, output_tokens }) => input_tokens + output_tokens),
  cache_hit_rate: sum(calls, (call) => call.cache_read_tokens) / (sum(calls, (call) => call.input_tokens) || 1),
});

export function register(app: App, service: Service): void {
  const usage = usageOf(service);
  const titleOf = (threadId: string) => threadsOf(service).get(threadId)?.title ?? '';

  /** In order of their time. */
  function callsSince(c: Context<Env>): readonly ModelCall[] {
    const since = c.req.query('since');
    // Sorting works in place, so it is done on a copy and the store's list keeps its order. The
    // times are compared as text, which needs them all in one sortable format.
    const calls = [...usage.of(c.var.userId)].sort((a, b) => (a.completed_at < b.completed_at ? -1 : 1));
    if (since === undefined) return calls;
    const start = Date.parse(since);
    // Without this check an unreadable time would make each comparison below false and look like a
    // period without calls. A call exactly at the start is included.
    if (Number.isNaN(start)) refuse(422, 'since must be a time.');
    return calls.filter(({ completed_at }) => Date.parse(completed_at) >= start);
  }

  app.get('/api/usage/overview', (c) => {
    // The order by time is needed further down, where the last call of a thread's group gives its
    // last_active.
    const calls = callsSince(c);
    const figures = figuresOf(calls);
    // For example, 0.50 USD for 250,000 tokens gives 2 USD per million. Without tokens the divisor
    // is 1.
    const blended_cost_per_million = (figures.total_spend_usd / (figures.token_volume || 1)) * 1_000_000;
    return c.json({
      summary: { ...figures, blended_cost_per_million },
      top_threads: highest(calls, 'thread_id').map(([thread_id, own]) => ({
        thread_id,
        thread_title: titleOf(thread_id),
        ...figuresOf(own),
        last_active: own.at(-1)?.completed_at,
      })),
      top_models: highest(calls, 'model_id').map(([model_id, own]) => ({ model_id, ...figuresOf(own) })),
    });
  });

  app.get('/api/usage/calls', (c) => {
    // A missing limit or 0 becomes 50, and a larger one is cut to 200.
    const limit = Math.min(wholeNumber(c.req.query('limit'), 'limit') || 50, LONGEST_PAGE);
    const page = wholeNumber(c.req.query('page'), 'page') || 1;
    const calls = callsSince(c);
    // The newest calls are at the end, so pages are counted from there. With 120 calls and a limit
    // of 50, page 1 takes positions 70 to 119 and page 3 the first 20. On page 4 the end is -30;
    // it is raised to 0 because slice would count a negative position from the back.
    const end = calls.length - (page - 1) * limit;
    const items = calls.slice(Math.max(0, end - limit), Math.max(0, end)).reverse();
    return c.json({
      items: items.map((call) => ({ ...call, thread_title: titleOf(call.thread_id) })),
      total_pages: Math.ceil(calls.length / limit),
    });
  });

  app.get('/api/billing/credits', (c) => {
    // Only calls through the platform use up credits. They are counted over the whole time,
    // whatever period the overview shows: after 2.50 USD of them, 7.50 of the 10 are left.
    const paid = usage.of(c.var.userId).filter(({ source_type }) => source_type === 'platform');
    return c.json({ balance_usd: WELCOME_USD - figuresOf(paid).total_spend_usd });
  });

  app.get('/api/billing/credits/transactions', (c) => {
    const account = accountsOf(service).byId(c.var.userId);
    // The grant isn't stored but put together for each answer, with a fixed id and the account's
    // creation as its date.
    const welcome = { id: 'welcome', type: 'welcome_grant', amount_usd: WELCOME_USD, created_at: account?.createdAt };
    return c.json([welcome]);
  });
}

/** Calls by conversation or by model, the costliest first. */
function highest(calls: readonly ModelCall[], key: 'thread_id' | 'model_id'): [string, ModelCall[]][] {
  const cost = (group: ModelCall[]) => sum(group, ({ cost_usd }) => cost_usd);
  // The list is cut to ten only after sorting, so the costliest groups are the ones that remain.
  return [...groupBy(calls, (call) => call[key])].sort(([, a], [, b]) => cost(b) - cost(a)).slice(0, LONGEST_LIST);
}
