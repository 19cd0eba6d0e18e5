/** The folders and files of the agent that is selected in the agents list. */
import { newestByKey } from '../../../shared/async';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { fileExtension } from '../../lib/format';
import { apiFetch } from '../../services/api-client';
import { desktopBridge } from '../../services/desktop-bridge';
import {
  type FileTreeEntry,
  findFolder,
  folderPath,
  isFresh,
  pathSegments,
  ROOT,
  treeEntries,
  updateTreeAtPath,
} from '../file-tree';
import { noAgentFiles } from './initial-data';
import { type PanelAccess, type Slice, without } from './slice';
import type { AgentFileContent, PanelData } from './types';

/** The raw reply of a request, whatever its status. */
export const apiGet = (path: string): Promise<Response> => apiFetch(path);

/**
 * `fetch` does not fail on a status such as 404; throwing here sends it to the callers' catch,
 * where it becomes the error shown.
 */
export async function assertStatus(reply: Response): Promise<Response> {
  if (!reply.ok) throw new Error(`HTTP ${reply.status}`);
  return reply;
}

const MIME_TYPES: Record<string, string> = { json: 'application/json', md: 'text/markdown' };
const agentPath = (slug: string) => `/api/agents/${encodeURIComponent(slug)}/files`;

/**
 * The bridge goes first wherever it offers agents, and its failure is passed on rather than tried
 * again over HTTP.
 */
async function listFolder(slug: string, folder: string): Promise<{ files: unknown; root?: string }> {
  const agents = desktopBridge()?.agents;
  if (agents) return agents.listFiles(slug, folder);
  return (await assertStatus(await apiGet(`${agentPath(slug)}?path=${encodeURIComponent(folder)}`))).json();
}

async function readText(slug: string, path: string): Promise<string> {
  const agents = desktopBridge()?.agents;
  if (agents) return agents.readFile(slug, path);
  // Each segment is encoded by itself so that the slashes keep dividing the path: `docs/a b.md`
  // becomes `docs/a%20b.md`. The folder in `listFolder` is a query value and is encoded whole.
  const segments = path.split('/').map(encodeURIComponent).join('/');
  return (await assertStatus(await apiGet(`${agentPath(slug)}/${segments}`))).text();
}

export function agentFiles({
  get,
  set,
}: PanelAccess): Slice<'fetchAgentTree' | 'fetchAgentFileContent' | 'clearAgentFiles'> {
  const listings = newestByKey<string>();
  // Keyed by path without the agent's slug, like `agentFileContent`, so a late read of another
  // agent's file must be voided by `forget`.
  const reads = newestByKey<string>();
  // Builds on the tree as it is at the time of the call, so the result has to be set at once and
  // not kept over an await.
  const withFolder = (folder: string, fields: Partial<FileTreeEntry>): Pick<PanelData, 'agentFileTree'> => ({
    agentFileTree: updateTreeAtPath(get().agentFileTree, pathSegments(folder), (entry) => ({ ...entry, ...fields })),
  });
  /** Another folder's listing may have begun since. */
  const endListing = (key: string) => (get().agentDirLoadingKey === key ? { agentDirLoadingKey: null } : {});
  const setFile = (path: string, file: AgentFileContent) =>
    set(({ agentFileContent }) => ({ agentFileContent: { ...agentFileContent, [path]: file } }));

  return {
    fetchAgentTree: async (agentSlug, path, { force = false } = {}) => {
      const folder = folderPath(path);
      const isRoot = folder === ROOT;
      const key = `${agentSlug}:${folder}`;
      const { agentFileTree, agentLoadedDirs, agentDirLoadingKey } = get();
      const node = isRoot ? undefined : findFolder(agentFileTree, folder);
      // An empty folder counts as listed: what matters is that `children` is there, not that it
      // holds anything.
      const isListed = isRoot ? agentFileTree !== null : node?.children !== undefined;
      // A folder being loaded is left alone however old its listing is. The slug plays no part, so
      // a fresh root counts as known for any agent until `clearAgentFiles` or a forced load.
      const isKnown = node?.childrenLoading || (isListed && isFresh(agentLoadedDirs[folder]));
      if (!force && (isKnown || agentDirLoadingKey === key)) return;

      // What was asked of the folders of an earlier listing is void.
      if (isRoot) {
        listings.forget();
        reads.forget();
      }
      // Must follow the `forget` above, which would otherwise void this listing as well.
      const isCurrent = listings.begin(key);
      // The root starts again from `noAgentFiles`, while a subfolder is only marked and keeps the
      // children it has in view.
      set({ agentDirLoadingKey: key, ...(isRoot ? noAgentFiles : withFolder(folder, { childrenLoading: true })) });
      try {
        const { files, root } = await listFolder(agentSlug, folder);
        if (!isCurrent()) return;
        const children = treeEntries(files);
        // Read after the await, since other folders may have been listed meanwhile and their times
        // and errors must survive.
        const state = get();
        set({
          ...endListing(key),
          ...(isRoot ? { agentFileTree: children } : withFolder(folder, { children, childrenLoading: false })),
          agentFilesRoot: root ?? state.agentFilesRoot,
          agentLoadedDirs: { ...state.agentLoadedDirs, [folder]: Date.now() },
          agentDirErrors: without(state.agentDirErrors, folder),
        });
      } catch (error) {
        reportHandled(error);
        if (!isCurrent()) return;
        // No time is noted in `agentLoadedDirs`, so a folder that has no children yet is asked for
        // again at the next call.
        set({
          ...endListing(key),
          ...(isRoot ? {} : withFolder(folder, { childrenLoading: false })),
          agentDirErrors: { ...get().agentDirErrors, [folder]: errorText(error, 'Failed to load files') },
        });
      }
    },

    fetchAgentFileContent: async (agentSlug, path) => {
      const isCurrent = reads.begin(path);
      // Replaces the whole entry, so a text read earlier is gone from view until the new one
      // arrives.
      setFile(path, { loading: true });
      try {
        const content = await readText(agentSlug, path);
        // Without an extension the lower-cased path itself is looked up. Whatever `MIME_TYPES`
        // does not list, such as `ts`, becomes plain text.
        const mimeType = MIME_TYPES[fileExtension(path) || path.toLowerCase()] ?? 'text/plain';
        if (isCurrent()) setFile(path, { content, mimeType, loading: false });
      } catch (error) {
        reportHandled(error);
        if (isCurrent()) setFile(path, { loading: false, error: errorText(error, 'Failed to read file') });
      }
    },

    clearAgentFiles: () => {
      listings.forget();
      reads.forget();
      // The key has to be cleared here: a voided listing returns before `endListing`, and a key
      // left behind would make the next unforced request for that folder return at once.
      set({ ...noAgentFiles, agentDirLoadingKey: null });
    },
  };
}
