/** The tabs that the user opens from links: files, web pages and generated documents. */
import { newestByKey } from '../../../shared/async';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { fileBaseName } from '../../lib/format';
import { fileService } from '../../services/web-file-service';
import { CHANGED_ELSEWHERE, fileKey, withoutSavedEdit, writeOverKnown } from './file-edits';
import { FILES_TAB, NOTIFICATIONS_TAB, type PanelAccess, type Slice } from './slice';
import type { AdHocFileTab, FileEdit } from './types';

/**
 * Counts files, pages and documents together, the tab being opened included.
 */
const TAB_LIMIT = 10;

/** The tab of a file that is still to be read. */
export const fileTab = ({
  path,
  workspace,
  threadId,
}: Pick<FileEdit, 'path' | 'workspace' | 'threadId'>): AdHocFileTab => ({
  id: fileKey(path, workspace, threadId),
  type: 'file',
  path,
  title: fileBaseName(path),
  workspace,
  threadId,
  loading: true,
  viewMode: 'code',
});

/**
 * The id of a file tab comes from `fileKey` and serves three times: for the tab, for its reads and
 * for its entry in `fileEdits`. Changing how it is built in one place would part a tab from its
 * unsaved edit.
 */
export function adHocTabs({
  get,
  set,
}: PanelAccess): Slice<
  | 'openFile'
  | 'openContent'
  | 'openUrl'
  | 'closeAdHocTab'
  | 'setAdHocActiveTab'
  | 'setViewMode'
  | 'refreshAdHocFile'
  | 'saveAdHocFile'
  | 'downloadActiveAdHocTab'
  | 'copyActiveAdHocTab'
  | 'openExternal'
> {
  // One newest read for each tab: beginning another makes the earlier one's `isCurrent` false,
  // while reads of other tabs go on.
  const reads = newestByKey<string>();
  const find = (tabId: string | null) => get().adHocFileTabs.find(({ id }) => id === tabId);
  const patch = (tabId: string, fields: Partial<AdHocFileTab>) => {
    // The tab may have been closed during a read or a save; the late answer then changes nothing
    // and does not bring it back.
    if (!find(tabId)) return;
    set(({ adHocFileTabs }) => ({
      adHocFileTabs: adHocFileTabs.map((tab) => (tab.id === tabId ? { ...tab, ...fields } : tab)),
    }));
  };
  const select = (adHocActiveTabId: string) => set({ adHocActiveTabId, activeTabId: FILES_TAB, isOpen: true });

  /** At the end, in place of a tab of the same id; the oldest one goes when there are too many. */
  const open = (tab: AdHocFileTab) => {
    const others = get().adHocFileTabs.filter(({ id }) => id !== tab.id);
    // With a limit of 10 this is `slice(-9)`: of ten other tabs the first is dropped and the new
    // one makes ten again, while three others all stay.
    set({ adHocFileTabs: [...others.slice(1 - TAB_LIMIT), tab] });
    select(tab.id);
  };

  async function read(tabId: string): Promise<void> {
    const tab = find(tabId);
    // Web pages have no file to read, and a read-only document has its content from `openContent`;
    // reading its path would overwrite that.
    if (tab?.type !== 'file' || tab.readOnly) return;
    const isCurrent = reads.begin(tabId);
    patch(tabId, { loading: true });
    try {
      const file = await fileService.readFile(tab.path, tab.workspace ?? '', tab.threadId ?? '');
      if (isCurrent()) patch(tabId, { ...file, loading: false, error: undefined });
    } catch (error) {
      reportHandled(error);
      if (isCurrent()) patch(tabId, { loading: false, error: errorText(error, 'Failed to read file') });
    }
  }

  return {
    /** A file that is open is selected and read again: the agent may have changed it. */
    openFile: (path, workspace, threadId) => {
      const id = fileKey(path, workspace, threadId);
      const held = find(id);
      // A tab in good order keeps its place and its text while it is read again. One that failed
      // is replaced by a fresh tab at the end, so the old error does not show during the new
      // attempt.
      if (held && !held.error) select(id);
      else open(fileTab({ path, workspace, threadId }));
      // Has to come after the tab is in the list, since `read` looks it up by id and does nothing
      // without it.
      return read(id);
    },

    // Opening the same path again replaces the earlier document, because the id depends on the
    // path alone. `readOnly` keeps it out of both `read` and `saveAdHocFile`.
    openContent: (path, title, content, mimeType) =>
      open({
        id: `content:${path}`,
        type: 'file',
        path,
        title,
        content,
        mimeType,
        encoding: 'utf8',
        loading: false,
        viewMode: mimeType === 'text/markdown' ? 'preview' : 'code',
        readOnly: true,
      }),

    openUrl: (url) => {
      // The host serves as the title and as the check: an address without one opens no tab.
      const title = webHost(url);
      if (title === undefined) return;
      const id = `url:${url}`;
      if (find(id)) select(id);
      else open({ id, type: 'url', path: url, title, loading: false, viewMode: 'preview' });
    },

    closeAdHocTab: (tabId) =>
      set(({ adHocFileTabs, adHocActiveTabId }) => {
        // When the active tab closes, the last one left takes over: closing `a` of `a, b, c`
        // selects `c`, not its neighbour `b`. Closing the only tab selects none, and closing an
        // inactive one leaves the selection.
        const left = adHocFileTabs.filter(({ id }) => id !== tabId);
        return {
          adHocFileTabs: left,
          adHocActiveTabId: adHocActiveTabId === tabId ? (left.at(-1)?.id ?? null) : adHocActiveTabId,
        };
      }),
    setAdHocActiveTab: (adHocActiveTabId) => set({ adHocActiveTabId }),
    setViewMode: (tabId, viewMode) => patch(tabId, { viewMode }),
    refreshAdHocFile: read,

    saveAdHocFile: async (tabId, workspace = '', threadId, content) => {
      const tab = find(tabId);
      if (tab?.type !== 'file' || tab.readOnly) return;
      // The texts that the user can have started from: the one noted with the edit and the one
      // last read into the tab. Both are taken before the write is awaited.
      const known = [get().fileEdits[tabId]?.from, tab.content];
      const changed = await writeOverKnown({ path: tab.path, workspace, threadId }, content, known);
      // A read that began before would bring the old text back.
      reads.begin(tabId);
      // The tab takes over what was found in the file, and the error tells the caller that the
      // save did not go through. The edit is not removed on this path, so the user's text is not
      // lost here.
      if (changed) {
        patch(tabId, { ...changed, loading: false, error: undefined });
        throw new Error(CHANGED_ELSEWHERE);
      }
      // The state is read after the write, not before, because the user may have typed on while it
      // ran.
      set(withoutSavedEdit(get(), tabId, content));
      patch(tabId, { content, loading: false, error: undefined });
    },

    downloadActiveAdHocTab: () => {
      // An empty file can be downloaded, as only undefined content counts as missing. Web pages
      // have no content and stop here, as does a file not read yet.
      const { content, encoding, title, mimeType } = find(get().adHocActiveTabId) ?? {};
      if (content === undefined || !encoding || !title) return;
      fileService.downloadFile(content, title, mimeType || 'text/plain', encoding);
    },
    copyActiveAdHocTab: async () => {
      const { content, encoding } = find(get().adHocActiveTabId) ?? {};
      // Content in another encoding is not plain text, so nothing is copied.
      if (content !== undefined && encoding === 'utf8') await navigator.clipboard.writeText(content);
    },

    openExternal: async (target) => {
      try {
        await fileService.openExternal(target);
      } catch (error) {
        reportHandled(error);
        console.error('[panel-store] Could not open:', error);
        const message = `Could not open ${target}. ${errorText(error, '')}`;
        get().addNotification({ type: 'error', message, dismissed: false, copyText: target });
        // Whoever pressed a link sees at once what became of it, with the address to copy.
        get().offerTab(NOTIFICATIONS_TAB);
        // `offerTab` opens the panel only if `mayPanelOpen` agrees; after a press on a link it
        // opens in any case.
        set({ isOpen: true });
      }
    },
  };
}

/** The host of a page that may be shown; nothing for any other address. */
function webHost(address: string): string | undefined {
  // `new URL` throws for an address without a scheme, which ends in the catch. One that parses
  // with another scheme, such as `mailto:`, is refused with a warning.
  try {
    const { protocol, hostname } = new URL(address);
    if (protocol === 'http:' || protocol === 'https:') return hostname;
    console.warn('Blocked unsafe URL scheme:', protocol);
  } catch (error) {
    reportHandled(error);
    console.warn('Invalid URL:', address);
  }
  return undefined;
}
