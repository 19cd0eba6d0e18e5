/*
 * Shows the calls of the chosen period as a table with pages and exports the page in view as CSV.
 * The period comes from the parent, the page number is kept here, and both together determine what
 * is read. While another page of the same period loads, the one before stands in for it, but it
 * can't be exported.
 */
import { useCallback, useState } from 'react';
import { errorText } from '../../../../shared/error-text';
import { reportHandled } from '../../../../shared/report-handled';
import { useReading } from '../../../lib/useReading';
import { saveTextDownload } from '../../../services/save-text';
import { Button } from '../../shared/Button';
import { EmptyState } from '../../shared/EmptyState';
import { Loaded } from '../../shared/Loaded';
import { MessageBox } from '../../shared/MessageBox';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { Pagination } from '../../shared/Pagination';
import { Table } from '../../shared/Table';
import { USAGE_CSV_COLUMNS, usageCsv } from './usage-csv';
import {
  formatCallCost,
  formatCallTime,
  formatLatency,
  formatWholeNumber,
  modelBaseName,
  usageProviderLabel,
  usageTypeLabel,
} from './usage-format';
import { fetchUsageCalls, type UsageCall, type UsageCallPage } from './usage-records';

interface UsageCallsTableProps {
  /** Nothing for all time. */
  since: string | undefined;
  onOpenThread: (threadId: string) => void;
}

/**
 * These have to match titles in USAGE_CSV_COLUMNS letter by letter, or the column isn't treated as
 * a number.
 */
const NUMBERS = ['Input', 'Cache', 'Output', 'Latency', 'Cost'];
/**
 * The table takes its titles from the export, so both name their columns alike.
 */
const COLUMNS = USAGE_CSV_COLUMNS.map((title) => ({ title, isNumber: NUMBERS.includes(title) }));

/** Every call of a model, page by page. */
export function UsageCallsTable({ since, onOpenThread }: UsageCallsTableProps) {
  // The page is stored with the period it was chosen in. If the user is on page 4 and the period
  // changes, the two no longer match and the page is 1 in that very render, so page 4 of the new
  // period is never asked for.
  const [chosen, setChosen] = useState({ page: 1, since });
  const page = chosen.since === since ? chosen.page : 1;
  // Remains the same function until the period or the page changes.
  const read = useCallback((signal: AbortSignal) => fetchUsageCalls(since, page, signal), [since, page]);
  const reading = useReading(read, 'Could not load API calls');

  // The page before stays, dimmed, until the next one is there: nothing jumps, and the way on keeps the focus.
  const [last, setLast] = useState<{ since: string | undefined; calls: UsageCallPage }>();
  // Setting state while rendering makes React render again at once. The comparison ends that: in
  // the next pass the kept page is the one just read.
  if (reading.value && reading.value !== last?.calls) setLast({ since, calls: reading.value });
  const before = last?.since === since ? last?.calls : undefined;
  const value = reading.value ?? (reading.isLoading ? before : undefined);

  const { exportCalls, isExporting, exportError } = useExport();
  // Taken from the current reading alone, so the exported rows belong to the page named in the
  // file.
  const calls = reading.value?.items ?? [];
  const pageCount = (reading.value ?? before)?.total_pages ?? 0;
  return (
    <div className="flex flex-col gap-2">
      {(calls.length > 0 || pageCount > 1) && (
        <div className="flex flex-wrap items-center justify-end gap-2">
          <Button
            variant="secondary"
            size="sm"
            disabled={isExporting || !calls.length}
            onClick={() => void exportCalls(calls, page)}
          >
            Export
          </Button>
          <Pagination
            label="API calls pagination"
            current={page}
            count={pageCount}
            onChange={(next) => setChosen({ page: next, since })}
          />
        </div>
      )}
      {exportError && <MessageBox tone="error">{exportError}</MessageBox>}
      <Loaded reading={{ ...reading, value }} loading="Loading API calls..." failed="Could not load API calls">
        {({ items = [] }) =>
          items.length ? (
            <div aria-busy={!reading.value} className={mergeClassNames(!reading.value && 'opacity-50')}>
              <Table
                label="API calls"
                columns={COLUMNS}
                rows={items}
                keyOf={({ call_id }) => call_id}
                cellsOf={(call) => cellsOf(call, onOpenThread)}
                className="min-w-285"
              />
            </div>
          ) : (
            <EmptyState title="No API calls recorded in the selected period." />
          )
        }
      </Loaded>
    </div>
  );
}

/**
 * The cells are matched to the columns by position, so a change in their order has to be made in
 * both.
 */
const cellsOf = (call: UsageCall, onOpenThread: UsageCallsTableProps['onOpenThread']) => [
  formatCallTime(call.completed_at),
  modelBaseName(call.model_id),
  usageProviderLabel(call.provider),
  usageTypeLabel(call.source_type),
  formatWholeNumber(call.input_tokens),
  formatWholeNumber(call.cache_read_tokens),
  formatWholeNumber(call.output_tokens),
  formatLatency(call.duration_ms),
  formatCallCost(call.cost_usd),
  <Button
    key="open"
    variant="ghost"
    size="sm"
    aria-label={`Open ${call.thread_title || 'thread'}`}
    onClick={() => onOpenThread(call.thread_id)}
  >
    Open
  </Button>,
];

/**
 * Exports the calls it is given without fetching more. A failure ends as text in exportError, so
 * the busy state is reset either way, and the next attempt clears that text.
 */
function useExport() {
  const [isExporting, setExporting] = useState(false);
  const [exportError, setExportError] = useState('');
  const exportCalls = async (calls: readonly UsageCall[], page: number) => {
    setExporting(true);
    setExportError('');
    try {
      // The day is taken in UTC, so near midnight it can differ from the user's own:
      // "kavu-api-calls-page-2-2025-03-05.csv".
      const name = `kavu-api-calls-page-${page}-${new Date().toISOString().slice(0, 10)}.csv`;
      await saveTextDownload(usageCsv(calls), name, 'text/csv;charset=utf-8');
    } catch (error) {
      reportHandled(error);
      setExportError(errorText(error, 'Could not export API calls'));
    }
    setExporting(false);
  };
  return { exportCalls, isExporting, exportError };
}
