/*
 * Builds a self-contained page around a base64 file and shows it in a guarded frame. The frame
 * answers by messages, and the state keeps the page each answer belongs to. Until the current page
 * has an answer, a spinner lies over the hidden frame.
 */
import { useMemo, useState } from 'react';
import docxLibrary from '../../../../../../node_modules/docx-preview/dist/docx-preview.min.js?raw';
import zipLibrary from '../../../../../../node_modules/jszip/dist/jszip.min.js?raw';
import { type AdHocFileTab, usePanelStore } from '../../../store/usePanelStore';
import { CentredSpinner } from '../CentredSpinner';
import { GuardedFrame } from '../GuardedFrame';
import { linkTarget } from '../markdown/link-target';
import { ViewerNotice } from '../ViewerNotice';
import page from './frame.html?raw';

/** The page that reads and shows a file; no script runs in it but these. */
function pageOf(base64: string): string {
  const nonce = crypto.randomUUID();
  // The order counts: the document library needs the zip library, and the call needs both. A
  // closing tag inside a script would end it early; with the backslash, a string literal still
  // reads the same.
  const scripts = [zipLibrary, docxLibrary, `show(${JSON.stringify(base64)})`].map(
    (script) => `<script nonce="${nonce}">${script.replaceAll('</script', '<\\/script')}</script>`,
  );
  return page.replaceAll('%nonce%', nonce) + scripts.join('');
}

/** The file is a stranger's: it is read where neither its size nor its styles can do any harm, and loads nothing. */
export function DocxViewer({ tab }: { tab: AdHocFileTab }) {
  const { title, path, content, encoding } = tab;
  // Each call of pageOf makes a new nonce, so without the memo every render would give another key
  // and load the frame anew.
  const html = useMemo(() => (content && encoding === 'base64' ? pageOf(content) : null), [content, encoding]);
  const [state, setState] = useState<{ of: string | null; error?: string }>({ of: null });
  const isSettled = state.of === html;
  // The reason may be an empty string, hence the test against undefined; the path then stands in
  // for it.
  if (!html || (isSettled && state.error !== undefined)) {
    return <ViewerNotice title="Failed to load document" detail={state.error || path} />;
  }
  return (
    <div className="relative size-full bg-surface-secondary">
      <GuardedFrame
        key={html}
        title={title}
        html={html}
        onMessage={({ shown, open }) => {
          if (shown) setState({ of: html });
          const target = typeof open === 'string' && linkTarget(open);
          if (target) void usePanelStore.getState().openExternal(target);
        }}
        onFailed={(error) => setState({ of: html, error })}
        className="size-full"
        style={{ visibility: isSettled ? undefined : 'hidden' }}
      />
      {!isSettled && (
        <div className="absolute inset-0">
          <CentredSpinner />
        </div>
      )}
    </div>
  );
}
