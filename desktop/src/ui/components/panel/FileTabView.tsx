/*
 * Shows the file of one panel tab and lets the user edit it in place if it is utf8 text. The
 * content comes from the panel store by the tab's id, while useFileEdit holds the edit and gets a
 * function that saves through the same store. As long as there is an edit, the editor stands where
 * the viewer was and the footer with its button is gone.
 */
import { Pencil } from 'lucide-react';
import type { PanelTab } from '../../../shared/types';
import { useAppStore } from '../../store/useAppStore';
import { type AdHocFileTab, type PanelFileContent, usePanelStore } from '../../store/usePanelStore';
import { Button } from '../shared/Button';
import { PathText } from '../shared/PathText';
import { CentredSpinner } from '../viewer/CentredSpinner';
import { CodeEditor } from '../viewer/CodeEditor';
import { renderFileViewer } from '../viewer/render-file-viewer';
import { FileLoadError } from '../viewer/ViewerNotice';
import { viewerKindFor } from '../viewer/viewer-kinds';
import { EditNotes } from './EditNotes';
import { useFileEdit } from './useFileEdit';

/** A file that an agent has put into the panel. */
export function FileTabView({ tab }: { tab: PanelTab }) {
  const { id, path = '', workspace } = tab;
  const file = usePanelStore(({ fileTabContent }) => fileTabContent[id]);
  const threadId = useAppStore((state) => state.activeSessionId);
  // Without an open session there is no source to edit. canEdit asks for the session too, which is
  // why `threadId!` holds in beginEdit.
  const source = threadId ? { path, absolutePath: file?.absolutePath, workspace, threadId } : null;
  const { edit, isBeginning, begin, problem } = useFileEdit(source, (text) =>
    usePanelStore.getState().saveFileTab(id, workspace, threadId!, text),
  );
  const kind = viewerKindFor(file?.mimeType, path);
  // An empty file counts as loaded, since its content is '' and not undefined.
  const isLoaded = file?.content !== undefined && !file.error;
  // The encoding alone does not settle it: content in utf8 is still left out when its kind is
  // image or media.
  const canEdit = isLoaded && threadId && file.encoding === 'utf8' && kind !== 'image' && kind !== 'media';

  const beginEdit = () => {
    // What is shown beside the edit must be as new as the text that it begins with.
    void usePanelStore.getState().refreshFileTab(id, workspace, threadId!);
    // Does not wait for the refresh, so the two run side by side.
    begin();
  };
  return (
    <div className="flex h-full min-w-0 flex-col">
      <EditNotes edit={edit} content={file?.content} problem={problem} />
      <div className="min-h-0 flex-1 bg-ground">
        {edit ? <CodeEditor key={id} title={tab.label} edit={edit} /> : <FileBody tab={tab} file={file} />}
      </div>
      {canEdit && !edit && (
        <footer className="flex-none border-t border-line px-1.5 py-1">
          <Button variant="ghost" size="sm" className="px-1.5" disabled={isBeginning} onClick={beginEdit}>
            <Pencil size={13} aria-hidden="true" />
            Edit
          </Button>
        </footer>
      )}
    </div>
  );
}

/**
 * An error hides content that is still held. Content goes before `loading`, so a refresh does not
 * replace the shown file with a spinner.
 */
function FileBody({ tab, file }: { tab: PanelTab; file: PanelFileContent | undefined }) {
  if (file?.error) return <FileLoadError error={file.error} />;
  if (file?.content !== undefined) return renderFileViewer(toViewerTab(tab, file));
  // The placeholder also covers a tab for which the store has no entry yet.
  return file?.loading ? <CentredSpinner /> : <FileWaitingPlaceholder path={tab.path ?? ''} />;
}

/**
 * The file's fields are spread first, so the id, path and title of the tab win over fields of the
 * same name.
 */
const toViewerTab = ({ id, path = '', label, workspace }: PanelTab, file: PanelFileContent): AdHocFileTab => ({
  ...file,
  workspace,
  // Such a tab belongs to the open conversation.
  threadId: useAppStore.getState().activeSessionId ?? undefined,
  id,
  type: 'file',
  path,
  title: label,
  viewMode: 'preview',
});

const FileWaitingPlaceholder = ({ path }: { path: string }) => (
  <div className="flex size-full flex-col items-center justify-center gap-1 p-6 text-ink-500">
    <p>Waiting to load</p>
    <div className="max-w-full font-mono text-sm">
      <PathText path={path} />
    </div>
  </div>
);
