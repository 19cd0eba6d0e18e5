/*
 * Shows the totals of the chosen period and below them the threads and models that cost the most.
 * One reading supplies all of it, so switching between the two rankings needs no further request.
 * Summary and Breakdown only lay out that overview, and both rankings go through the same generic
 * Ranking, which is told by functions how to name and describe an entry.
 */
import { type ReactNode, useCallback, useState } from 'react';
import { useReading } from '../../../lib/useReading';
import { EmptyState } from '../../shared/EmptyState';
import { Loaded } from '../../shared/Loaded';
import { SettingsSubsectionTitle } from '../../shared/SettingsSubsectionTitle';
import { Tabs } from '../../shared/Tabs';
import {
  formatCacheHitRate,
  formatTokenVolume,
  formatUsageLastActive,
  formatUsd,
  formatWholeNumber,
} from './usage-format';
import { fetchUsageOverview, type UsageOverview } from './usage-records';

interface UsageFiguresProps {
  /** Nothing for all time. */
  since: string | undefined;
  /** "Last 7 days" */
  title: string;
  onOpenThread: (threadId: string) => void;
}

export function UsageFigures({ since, title, onOpenThread }: UsageFiguresProps) {
  // Changes only with the period; the title is left out because it has no part in the request.
  const read = useCallback((signal: AbortSignal) => fetchUsageOverview(since, signal), [since]);
  const reading = useReading(read, 'Could not load usage');
  return (
    <Loaded reading={reading} loading="Loading..." failed="Could not load usage">
      {(overview) => (
        <div className="flex flex-col gap-8">
          <Summary title={title} summary={overview.summary} />
          <Breakdown overview={overview} onOpenThread={onOpenThread} />
        </div>
      )}
    </Loaded>
  );
}

/**
 * With no summary in the overview the empty default keeps the section standing, and each formatter
 * is handed undefined.
 */
function Summary({ title, summary = {} }: { title: string; summary: UsageOverview['summary'] }) {
  // The order counts: the styling sets off whichever row is first, here the total spend. The
  // labels also serve as keys, so no two may be the same.
  const rows = [
    ['Total spend', formatUsd(summary.total_spend_usd)],
    ['Requests', formatWholeNumber(summary.request_count)],
    ['Token volume', formatTokenVolume(summary.token_volume)],
    ['Cache hit rate', formatCacheHitRate(summary.cache_hit_rate)],
    ['Blend $/1M', formatUsd(summary.blended_cost_per_million)],
  ];
  return (
    <section>
      <SettingsSubsectionTitle>{title}</SettingsSubsectionTitle>
      <p className="mb-3 text-sm text-ink-500">Model request volume, efficiency, and spend for the selected period.</p>
      <dl className="divide-y divide-line border-y border-line">
        {rows.map(([label, value]) => (
          <div key={label} className="flex justify-between gap-4 py-2.5 first:font-semibold first:text-ink-900">
            <dt>{label}</dt>
            <dd className="tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

/**
 * Thanks to "as const" the ids are literal types, so the tab chosen in Breakdown can only be one
 * of those listed here.
 */
const BREAKDOWNS = [
  { id: 'threads', label: 'Top threads', description: 'Conversations with the highest model spend.' },
  { id: 'models', label: 'Top models', description: 'Models with the highest spend across your requests.' },
] as const;

interface BreakdownProps extends Pick<UsageFiguresProps, 'onOpenThread'> {
  overview: UsageOverview;
}

/**
 * A ranking that is missing from the overview is treated as an empty one and shows its own
 * message. Only threads can be opened; models are given no onOpen.
 */
function Breakdown({ overview: { top_threads = [], top_models = [] }, onOpenThread }: BreakdownProps) {
  const [kind, setKind] = useState<(typeof BREAKDOWNS)[number]['id']>('threads');
  return (
    <section>
      <SettingsSubsectionTitle>Breakdown</SettingsSubsectionTitle>
      <Tabs label="Usage breakdown" tabs={BREAKDOWNS} current={kind} onChange={setKind} className="gap-2">
        <p className="mb-3 text-sm text-ink-500">{BREAKDOWNS.find(({ id }) => id === kind)?.description}</p>
        {kind === 'threads' ? (
          <Ranking
            entries={top_threads}
            keyOf={({ thread_id }) => thread_id}
            titleOf={({ thread_title }) => thread_title || 'Conversation'}
            lastOf={({ last_active }) => formatUsageLastActive(last_active)}
            onOpen={({ thread_id }) => onOpenThread(thread_id)}
            empty="No thread usage recorded yet."
          />
        ) : (
          <Ranking
            entries={top_models}
            keyOf={({ model_id }) => model_id}
            titleOf={({ model_id }) => model_id}
            lastOf={({ cache_hit_rate }) => `${formatCacheHitRate(cache_hit_rate)} cache`}
            empty="No model usage recorded yet."
          />
        )}
      </Tabs>
    </section>
  );
}

/**
 * The functions keep Ranking free of the field names in which threads and models differ. What they
 * share, spend, requests and tokens, it reads by itself.
 */
interface RankingProps<Entry> {
  entries: readonly Entry[];
  /**
   * Has to be unique within the list, as React tells the rows apart by it.
   */
  keyOf: (entry: Entry) => string;
  titleOf: (entry: Entry) => string;
  /**
   * The last part of the second line: when a thread was last active, or a model's cache hit rate.
   */
  lastOf: (entry: Entry) => string;
  /**
   * Where it is missing the rows are plain blocks instead of buttons, so nothing looks clickable
   * that isn't.
   */
  onOpen?: (entry: Entry) => void;
  empty: string;
}

/** Each entry with a bar behind it: its spend against the largest one. */
function Ranking<Entry extends { total_spend_usd: number; request_count: number; token_volume: number }>(
  props: RankingProps<Entry>,
) {
  const { entries, keyOf, titleOf, lastOf, onOpen, empty } = props;
  // The 0 keeps the result finite for an empty list, where Math.max alone would give -Infinity.
  const largest = Math.max(0, ...entries.map((entry) => entry.total_spend_usd));
  if (!entries.length) return <EmptyState title={empty} />;
  // With a largest spend of 8, an entry of 2 gets a bar of 25%. One of 0.04 would get 0.5% and is
  // raised to 2% so it can still be seen. If nothing was spent the width is 0, which also avoids
  // dividing by zero. The texts are positioned too, as the bar would otherwise be painted over
  // them.
  const content = (entry: Entry): ReactNode => (
    <>
      <span
        aria-hidden="true"
        className="absolute inset-y-0 left-0 rounded-md bg-accent/10"
        style={{ width: largest > 0 ? `${Math.max(2, (entry.total_spend_usd / largest) * 100)}%` : 0 }}
      />
      <span className="relative flex justify-between gap-4 font-medium text-ink-800">
        <span className="truncate">{titleOf(entry)}</span>
        <span className="tabular-nums">{formatUsd(entry.total_spend_usd)}</span>
      </span>
      <span className="relative block text-sm text-ink-600">
        {formatWholeNumber(entry.request_count)} {entry.request_count === 1 ? 'request' : 'requests'} ·{' '}
        {formatTokenVolume(entry.token_volume)} tokens · {lastOf(entry)}
      </span>
    </>
  );
  // The row has to be "relative": the bar is placed absolutely and measures its height and its
  // percentage against it.
  const look = 'relative block w-full rounded-md px-3 py-2 text-left';
  return (
    <ul className="flex flex-col gap-1.5">
      {entries.map((entry) => (
        <li key={keyOf(entry)}>
          {onOpen ? (
            <button type="button" onClick={() => onOpen(entry)} className={`${look} hover:bg-surface-secondary`}>
              {content(entry)}
            </button>
          ) : (
            <div className={look}>{content(entry)}</div>
          )}
        </li>
      ))}
    </ul>
  );
}
