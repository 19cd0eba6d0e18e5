import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useRef, useState } from 'react';
import { reportHandled } from '../../../../shared/report-handled';
import { ScrollRegion } from '../../shared/ScrollRegion';
import { Spinner } from '../../shared/Spinner';

interface PdfPageProps {
  /** Null while it is being read. */
  document: PDFDocumentProxy | null;
  page: number;
  /** 1 fits the page into the width of the view. */
  scale: number;
  title: string;
}

const MARGIN = 12;
/** Browsers draw nothing on a canvas that is much larger. */
const MOST_PIXELS = 2 ** 25;

export function PdfPage({ document: pdf, page, scale, title }: PdfPageProps) {
  const view = useRef<HTMLElement>(null);
  const place = useRef<HTMLDivElement>(null);
  const width = useWidth(view);

  useEffect(() => {
    if (!pdf || !width) return;
    const stop = new AbortController();
    draw(pdf, page, (width - 2 * MARGIN) * scale, stop.signal).then(
      (canvas) => canvas && place.current?.replaceChildren(canvas),
      (error: unknown) => {
        if (stop.signal.aborted) return;
        reportHandled(error);
        // In place of the page before it, which would be taken for this one.
        place.current?.replaceChildren('This page could not be shown');
      },
    );
    return () => stop.abort();
  }, [pdf, page, scale, width]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another page is read from its top
  useEffect(() => {
    view.current?.scrollTo(0, 0);
  }, [page]);

  return (
    <ScrollRegion ref={view} label={`${title}, page ${page}`} className="relative min-h-0 flex-1 bg-surface-secondary">
      {!pdf && <Spinner size={18} className="absolute inset-0 m-auto text-ink-500" />}
      <div ref={place} className="mx-auto w-max" style={{ padding: MARGIN }} />
    </ScrollRegion>
  );
}

function useWidth(view: React.RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0);
  useEffect(() => {
    const element = view.current!;
    const observer = new ResizeObserver(() => setWidth(element.clientWidth));
    observer.observe(element);
    return () => observer.disconnect();
  }, [view]);
  return width;
}

/** The page on a canvas of its own, so that the one in view stays until it is done. */
async function draw(
  pdf: PDFDocumentProxy,
  pageNumber: number,
  width: number,
  signal: AbortSignal,
): Promise<HTMLCanvasElement | null> {
  const page = await pdf.getPage(pageNumber);
  if (signal.aborted) return null;
  const natural = page.getViewport({ scale: 1 });
  const height = (width * natural.height) / natural.width;
  const density = Math.min(devicePixelRatio, Math.sqrt(MOST_PIXELS / (width * height)));
  const viewport = page.getViewport({ scale: (width / natural.width) * density });
  const canvas = document.createElement('canvas');
  canvas.width = Math.floor(viewport.width);
  canvas.height = Math.floor(viewport.height);
  canvas.style.width = `${width}px`;
  canvas.className = 'block bg-white shadow-float';
  const rendering = page.render({ canvas, viewport });
  signal.addEventListener('abort', () => rendering.cancel());
  await rendering.promise;
  return canvas;
}
