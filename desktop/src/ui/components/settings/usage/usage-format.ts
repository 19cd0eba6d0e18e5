/** Figures of the models' use as the page and the exported file show them. */
import { own } from '../../../../shared/values';

/**
 * The default stands in for an absent figure, as the fields of a partial summary may be; it covers
 * undefined but not null.
 */
export const formatUsd = (amount = 0): string => `$${amount.toFixed(2)}`;
export const formatWholeNumber = (count = 0): string => count.toLocaleString();
/**
 * Takes a share from 0 to 1, so 0.256 becomes "25.6%".
 */
export const formatCacheHitRate = (share = 0): string => `${(share * 100).toFixed(1)}%`;

/**
 * The larger unit is tested first; 12,345 falls through to thousands and gives "12.3K", while 999
 * stays as it is.
 */
export function formatTokenVolume(count = 0): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`;
  return count >= 1000 ? `${(count / 1000).toFixed(1)}K` : String(count);
}

export const formatLatency = (ms: number): string => (ms < 1000 ? `${ms} ms` : `${(ms / 1000).toFixed(1)} s`);

/** Single calls cost fractions of a cent. */
export const formatCallCost = (usd: number): string => (usd > 0 && usd < 0.0001 ? '<$0.0001' : `$${usd.toFixed(4)}`);

/**
 * An unreadable time must be caught before formatting, which would otherwise print "Invalid Date".
 * The language is fixed, but the time zone is that of the machine.
 */
const inEnglish = (time: string, options: Intl.DateTimeFormatOptions): string => {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? '—' : date.toLocaleString('en-US', options);
};
const day = { month: 'short', day: 'numeric' } as const;
const clock = { hour: 'numeric', minute: '2-digit' } as const;

export const formatCallTime = (time: string): string => inEnglish(time, { ...day, ...clock, second: '2-digit' });

/**
 * Compares local calendar days, not spans of 24 hours: at 00:10 a time twenty minutes earlier is
 * already "Yesterday". An unreadable time matches neither day and ends as a dash.
 */
export function formatUsageLastActive(time: string): string {
  const yesterday = new Date();
  yesterday.setDate(yesterday.getDate() - 1);
  const date = new Date(time).toDateString();
  if (date === new Date().toDateString()) return `Today ${inEnglish(time, clock)}`;
  return date === yesterday.toDateString() ? `Yesterday ${inEnglish(time, clock)}` : inEnglish(time, day);
}

/**
 * 'maker/large' gives 'large'. An id that ends in a slash has an empty last part, so the whole id
 * is shown instead.
 */
export const modelBaseName = (id: string): string => id.split('/').at(-1) || id;

const PROVIDER_NAMES = { anthropic: 'Anthropic', google: 'Google', openai: 'OpenAI', openrouter: 'OpenRouter' };

/**
 * The lookup ignores case; a provider without an entry appears just as it was sent.
 */
export const usageProviderLabel = (provider: string | null | undefined): string =>
  provider ? (own(PROVIDER_NAMES, provider.toLowerCase()) ?? provider) : '—';

export const usageTypeLabel = (sourceType: string): string => (sourceType === 'platform' ? 'Credits' : 'BYOK');
