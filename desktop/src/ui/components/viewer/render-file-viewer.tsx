import type { ReactNode } from 'react';
import type { AdHocFileTab } from '../../store/usePanelStore';
import { CodeViewer } from './CodeViewer';
import { MarkdownFileView } from './MarkdownFileView';
import { viewerKindFor } from './viewer-kinds';

/** The viewer that fits a loaded file, begun afresh for each file; nothing where there is nothing to show. */
export function renderFileViewer(tab: AdHocFileTab): ReactNode {
  if (tab.error || tab.content === undefined) return null;
  const kind = viewerKindFor(tab.mimeType, tab.path);
  if (kind === 'markdown' && tab.viewMode === 'preview') return <MarkdownFileView key={tab.id} tab={tab} compact />;
  return <CodeViewer key={tab.id} tab={tab} />;
}
