import { useEffect, useState } from 'react';
import { errorText } from '../../../../shared/error-text';
import { reportHandled } from '../../../../shared/report-handled';
import type { AdHocFileTab } from '../../../store/usePanelStore';
import { Button } from '../../shared/Button';
import { EmptyState } from '../../shared/EmptyState';
import { CentredSpinner } from '../CentredSpinner';
import { useFileBytes } from '../file-data';
import { ViewerNotice } from '../ViewerNotice';
import { SheetTable } from './SheetTable';
import { readWorkbook, type Sheet } from './workbook';

interface Reading {
  of: Uint8Array | null;
  sheets?: Sheet[];
  error?: string;
}

export function XlsxViewer({ tab }: { tab: AdHocFileTab }) {
  const bytes = useFileBytes(tab);
  const [reading, setReading] = useState<Reading>({ of: null });
  const [selected, setSelected] = useState('');
  useEffect(() => {
    if (!bytes) return;
    const stop = new AbortController();
    readWorkbook(bytes, stop.signal).then(
      (sheets) => setReading({ of: bytes, sheets }),
      (error: unknown) => {
        reportHandled(error, 'desktop/src/ui/components/viewer/XlsxViewer:1');
        setReading({ of: bytes, error: errorText(error, tab.path) });
      },
    );
    return () => stop.abort();
  }, [bytes, tab.path]);

  const { sheets, error } = reading.of === bytes ? reading : ({} as Reading);
  if (!bytes || error) return <ViewerNotice title="Failed to load spreadsheet" detail={error || tab.path} />;
  if (!sheets) return <CentredSpinner />;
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
