/*
 * Shows a PDF one page at a time under a toolbar for zoom and paging. The file's bytes go through
 * usePdf to become a document, which PdfPage draws; until then PdfPage gets null and the page
 * count is 0.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useCallback, useState } from 'react';
import { useReading } from '../../../lib/useReading';
import type { AdHocFileTab } from '../../../store/usePanelStore';
import { useFileBytes } from '../file-data';
import { ViewerNotice } from '../ViewerNotice';
import { ToolbarButton, ViewerToolbar, ZoomButtons } from '../ViewerToolbar';
import { PdfPage } from './PdfPage';
import { openPdf } from './pdf-library';

/**
 * Also the smallest scale: from 1, three clicks reach 0.25, and eight the other way reach 3.
 */
const STEP = 0.25;

export function PdfViewer({ tab }: { tab: AdHocFileTab }) {
  const { path, title } = tab;
  const bytes = useFileBytes(tab);
  const { document, error } = usePdf(bytes);
  const [page, setPage] = useState(1);
  const [scale, setScale] = useState(1);
  const pageCount = document?.numPages ?? 0;
  // Page 7 of a document that now has 3 pages becomes 3, and a count of 0 still gives 1. Both
  // buttons count from this number, not from the stored one.
  const shown = Math.max(1, Math.min(page, pageCount));
  if (!bytes || error !== undefined) return <ViewerNotice title="Failed to load PDF" detail={error || path} />;

  return (
    <div className="flex size-full flex-col">
      <ViewerToolbar>
        <ZoomButtons
          zoom={scale}
          onOut={() => setScale(Math.max(STEP, scale - STEP))}
          onIn={() => setScale(Math.min(3, scale + STEP))}
        />
        <span className="mx-1 h-4 border-l border-line" />
        <ToolbarButton disabled={shown === 1} onClick={() => setPage(shown - 1)}>
          Prev
        </ToolbarButton>
        <span>
          {shown} / {pageCount}
        </span>
        <ToolbarButton disabled={shown >= pageCount} onClick={() => setPage(shown + 1)}>
          Next
        </ToolbarButton>
      </ViewerToolbar>
      <PdfPage document={document} page={shown} scale={scale} title={title} />
    </div>
  );
}

function usePdf(bytes: Uint8Array | null): { document: PDFDocumentProxy | null; error?: string } {
  const read = useCallback(
    (signal: AbortSignal) => {
      // openPdf takes over what it is given, so it gets a copy and the tab's bytes stay usable for
      // another reading.
      const task = openPdf(bytes!.slice());
      signal.addEventListener('abort', () => void task.destroy());
      return task.promise;
    },
    [bytes],
  );
  // Without bytes no reader is passed on, which is why the reader may count on them.
  const { value = null, error } = useReading(bytes && read, '');
  return { document: value, error };
}
