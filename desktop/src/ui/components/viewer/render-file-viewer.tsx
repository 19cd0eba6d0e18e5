import type { ReactNode } from 'react';
import type { AdHocFileTab } from '../../store/usePanelStore';
import { type LoadComponent, OnDemand } from '../shared/OnDemand';
import { CodeViewer } from './CodeViewer';
import { ImageViewer } from './ImageViewer';
import { MarkdownFileView } from './MarkdownFileView';
import { MediaViewer } from './MediaViewer';
import { PptxPlaceholder } from './PptxPlaceholder';
import { ViewerNotice } from './ViewerNotice';
import { type ViewerKind, viewerKindFor } from './viewer-kinds';

type Viewer = (props: { tab: AdHocFileTab }) => ReactNode;

/** A viewer with a large library of its own, which comes when the first such file is opened. */
const onDemand = (load: LoadComponent<{ tab: AdHocFileTab }>): Viewer => {
  return ({ tab }) => <OnDemand load={load} props={{ tab }} />;
};

const viewers: Record<ViewerKind, Viewer> = {
  code: CodeViewer,
  markdown: ({ tab }) =>
    tab.viewMode === 'preview' ? <MarkdownFileView tab={tab} compact /> : <CodeViewer tab={tab} />,
  image: ImageViewer,
  media: MediaViewer,
  pdf: onDemand(() => import('./PdfViewer').then((module) => module.PdfViewer)),
  docx: onDemand(() => import('./DocxViewer').then((module) => module.DocxViewer)),
  xlsx: onDemand(() => import('./XlsxViewer').then((module) => module.XlsxViewer)),
  pptx: PptxPlaceholder,
};

/** The viewer that fits a loaded file, begun afresh for each file; nothing where there is nothing to show. */
export function renderFileViewer(tab: AdHocFileTab): ReactNode {
  if (tab.error || tab.content === undefined) return null;
  const kind = viewerKindFor(tab.mimeType, tab.path);
  // The form in which bytes are sent is not the file's text.
  if (tab.encoding === 'base64' && (kind === 'code' || kind === 'markdown')) {
    return <ViewerNotice title="Unable to display this file type" detail={tab.path} />;
  }
  const Viewer = viewers[kind];
  return <Viewer key={tab.id} tab={tab} />;
}
