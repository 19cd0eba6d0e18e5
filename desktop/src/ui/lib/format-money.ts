import { reportHandled } from '../../shared/report-handled';
import type { TaskBudget } from '../../shared/task-terms';

/** A price in the user's own notation; amounts that are no number are shown as they came. */
export function formatMoney(price: TaskBudget | null, locale?: string): string | null {
  if (!price) return null;
  const { amount, currency } = price;
  const value = Number(amount);
  if (Number.isFinite(value)) {
    try {
      const style = { style: 'currency', currency, currencyDisplay: 'narrowSymbol' } as const;
      return new Intl.NumberFormat(locale, style).format(value);
    } catch (error) {
      reportHandled(error);
    }
  }
  return `${currency} ${amount}`;
}
