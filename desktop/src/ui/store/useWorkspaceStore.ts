/**
 * What the page has read from the user's workspaces: folder trees, files and content tabs. Of overlapping listings of
 * one folder only the newest counts.
 */
import { create } from 'zustand';
import { settleInTurn } from '../../shared/async';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { WorkspaceContentTab } from '../../shared/types';
import { onExtensionsChanged } from '../lib/extension-changes';
import { desktopBridge } from '../services/desktop-bridge';
import {
  type FileTreeEntry,
  findFolder,
  folderPath,
  isFresh,
  pathSegments,
  ROOT,
  relisted,
  treeEntries,
  updateTreeAtPath,
} from './file-tree';
import { userScope } from './user-scope';

/**
 * `tree` is null while the first listing of the top folder is under way.
 */
export interface WorkspaceDetails {
  tree: FileTreeEntry[] | null;
  /** When each folder was last listed. */
  loadedDirs: Record<string, number>;
}

/**
 * `content` can be null while loading, after a failure, or when the reply had no text; `loading`
 * and `error` tell these apart.
 */
export interface WorkspaceFileContent {
  content: string | null;
  loading: boolean;
  error: string | null;
}

export interface WorkspaceContentTabEntry {
  data: WorkspaceContentTab | null;
  loaded: boolean;
  loading: boolean;
  error: string | null;
}

/**
 * A workspace is missing until it is first asked for, and null after a listing of its top folder
 * has failed.
 */
type DetailsById = Record<string, WorkspaceDetails | null>;
type Force = { force?: boolean };

interface WorkspaceData {
  detailsById: DetailsById;
  /** Keys are the workspace id, ":" and the folder; for the top folder also the workspace id alone. */
  loadingById: Record<string, boolean>;
  errorById: Record<string, string | null>;
  /**
   * Number of the newest loadDirectory call for each workspace and folder. Unlike the loading
   * flags, it has no entry under the workspace id alone.
   */
  requestSeqById: Record<string, number>;
  fileContentsById: Record<string, Record<string, WorkspaceFileContent>>;
  contentTabsById: Record<string, Record<string, WorkspaceContentTabEntry>>;
}

interface WorkspaceActions {
  loadDirectory: (workspaceId: string, directory: string, options?: Force) => Promise<void>;
  loadDetails: (workspaceId: string, options?: Force) => Promise<void>;
  /**
   * Lists the top and the folders that are open again; what can't be listed stays as it was. The other ones are listed as
   * they are opened.
   */
  refreshFolders: (workspaceId: string, open: readonly string[]) => Promise<void>;
  fetchFileContent: (workspaceId: string, path: string) => Promise<void>;
  loadContentTab: (workspaceId: string, tab: string, options?: Force) => Promise<void>;
  reloadContentTab: (workspaceId: string, tab: string) => Promise<void>;
  clear: () => void;
}

export type WorkspaceState = WorkspaceData & WorkspaceActions;

const empty: WorkspaceData = {
  detailsById: {},
  loadingById: {},
  errorById: {},
  requestSeqById: {},
  fileContentsById: {},
  contentTabsById: {},
};

/** Unique over the page's life, so that an answer from before a reset never looks current. */
let requestNumber = 0;

export const useWorkspaceStore = create<WorkspaceState>()((set, get) => {
  // The reset merges `empty`, which also removes the request numbers, so that listings still under
  // way no longer find theirs.
  const user = userScope(() => set(empty));

  const setFile = (workspaceId: string, path: string, entry: WorkspaceFileContent) =>
    set(({ fileContentsById }) => ({
      fileContentsById: { ...fileContentsById, [workspaceId]: { ...fileContentsById[workspaceId], [path]: entry } },
    }));
  const setTab = (workspaceId: string, tab: string, entry: WorkspaceContentTabEntry) =>
    set(({ contentTabsById }) => ({
      contentTabsById: { ...contentTabsById, [workspaceId]: { ...contentTabsById[workspaceId], [tab]: entry } },
    }));

  // What is shown stays in view until somebody asks for it again.
  onExtensionsChanged(() => {
    // setTab puts new objects in the store instead of changing these, so the loop runs undisturbed
    // over the tabs as they were.
    for (const [workspaceId, tabs] of Object.entries(get().contentTabsById)) {
      for (const [tab, entry] of Object.entries(tabs)) setTab(workspaceId, tab, { ...entry, loaded: false });
    }
  });

  return {
    ...empty,

    loadDirectory: async (workspaceId, directory, { force = false } = {}) => {
      const folder = folderPath(directory);
      const isRoot = folder === ROOT;
      const key = `${workspaceId}:${folder}`;
      const state = get();
      const details = state.detailsById[workspaceId];
      // The time in loadedDirs isn't enough for a subfolder. When the top is listed again its
      // entries are replaced, and 'src' may then have no children although its time is still
      // there. An empty folder has [] and counts as listed.
      const isListed = isRoot || findFolder(details?.tree, folder)?.children !== undefined;
      // A call that is skipped because of a running listing resolves at once, not when that
      // listing ends.
      if (!force && (state.loadingById[key] || (isListed && isFresh(details?.loadedDirs[folder])))) return;

      requestNumber += 1;
      const mine = requestNumber;
      const isCurrent = () => get().requestSeqById[key] === mine;
      // For 'src' in workspace 'w' this gives only 'w:src'; for the top folder it gives the value
      // under its own key and under 'w' as well, where loadDetails looks.
      const forKeys = <Value>(value: Value) => ({ [key]: value, ...(isRoot ? { [workspaceId]: value } : {}) });
      // There is no await between reading `state` and this call, so spreading the snapshot loses
      // nothing. Listing the top also forgets the file texts read so far, while the old tree stays
      // until the reply is there.
      set({
        loadingById: { ...state.loadingById, ...forKeys(true) },
        errorById: { ...state.errorById, ...forKeys(null) },
        requestSeqById: { ...state.requestSeqById, [key]: mine },
        ...(isRoot
          ? {
              fileContentsById: { ...state.fileContentsById, [workspaceId]: {} },
              detailsById: {
                ...state.detailsById,
                [workspaceId]: { tree: details?.tree ?? null, loadedDirs: { ...details?.loadedDirs } },
              },
            }
          : {
              detailsById: patchWorkspaceTreeNode(state.detailsById, workspaceId, folder, { childrenLoading: true }),
            }),
      });

      try {
        // A missing bridge throws inside the try and so ends up as an error of the folder.
        const reply = await desktopBridge()!.workspace.listFiles(workspaceId, folder);
        // The newer listing owns the loading flags now, and clearing them here would end its
        // display too early.
        if (!isCurrent()) return;
        // Built on the present state instead of `state`, as other folders may have been listed
        // during the await.
        set(({ detailsById, loadingById }) => ({
          detailsById: setWorkspaceTreeChildren(detailsById, workspaceId, folder, treeEntries(reply.files)),
          loadingById: { ...loadingById, ...forKeys(false) },
        }));
      } catch (error) {
        reportHandled(error);
        if (!isCurrent()) return;
        // A failure at the top drops the whole tree, and with it the times, so the next
        // loadDetails asks again. In a subfolder the tree stays and only its loading mark goes.
        set(({ detailsById, loadingById, errorById }) => ({
          detailsById: isRoot
            ? { ...detailsById, [workspaceId]: null }
            : patchWorkspaceTreeNode(detailsById, workspaceId, folder, { childrenLoading: false }),
          loadingById: { ...loadingById, ...forKeys(false) },
          errorById: {
            ...errorById,
            ...(isRoot ? { [workspaceId]: errorText(error, 'Failed to load workspace files') } : {}),
            [key]: errorText(error, 'Failed to load directory'),
          },
        }));
      }
    },

    loadDetails: async (workspaceId, options) => {
      const { loadingById, detailsById, loadDirectory } = get();
      // The flag under the bare id belongs to the top folder alone; a subfolder being listed
      // doesn't hold this up.
      const isKnown = loadingById[workspaceId] || isFresh(detailsById[workspaceId]?.loadedDirs[ROOT]);
      if (options?.force || !isKnown) await loadDirectory(workspaceId, ROOT, options);
    },

    // Works in the background: loading flags, errors and file texts aren't touched, unlike in
    // loadDirectory.
    refreshFolders: async (workspaceId, open) => {
      const isNewest = user.newest(`folders:${workspaceId}`);
      const details = get().detailsById[workspaceId];
      if (!details) return;
      // With times for the top, 'src' and 'docs' and only 'src' open, the top and 'src' are kept.
      // The time of 'docs' is dropped, so it no longer counts as recently listed when it is
      // opened. An open folder that has no time isn't added.
      const inSight = Object.entries(details.loadedDirs).filter(([folder]) => folder === ROOT || open.includes(folder));
      const loadedDirs = Object.fromEntries(inSight);
      set(({ detailsById }) => ({ detailsById: { ...detailsById, [workspaceId]: { ...details, loadedDirs } } }));
      await settleInTurn(Object.keys(loadedDirs), async (folder) => {
        // Checked before each folder, so a newer refresh or a change of user ends the rest of this
        // one.
        if (!isNewest()) return;
        const key = `${workspaceId}:${folder}`;
        // Remembered to notice a loadDirectory call for the same folder that starts during the
        // request.
        const asked = get().requestSeqById[key];
        // A failure is reported and becomes undefined, so the folder keeps its entries and the
        // next one still gets its turn.
        const reply = await desktopBridge()!
          .workspace.listFiles(workspaceId, folder)
          .catch((error: unknown) => void reportHandled(error));
        if (!isNewest()) return;
        // A changed number means that loadDirectory has asked later than this; a loading flag
        // means that its reply is still to come. In both cases the folder is left to it.
        if (!reply || get().requestSeqById[key] !== asked || get().loadingById[key]) return;
        set(({ detailsById }) => {
          const tree = detailsById[workspaceId]?.tree;
          // Looked up inside `set`, because an earlier round may have replaced the tree. The old
          // entries are handed to `relisted` along with the new ones, whereas loadDirectory puts
          // in the plain reply.
          const before = folder === ROOT ? tree : findFolder(tree, folder)?.children;
          const entries = relisted(before, treeEntries(reply.files));
          return { detailsById: setWorkspaceTreeChildren(detailsById, workspaceId, folder, entries) };
        });
      });
    },

    /** An agent may have changed the file since. What was read before stays in view until the new text is there. */
    fetchFileContent: async (workspaceId, path) => {
      const held = get().fileContentsById[workspaceId]?.[path];
      // One read of a file at a time; a second call while it runs resolves at once.
      if (held?.loading) return;
      const isSame = user.same();
      setFile(workspaceId, path, { content: held?.content ?? null, loading: true, error: null });
      try {
        const { content } = await desktopBridge()!.workspace.readFile(workspaceId, path);
        if (!isSame()) return;
        setFile(workspaceId, path, { content: (content as string) ?? null, loading: false, error: null });
      } catch (error) {
        reportHandled(error);
        if (!isSame()) return;
        // The former text is given up here, so an entry with an error has no content.
        setFile(workspaceId, path, { content: null, loading: false, error: errorText(error, 'Failed to read file') });
      }
    },

    loadContentTab: async (workspaceId, tab, { force = false } = {}) => {
      const held = get().contentTabsById[workspaceId]?.[tab];
      // There is no age limit as for folders: a loaded tab is kept until extensions change or
      // someone forces a load. After a failure `loaded` is false, so a plain call tries again.
      if (!force && (held?.loading || held?.loaded)) return;
      const isCurrent = user.newest(`${workspaceId}:${tab}`);
      // Kept from before the request, to be shown while it runs and again if it fails.
      const data = held?.data ?? null;
      setTab(workspaceId, tab, { data, loaded: held?.loaded ?? false, loading: true, error: null });
      try {
        const reply = await desktopBridge()!.workspace.getContentTab(workspaceId, tab);
        if (isCurrent()) setTab(workspaceId, tab, { data: reply, loaded: true, loading: false, error: null });
      } catch (error) {
        reportHandled(error);
        const text = errorText(error, 'Failed to load workspace content');
        if (isCurrent()) setTab(workspaceId, tab, { data, loaded: false, loading: false, error: text });
      }
    },

    reloadContentTab: (workspaceId, tab) => get().loadContentTab(workspaceId, tab, { force: true }),

    clear: user.reset,
  };
});

/**
 * Puts a folder's listing in and notes the time, without changing the object it was given. The top
 * replaces the whole tree and works even where the workspace has no details yet.
 */
export function setWorkspaceTreeChildren(
  detailsById: DetailsById,
  workspaceId: string,
  folder: string,
  children: FileTreeEntry[],
): DetailsById {
  const details = detailsById[workspaceId];
  const loadedDirs = { ...details?.loadedDirs, [folder]: Date.now() };
  if (folder === ROOT) return { ...detailsById, [workspaceId]: { tree: children, loadedDirs } };
  // Without a tree there is no place for the children, so neither they nor the time are stored.
  if (!details?.tree) return detailsById;
  const tree = updateTreeAtPath(details.tree, pathSegments(folder), (entry) => ({
    ...entry,
    childrenLoading: false,
    children,
  }));
  return { ...detailsById, [workspaceId]: { tree, loadedDirs } };
}

/**
 * Changes some fields of one folder's entry. The top folder has no entry of its own, so for it, as
 * for a missing tree, the input comes back as it is.
 */
export function patchWorkspaceTreeNode(
  detailsById: DetailsById,
  workspaceId: string,
  folder: string,
  fields: Partial<FileTreeEntry>,
): DetailsById {
  const details = detailsById[workspaceId];
  if (!details?.tree || folder === ROOT) return detailsById;
  const tree = updateTreeAtPath(details.tree, pathSegments(folder), (entry) => ({ ...entry, ...fields }));
  // If the tree comes back as the very same object, nothing was changed, and the old state object
  // is returned so that it keeps its identity.
  return tree === details.tree ? detailsById : { ...detailsById, [workspaceId]: { ...details, tree } };
}
