/*
 * Shows a spreadsheet file: its bytes are decoded from the tab, read into sheets by a worker, and
 * the chosen sheet is drawn as a table. A row of buttons to switch sheets appears when there are
 * several. Failure, waiting and an empty sheet each have a view of their own.
 */
import { useCallback, useState } from 'react';
import { useReading } from '../../../lib/useReading';
import type { AdHocFileTab } from '../../../store/usePanelStore';
import { Button } from '../../shared/Button';
import { EmptyState } from '../../shared/EmptyState';
import { CentredSpinner } from '../CentredSpinner';
import { useFileBytes } from '../file-data';
import { ViewerNotice } from '../ViewerNotice';
import { SheetTable } from './SheetTable';
import { readWorkbook } from './workbook';

export function XlsxViewer({ tab }: { tab: AdHocFileTab }) {
  const bytes = useFileBytes(tab);
  const [selected, setSelected] = useState('');
  // The bytes are surely there when this runs, since it is handed on only if they are. It changes
  // only with them.
  const read = useCallback((signal: AbortSignal) => readWorkbook(bytes!, signal), [bytes]);
  const { value: sheets, error } = useReading(bytes && read, tab.path);
  // Without bytes there is no error to tell, so the path stands in as the detail.
  if (!bytes || error) return <ViewerNotice title="Failed to load spreadsheet" detail={error || tab.path} />;
  if (!sheets) return <CentredSpinner />;
  // Falls back to the first sheet while no name in the workbook matches; a workbook without sheets
  // leaves it undefined and ends in the empty state.
  const sheet = sheets.find(({ name }) => name === selected) ?? sheets[0];
  return (
    <div className="flex size-full flex-col">
      {sheets.length > 1 && (
        <div className="flex flex-none gap-0.5 overflow-x-auto border-b border-line px-2 py-1.5 [scrollbar-width:none]">
          {sheets.map(({ name }) => (
            <Button
              key={name}
              variant="ghost"
              size="sm"
              aria-pressed={name === sheet?.name}
              onClick={() => setSelected(name)}
              className="h-6 flex-none px-2 aria-pressed:bg-surface-tertiary aria-pressed:text-ink-900"
            >
              {name}
            </Button>
          ))}
        </div>
      )}
      {sheet?.rows.length ? (
        <SheetTable key={sheet.name} name={sheet.name} rows={sheet.rows} />
      ) : (
        <EmptyState fill title="Empty sheet" />
      )}
    </div>
  );
}
