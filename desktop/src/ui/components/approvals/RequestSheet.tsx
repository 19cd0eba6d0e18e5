import { type ReactNode, useId } from 'react';
import { MessageBox } from '../shared/MessageBox';
import { ScrollRegion } from '../shared/ScrollRegion';
import { useStrayClickGuard } from '../shared/useStrayClickGuard';

interface RequestSheetProps {
  title: string;
  children: ReactNode;
  /** What the user should know before they answer. */
  note: string;
  /** Why the last answer did not go through. */
  error: string;
  /** The answers. */
  footer: ReactNode;
}

/** One request. Its note and its answers stay in sight, whatever the asking program has written. */
export function RequestSheet({ title, children, note, error, footer }: RequestSheetProps) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} onClickCapture={useStrayClickGuard()} className="flex min-h-0 flex-col gap-4">
      <ScrollRegion label="Request" className="fade-rest -mx-5 flex min-h-0 flex-col gap-3 px-5">
        <h3 id={titleId} className="pr-8 text-lg font-semibold wrap-anywhere text-ink-900">
          {title}
        </h3>
        {children}
      </ScrollRegion>
      <p className="text-ink-500">{note}</p>
      {error && <MessageBox tone="error">{error}</MessageBox>}
      {footer}
    </section>
  );
}

interface DetailsProps {
  title?: string;
  /** Rows without a value are left out. */
  rows: [label: string, value: ReactNode][];
}

/** Who asks, from where and what for. */
export const Details = ({ title, rows }: DetailsProps) => (
  <div className="flex flex-col gap-1">
    {title && <h4 className="text-sm font-medium text-ink-500">{title}</h4>}
    <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-4 gap-y-0.5 rounded-lg border border-line px-3 py-2">
      {rows.map(
        ([label, value]) =>
          value && (
            <div key={label} className="contents">
              <dt className="text-ink-500">{label}</dt>
              <dd className="wrap-anywhere text-ink-800">{value}</dd>
            </div>
          ),
      )}
    </dl>
  </div>
);
