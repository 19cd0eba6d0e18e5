/*
 * Connects the file browser to the stores for one project: the folder tree, file contents, errors
 * and the path at its head. The project is the one passed in, or else the one selected in the app.
 * Details are loaded whenever the id changes, and further folders and files when the browser asks
 * for them. Refreshing is tied to the agent's turn through the last message of the active session.
 */
import { useCallback, useEffect } from 'react';
import { machineIdFromWorkspaceId } from '../../../shared/workspace-id';
import { computerLabel } from '../../lib/format';
import { fileService } from '../../services/web-file-service';
import { useAppStore } from '../../store/useAppStore';
import { useWorkspaceStore } from '../../store/useWorkspaceStore';
import { EmptyState } from '../shared/EmptyState';
import { useLocalMachine } from '../WorkspacePickerPopover/useLocalMachine';
import { type BrowsedFile, FileBrowser } from './FileBrowser';
import { abbreviateHomeFolder } from './home-path';

/**
 * One shared object, because a new {} from the selector at each call would look like a change
 * every time and keep the view rendering.
 */
const NO_FILES: Record<string, BrowsedFile> = {};

/** The folder of a project, wherever its computer is. */
export function WorkspaceFilesView({ workspaceId }: { workspaceId?: string | null }) {
  const id = useAppStore(({ selectedWorkspaceId }) => workspaceId || selectedWorkspaceId);
  const workspace = useAppStore(({ workspaces }) => workspaces.find((one) => one.workspaceId === id));
  const sessionPath = useAppStore(({ sessions, activeSessionId }) => sessions[activeSessionId ?? '']?.cwd);
  const { id: localId } = useLocalMachine();
  const tree = useWorkspaceStore(({ detailsById }) => detailsById[id ?? '']?.tree ?? null);
  const files = useWorkspaceStore(({ fileContentsById }) => fileContentsById[id ?? ''] ?? NO_FILES);
  const errors = useWorkspaceStore(({ errorById }) => errorById);
  // Errors of all projects share one record, keyed by project and folder: folder "src" of project
  // "w1" is found under "w1:src".
  const errorOf = useCallback((folder: string) => errors[`${id}:${folder}`] ?? undefined, [errors, id]);

  /** Null while the agent is at work. A short turn may be over before anybody sees that it was. */
  const lastWord = useAppStore(({ sessions, activeSessionId }) => {
    const session = sessions[activeSessionId ?? ''];
    // Null means running, while undefined means that there is no session or no message yet. The
    // two must stay apart, as only the first holds a refresh back.
    return session?.status === 'running' ? null : session?.messages.at(-1);
  });
  useEffect(() => {
    if (id) void useWorkspaceStore.getState().loadDetails(id);
  }, [id]);
  // The agent may have made files in its turn, and the user while they looked at something else.
  const refresh = useCallback(
    (open: string[]) => {
      // Compared with null strictly, so that a project without a conversation can be refreshed
      // too. The function changes along with the last message, so the browser is handed a new one
      // when a turn has ended.
      if (id && lastWord !== null) void useWorkspaceStore.getState().refreshFolders(id, open);
    },
    [id, lastWord],
  );
  const readWhole = useCallback(
    (path: string) => fileService.readFile(path, id ?? '', useAppStore.getState().activeSessionId ?? ''),
    [id],
  );

  if (!id) return <EmptyState fill title="Select a project to browse files" />;
  // Actions taken with getState are no hook, so they may come after the early return.
  const { fetchFileContent, loadDirectory } = useWorkspaceStore.getState();
  // Until the workspace is in the list, the session's working folder serves as the path. The
  // browser is keyed by id, so what it holds for one project isn't carried over to another.
  const path = workspace?.path || sessionPath || '';
  return (
    <FileBrowser
      key={id}
      tree={tree}
      errorOf={errorOf}
      machineName={workspace ? computerLabel(workspace.machine, machineIdFromWorkspaceId(id), localId) : ''}
      rootPath={abbreviateHomeFolder(path)}
      rootPathTitle={path}
      files={files}
      readWhole={readWhole}
      onSelect={(file) => void fetchFileContent(id, file)}
      refresh={refresh}
      onList={(folder) => void loadDirectory(id, folder)}
    />
  );
}
