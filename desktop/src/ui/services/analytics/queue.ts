/**
 * The bounded queue of product analytics. It is off and empty until a signed-in user has agreed; whatever changes
 * the user, the sign-in or the choice empties it and aborts the batch under way. No operation fails towards its
 * caller.
 */
import { reportHandled } from '../../../shared/report-handled';
import { type Acquisition, sanitizeAcquisitionTouch } from './acquisition';
import {
  ANALYTICS_ERROR_KINDS,
  ANALYTICS_EVENT_NAMES,
  ANALYTICS_SCREENS,
  type AnalyticsErrorKind,
  type AnalyticsEvent,
  type AnalyticsEventName,
  type AnalyticsScreen,
  type AnalyticsSession,
} from './events';

export const ANALYTICS_MAX_EVENT_AGE_MS = 24 * 60 * 60_000;
export const USER_ACTIVE_MIN_INTERVAL_MS = 5 * 60_000;
const CLIENT_ERROR_MIN_INTERVAL_MS = 1000;
/**
 * How far ahead of the present clock an event may be dated, for instance after the clock was set
 * back, before it is dropped.
 */
const CLOCK_SKEW_MS = 5 * 60_000;
const QUEUE_LIMIT = 100;
const BATCH_LIMIT = 50;
const FLUSH_DELAY_MS = 10_000;
const SEND_LIMIT_MS = 10_000;
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/**
 * A batch carries either `consent_version` or `collection_mode`, depending on the queue's options,
 * never both.
 */
export interface AnalyticsBatch {
  consent_version?: 'product-analytics-v1';
  collection_mode?: 'account_usage';
  events: AnalyticsEvent[];
  acquisition?: Acquisition;
}

export interface ProductAnalyticsOptions {
  platform: string;
  /** True when the service has taken the batch. */
  transport: (batch: AnalyticsBatch, context: { token: string; signal: AbortSignal }) => Promise<boolean>;
  now?: () => number;
  randomUUID?: () => string;
  flushDelayMs?: number;
  collectionMode?: 'account_usage';
}

export interface TrackOptions {
  error_kind?: string;
  id?: string;
}

export type ProductAnalytics = ReturnType<typeof createProductAnalytics>;

const oneOf = <Value extends string>(list: readonly Value[], value: unknown): Value | undefined =>
  list.find((entry) => entry === value);

export function createProductAnalytics(options: ProductAnalyticsOptions) {
  const { platform, transport, collectionMode, flushDelayMs = FLUSH_DELAY_MS } = options;
  const now = options.now ?? Date.now;
  const randomUUID = options.randomUUID ?? (() => crypto.randomUUID());

  let session: AnalyticsSession | null = null;
  let enabled = false;
  let disposed = false;
  // Raised by each reset. Work that awaits something compares it afterwards to learn whether the
  // events it was sending still belong to the queue.
  let generation = 0;
  let events: AnalyticsEvent[] = [];
  let acquisition: Acquisition | undefined;
  let lastRecorded: Partial<Record<AnalyticsEventName, number>> = {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  let flushing: Promise<void> | null = null;
  let sending: AbortController | null = null;

  const isOn = () => enabled && session !== null && !disposed;

  // Drops events outside the permitted ages, then all but the newest hundred. It runs before an
  // event is added and before each batch.
  function prune(): void {
    const time = now();
    events = events
      .filter((event) => {
        const age = time - Date.parse(event.occurred_at);
        return age < ANALYTICS_MAX_EVENT_AGE_MS && age >= -CLOCK_SKEW_MS;
      })
      .slice(-QUEUE_LIMIT);
  }

  // A running timer is left alone, so the delay counts from the first waiting event and steady
  // tracking cannot put off the sending.
  function schedule(): void {
    if (timer === undefined && events.length && !disposed) timer = setTimeout(() => void flush(), flushDelayMs);
  }

  function clearTimer(): void {
    clearTimeout(timer);
    timer = undefined;
  }

  function reset(): void {
    generation += 1;
    events = [];
    acquisition = undefined;
    lastRecorded = {};
    clearTimer();
    sending?.abort();
  }

  // Measured from the last event recorded, not the last one tried, so dropped events do not
  // prolong the wait. Names without an interval are never too soon.
  const isTooSoon = (name: AnalyticsEventName, time: number): boolean => {
    const interval = { user_active: USER_ACTIVE_MIN_INTERVAL_MS, client_error: CLIENT_ERROR_MIN_INTERVAL_MS }[
      name as string
    ];
    const last = lastRecorded[name];
    return interval !== undefined && last !== undefined && time - last < interval;
  };

  function track(name: AnalyticsEventName, screen?: string, { error_kind, id }: TrackOptions = {}): void {
    try {
      if (!isOn() || !oneOf(ANALYTICS_EVENT_NAMES, name)) return;
      const time = now();
      // Comes before the check for repeats: after a refused batch no timer is running, and even an
      // event that is then dropped sets the next try going.
      schedule();
      if (isTooSoon(name, time)) return;
      // Only a client error may bring its own id, and one that is no UUID is replaced by a new
      // one.
      const eventId = name === 'client_error' && id && UUID.test(id) ? id : randomUUID();
      if (!UUID.test(eventId)) return;
      prune();
      const event: AnalyticsEvent = { id: eventId, name, occurred_at: new Date(time).toISOString(), platform };
      if (name === 'screen_view') event.screen = oneOf<AnalyticsScreen>(ANALYTICS_SCREENS, screen) ?? 'other';
      const kind = name === 'client_error' && oneOf<AnalyticsErrorKind>(ANALYTICS_ERROR_KINDS, error_kind);
      if (kind) event.error_kind = kind;
      events = [...events, event].slice(-QUEUE_LIMIT);
      lastRecorded[name] = time;
      // The earlier call did nothing if the queue was still empty; now there is an event to wait
      // for.
      schedule();
    } catch {
      // Counting must never disturb what is counted.
    }
  }

  async function send(batch: AnalyticsBatch, token: string): Promise<boolean> {
    const control = new AbortController();
    const limit = setTimeout(() => control.abort(), SEND_LIMIT_MS);
    sending = control;
    try {
      // A yes that arrives after the abort counts as a no. The events then stay, unless a reset
      // removed them, and go out again under the same ids.
      return (await transport(batch, { token, signal: control.signal })) === true && !control.signal.aborted;
    } catch (error) {
      reportHandled(error);
      return false;
    } finally {
      clearTimeout(limit);
      sending = null;
    }
  }

  // Sends batch after batch until the queue is empty, one is refused or a reset intervenes; 100
  // events take two rounds of 50. The token is read afresh each round, so a renewed one is used
  // from the next batch on.
  async function sendAll(): Promise<void> {
    const mine = generation;
    while (isOn() && session && mine === generation) {
      prune();
      const batch = events.slice(0, BATCH_LIMIT);
      if (!batch.length) return;
      const sentAcquisition = acquisition;
      const accepted = await send(
        {
          ...(collectionMode ? { collection_mode: collectionMode } : { consent_version: 'product-analytics-v1' }),
          events: batch.map((event) => ({ ...event })),
          ...(sentAcquisition ? { acquisition: sentAcquisition } : {}),
        },
        session.token,
      );
      if (!accepted || mine !== generation) return;
      const sent = new Set(batch.map((event) => event.id));
      // Removed by id, not by position: `track` may have added events or pushed out old ones
      // during the sending.
      events = events.filter((event) => !sent.has(event.id));
      // Compared by reference, so an acquisition set during the sending is kept for the next
      // batch.
      if (acquisition === sentAcquisition) acquisition = undefined;
    }
  }

  function flush(): Promise<void> {
    clearTimer();
    // Callers share the round under way, so no two batches are sent at once and no event goes out
    // twice in parallel.
    if (flushing) return flushing;
    if (!isOn()) return Promise.resolve();
    const mine = generation;
    flushing = sendAll().finally(() => {
      flushing = null;
      // After a reset, events of the new session may have lost their timer to a `flush` that
      // merely joined the old round, so a new one is started.
      if (mine !== generation) schedule();
    });
    return flushing;
  }

  function setEnabled(value: boolean): void {
    enabled = value === true;
    if (!enabled) reset();
  }

  // A change of user also withdraws consent, so `setConsent` has to follow this call. A new scope
  // for the same user empties the queue but leaves consent as it is; a new token alone changes
  // nothing else.
  function setSession(next: AnalyticsSession | null): void {
    const valid = next?.identity && next.token ? next : null;
    const changedUser = valid?.identity !== session?.identity;
    if (changedUser || valid?.scope !== session?.scope) reset();
    if (changedUser) enabled = false;
    session = valid;
  }

  return {
    track,
    trackError: (kind: string, id?: string) => track('client_error', undefined, { error_kind: kind, id }),
    flush,
    setSession,
    setEnabled,
    setConsent: setEnabled,
    // Replaces what was set before, even with nothing. Both touches must pass the check, and they
    // wait for the next batch of events, since they start no sending themselves.
    setAcquisition(value: { first_touch?: unknown; last_touch?: unknown } | null | undefined): void {
      acquisition = undefined;
      if (!value || !isOn()) return;
      const first_touch = sanitizeAcquisitionTouch(value.first_touch);
      const last_touch = sanitizeAcquisitionTouch(value.last_touch);
      if (first_touch && last_touch) acquisition = { first_touch, last_touch };
    },
    dispose(): void {
      // Nothing sets this back, so a later session or consent cannot turn the queue on again.
      disposed = true;
      reset();
      session = null;
      enabled = false;
    },
  };
}
