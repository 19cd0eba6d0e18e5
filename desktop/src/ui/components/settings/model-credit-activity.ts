/** What has lately been added to the credit that pays for the platform's models. No page shows it yet. */
import { useReading } from '../../lib/useReading';
import { apiJson } from '../../services/api-client';

/**
 * One addition to the credit; the amount is in dollars, not cents.
 */
export interface ModelCreditTransaction {
  id: string;
  created_at: string;
  type: string;
  description?: string | null;
  amount_usd: number;
}

const fetchCreditTransactions = (signal: AbortSignal): Promise<ModelCreditTransaction[]> =>
  apiJson('/api/billing/credits/transactions?limit=20&additions_only=true', { signal });

export const useModelCreditActivity = () => useReading(fetchCreditTransactions, 'Could not load credit activity');

/**
 * The language is fixed but no time zone is given, so the day is that of the user's own zone, as
 * in "Mar 5, 2025".
 */
export const formatCreditActivityDate = (time: string): string =>
  new Date(time).toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' });

/**
 * The plus sign is fixed because the request asks for additions only: 5 becomes "+$5.00".
 */
export const formatCreditActivityAmount = (usd: number): string => `+$${usd.toFixed(2)}`;

/**
 * The two known types keep their wording even if a description came along. Otherwise the
 * description counts, and where it is null or empty the type itself: "promo_credit" reads "promo
 * credit".
 */
export function creditActivityLabel({ type, description }: ModelCreditTransaction): string {
  if (type === 'topup') return 'Top-up credits';
  if (type === 'welcome_grant') return 'Welcome credits';
  return description || type.replaceAll('_', ' ');
}
