import { parseAsync, renderDocument } from 'docx-preview';
import { useEffect, useState } from 'react';
import { errorText } from '../../../../shared/error-text';
import { reportHandled } from '../../../../shared/report-handled';
import { type AdHocFileTab, usePanelStore } from '../../../store/usePanelStore';
import { CentredSpinner } from '../CentredSpinner';
import { useFileBytes } from '../file-data';
import { linkTarget } from '../markdown/link-target';
import { ViewerNotice } from '../ViewerNotice';
import emptyFrame from './frame.html?raw';

const OPTIONS: Parameters<typeof parseAsync>[1] = {
  className: 'docx-viewer-content',
  // HTML within the file would get a frame of the application's own origin.
  renderAltChunks: false,
  useBase64URL: true,
};

/**
 * The file's styles are a stranger's: they act in a frame of their own, which runs no scripts and loads nothing from
 * outside.
 */
export function DocxViewer({ tab }: { tab: AdHocFileTab }) {
  const bytes = useFileBytes(tab);
  const [frame, setFrame] = useState<HTMLIFrameElement | null>(null);
  const [shown, setShown] = useState<{ of: Uint8Array | null; error?: string }>({ of: null });
  useEffect(() => {
    // The frame goes with a failed document; the next one brings another.
    if (!bytes || !frame?.isConnected) return;
    let isCurrent = true;
    parseAsync(bytes, OPTIONS)
      .then((document) => renderDocument(document, OPTIONS))
      .then((nodes) => {
        if (!isCurrent) return;
        const { body } = frame.contentDocument!;
        body.replaceChildren(...nodes);
        for (const link of body.querySelectorAll('a')) if (!isSafe(link)) link.removeAttribute('href');
        setShown({ of: bytes });
      })
      .catch((error: unknown) => {
        reportHandled(error, 'desktop/src/ui/components/viewer/DocxViewer:1');
        if (isCurrent) setShown({ of: bytes, error: errorText(error, tab.path) });
      });
    return () => {
      isCurrent = false;
    };
  }, [bytes, frame, tab.path]);

  const isShown = shown.of === bytes;
  if (!bytes || (isShown && shown.error)) {
    return <ViewerNotice title="Failed to load document" detail={shown.error || tab.path} />;
  }
  return (
    <div className="relative size-full bg-surface-secondary">
      <iframe
        title={tab.title}
        sandbox="allow-same-origin"
        srcDoc={emptyFrame}
        onLoad={({ currentTarget }) => {
          takeOverLinks(currentTarget.contentDocument!);
          setFrame(currentTarget);
        }}
        className="size-full"
        style={{ visibility: isShown ? undefined : 'hidden' }}
      />
      {!isShown && (
        <div className="absolute inset-0">
          <CentredSpinner />
        </div>
      )}
    </div>
  );
}

const addressOf = (link: Element): string => link.getAttribute('href') ?? '';
const isSafe = (link: Element): boolean => addressOf(link).startsWith('#') || Boolean(linkTarget(addressOf(link)));

/** A link leads to a place in the document or out of the application, and never the frame away. */
function takeOverLinks(document: Document): void {
  const follow = (event: MouseEvent) => {
    const link = (event.target as Element).closest('a[href]');
    if (!link) return;
    event.preventDefault();
    const address = addressOf(link);
    const target = linkTarget(address);
    if (address.startsWith('#')) document.getElementById(address.slice(1))?.scrollIntoView();
    else if (target && event.button < 2) void usePanelStore.getState().openExternal(target);
  };
  document.addEventListener('click', follow);
  document.addEventListener('auxclick', follow);
}
