/** One version of a task's terms, as every screen shows them. */
import { useId } from 'react';
import type { TaskTerms } from '../../../shared/task-terms';
import { formatMoney } from '../../lib/format-money';

const NOT_SPECIFIED = 'Not specified';

/**
 * A blank amount with the currency `EUR` gives `EUR`; the fallback text stands in where
 * `formatMoney` returns `null` or `undefined`.
 */
export function formatTaskBudget({ budget }: Pick<TaskTerms, 'budget'>): string {
  // A missing amount must not read like no charge.
  if (budget && !budget.amount.trim()) return budget.currency;
  return formatMoney(budget) ?? NOT_SPECIFIED;
}

/**
 * Missing and empty both read as not specified; text that isn't a plain year-month-day date, or
 * that names month 13, is shown as it was written.
 */
export function formatTermsDeadline(deadline: string | null | undefined): string {
  if (!deadline) return NOT_SPECIFIED;
  // The added time makes it midnight where the user is. A bare date would be read as UTC, and west
  // of it the first of a month would show as the last day of the month before.
  const date = /^\d{4}-\d{2}-\d{2}$/.test(deadline) ? new Date(`${deadline}T00:00:00`) : null;
  if (!date || Number.isNaN(date.getTime())) return deadline;
  return date.toLocaleDateString(undefined, { day: 'numeric', month: 'short', year: 'numeric' });
}

/**
 * Items are keyed by position, as two of them may read the same.
 */
function TaskBulletList({ title, items }: { title: string; items: string[] }) {
  // Comes before the early return, since hooks have to run in every render.
  const titleId = useId();
  if (items.length === 0) return null;
  return (
    <div>
      <p id={titleId} className="text-base text-ink-500">
        {title}
      </p>
      <ul aria-labelledby={titleId} className="mt-0.5 list-disc pl-4.5 marker:text-ink-400">
        {items.map((item, index) => (
          <li key={index} className="wrap-anywhere">
            {item}
          </li>
        ))}
      </ul>
    </div>
  );
}

interface TaskTermsViewProps {
  task: TaskTerms;
  /** What the money is called here: "Price" in a deal, "Budget" before there is one. */
  priceLabel: string;
}

export function TaskTermsView({ task, priceLabel }: TaskTermsViewProps) {
  const price = formatTaskBudget(task);
  // Goes behind a price that doesn't name it: `$50` gets `USD`, a price with `USD` in it gets
  // nothing. Without a budget it is empty, and as every string includes the empty one, no unit
  // appears beside the fallback text.
  const currency = task.budget?.currency.toUpperCase() ?? '';
  return (
    <div className="flex flex-col gap-3">
      <p className="font-medium wrap-anywhere text-ink-900">{task.title}</p>
      <dl className="grid grid-cols-3 gap-3">
        {[
          { label: priceLabel, value: price, unit: price.includes(currency) ? '' : currency },
          { label: 'Delivery', value: formatTermsDeadline(task.delivery_deadline) },
          { label: 'Category', value: task.service_category || NOT_SPECIFIED },
        ].map(({ label, value, unit }) => (
          <div key={label} className="min-w-0">
            <dt className="text-base text-ink-500">{label}</dt>
            <dd className="font-medium wrap-anywhere text-ink-900 tabular-nums">
              {value}
              {/* "$" alone is the money of many countries. */}
              {unit && <span className="ml-1 text-base font-normal text-ink-500">{unit}</span>}
            </dd>
          </div>
        ))}
      </dl>
      {task.description && (
        <div>
          <p className="text-base text-ink-500">Description</p>
          <p className="mt-0.5 wrap-anywhere whitespace-pre-line">{task.description}</p>
        </div>
      )}
      <TaskBulletList title="Deliverables" items={task.deliverables} />
      <TaskBulletList title="Acceptance criteria" items={task.acceptance_criteria} />
      <TaskBulletList title="Attachments" items={task.attachment_refs} />
    </div>
  );
}
