import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useState } from 'react';
import { errorText } from '../../../../shared/error-text';
import { reportHandled } from '../../../../shared/report-handled';
import type { AdHocFileTab } from '../../../store/usePanelStore';
import { useFileBytes } from '../file-data';
import { ViewerNotice } from '../ViewerNotice';
import { ToolbarButton, ViewerToolbar, ZoomButtons } from '../ViewerToolbar';
import { PdfPage } from './PdfPage';
import { openPdf } from './pdf-library';

const STEP = 0.25;

export function PdfViewer({ tab }: { tab: AdHocFileTab }) {
  const { path, title } = tab;
  const bytes = useFileBytes(tab);
  const { document, error } = usePdf(bytes);
  const [page, setPage] = useState(1);
  const [scale, setScale] = useState(1);
  const pageCount = document?.numPages ?? 0;
  const shown = Math.max(1, Math.min(page, pageCount));
  if (!bytes || error !== null) return <ViewerNotice title="Failed to load PDF" detail={error || path} />;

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

function usePdf(bytes: Uint8Array | null): { document: PDFDocumentProxy | null; error: string | null } {
  const [result, setResult] = useState<{
    of: Uint8Array | null;
    document: PDFDocumentProxy | null;
    error: string | null;
  }>({
    of: null,
    document: null,
    error: null,
  });
  useEffect(() => {
    if (!bytes) return;
    let isCurrent = true;
    const task = openPdf(bytes.slice());
    task.promise.then(
      (document) => isCurrent && setResult({ of: bytes, document, error: null }),
      (error: unknown) => {
        if (!isCurrent) return;
        reportHandled(error, 'desktop/src/ui/components/viewer/PdfViewer:1');
        setResult({ of: bytes, document: null, error: errorText(error, '') });
      },
    );
    return () => {
      isCurrent = false;
      void task.destroy();
    };
  }, [bytes]);
  return result.of === bytes ? result : { document: null, error: null };
}
