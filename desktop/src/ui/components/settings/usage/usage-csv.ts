import {
  formatCallCost,
  formatCallTime,
  formatLatency,
  modelBaseName,
  usageProviderLabel,
  usageTypeLabel,
} from './usage-format';
import type { UsageCall } from './usage-records';

export const USAGE_CSV_COLUMNS = [
  'Date',
  'Model',
  'Provider',
  'Usage Type',
  'Input',
  'Cache',
  'Output',
  'Latency',
  'Cost',
  'Thread',
];

/** A spreadsheet would run a text that begins like a formula; the apostrophe keeps it a text. */
export function csvCell(value: string | number): string {
  const text = typeof value === 'string' && /^\s*[=+\-@]/.test(value) ? `'${value}` : String(value);
  return `"${text.replaceAll('"', '""')}"`;
}

export function usageCsv(calls: readonly UsageCall[]): string {
  const rows = calls.map((call) => [
    formatCallTime(call.completed_at),
    modelBaseName(call.model_id),
    usageProviderLabel(call.provider),
    usageTypeLabel(call.source_type),
    call.input_tokens,
    call.cache_read_tokens,
    call.output_tokens,
    formatLatency(call.duration_ms),
    formatCallCost(call.cost_usd),
    call.thread_title || 'Conversation',
  ]);
  // The mark at the beginning tells spreadsheets that it is UTF-8.
  return `\uFEFF${[USAGE_CSV_COLUMNS, ...rows].map((row) => `${row.map(csvCell).join(',')}\n`).join('')}`;
}
