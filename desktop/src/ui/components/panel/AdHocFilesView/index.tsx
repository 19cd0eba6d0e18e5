/*
 * Shows the active one of the opened tabs: the strip of tabs, notes on an edit, the file itself
 * and its actions. The tabs live in the panel store, and `useFileEdit` holds the edit that is
 * under way. While there is an edit, the editor takes the place of the viewer, and the mode switch
 * and the actions are hidden.
 */
import { type AdHocFileTab, usePanelStore } from '../../../store/usePanelStore';
import { EmptyState } from '../../shared/EmptyState';
import { AdHocTabStrip } from '../../viewer/AdHocTabStrip';
import { CentredSpinner } from '../../viewer/CentredSpinner';
import { CodeEditor } from '../../viewer/CodeEditor';
import { renderFileViewer } from '../../viewer/render-file-viewer';
import { FileLoadError, ViewerNotice } from '../../viewer/ViewerNotice';
import { hasPreviewToggle, viewerKindFor } from '../../viewer/viewer-kinds';
import { EditNotes } from '../EditNotes';
import { useFileEdit } from '../useFileEdit';
import { ViewModeSwitch } from '../ViewModeSwitch';
import { FileActions } from './FileActions';

/** The files and pages that the user has opened from the conversation. */
export function AdHocFilesView() {
  const tabs = usePanelStore((state) => state.adHocFileTabs);
  const activeId = usePanelStore((state) => state.adHocActiveTabId);
  const tab = tabs.find(({ id }) => id === activeId);
  // Stands before the early return, as hooks must run in the same order on every render. The
  // assertions count on nothing being saved while the source is null, which is the case without a
  // tab or a threadId.
  const { edit, isBeginning, begin, problem } = useFileEdit(sourceOf(tab), (text) =>
    usePanelStore.getState().saveAdHocFile(tab!.id, tab!.workspace, tab!.threadId!, text),
  );
  // Tabs may exist with none of them active; the strip is then shown over an empty body.
  if (!tabs.length) return <EmptyState fill title="No files open" />;

  const kind = viewerKindFor(tab?.mimeType, tab?.path ?? '');
  // Empty text counts as loaded. Content left from an earlier read does not once the tab has an
  // error, so no edit can begin from it.
  const isLoaded = tab?.content !== undefined && !tab.error;
  // Only text may be edited: another encoding or an image would not survive being written back as
  // a string.
  const canEdit = tab?.type === 'file' && !tab.readOnly && tab.encoding === 'utf8' && kind !== 'image' && isLoaded;
  return (
    <div className="flex h-full min-w-0 flex-col">
      <AdHocTabStrip tabs={tabs} activeId={activeId} />
      {tab && hasPreviewToggle(kind) && !edit && (
        <ViewModeSwitch mode={tab.viewMode} onMode={(mode) => usePanelStore.getState().setViewMode(tab.id, mode)} />
      )}
      <EditNotes edit={edit} content={tab?.content} problem={problem} />
      <div className="min-h-0 flex-1 border-t border-line bg-ground">
        {edit ? <CodeEditor key={activeId} title={tab!.title} edit={edit} /> : tab && <FileBody tab={tab} />}
      </div>
      {tab && !edit && <FileActions tab={tab} onEdit={canEdit ? begin : undefined} isBeginningEdit={isBeginning} />}
    </div>
  );
}

/** Where the tab's file is written to; nothing for pages and generated content. */
const sourceOf = (tab: AdHocFileTab | undefined) =>
  tab?.type === 'file' && !tab.readOnly && tab.threadId !== undefined
    ? { path: tab.path, absolutePath: tab.absolutePath, workspace: tab.workspace, threadId: tab.threadId }
    : null;

/** What was read before stays in view while it is read again. */
function FileBody({ tab }: { tab: AdHocFileTab }) {
  // An error goes before content that is still there, whereas loading hides nothing once something
  // has been read.
  if (tab.error) return <FileLoadError error={tab.error} />;
  if (tab.loading && tab.content === undefined) return <CentredSpinner />;
  return (
    renderFileViewer(tab) ?? (
      <ViewerNotice
        title={tab.type === 'url' ? 'Website embedding not supported yet' : 'Unable to display this file type'}
      />
    )
  );
}
