/*
 * Draws a label with an optional body beneath it, in colours that follow the tone. Line breaks in
 * the body are kept, and an empty body leaves no paragraph behind.
 */
import { mergeClassNames } from '../../shared/mergeClassNames';

interface NoticeCardProps {
  label: string;
  body?: string;
  tone?: 'muted' | 'error';
}

/** A short word about something that happened, with its details below. */
export function NoticeCard({ label, body, tone = 'muted' }: NoticeCardProps) {
  return (
    <div
      className={mergeClassNames(
        'rounded-lg border px-3 py-2',
        tone === 'error' ? 'border-brand/40 text-error' : 'border-line bg-panel-card text-ink-600',
      )}
    >
      <p className="text-base font-medium">{label}</p>
      {body && <p className="mt-1 text-sm wrap-anywhere whitespace-pre-wrap">{body}</p>}
    </div>
  );
}
