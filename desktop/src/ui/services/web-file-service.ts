/** Files of the viewer, addresses to open and downloads: the same operations with and without the desktop. */
import { assertOk } from '../../shared/api-errors';
import { reportHandled } from '../../shared/report-handled';
import { apiFetch, hasDesktopBridge, jsonRequest } from './api-client';
import { decodeBase64 } from './base64';
import { desktopBridge } from './desktop-bridge';

/**
 * content is plain text or base64, as encoding says; reading hands it on undecoded.
 */
export interface ViewerFile {
  content: string;
  encoding: 'utf8' | 'base64';
  mimeType: string;
  absolutePath: string;
}

export interface FileService {
  readFile: (path: string, workspace: string, threadId: string) => Promise<ViewerFile>;
  /** The same, but nothing where no such file is. */
  findFile: (path: string, workspace: string, threadId: string) => Promise<ViewerFile | undefined>;
  writeFile: (path: string, workspace: string, threadId: string, content: string) => Promise<void>;
  /** Opens an address, and on the desktop also a local path, outside the page. */
  openExternal: (target: string) => Promise<void>;
  downloadFile: (content: string, fileName: string, mimeType: string, encoding?: string) => void;
}

const viewerPath = (path: string, workspace: string, threadId: string): string =>
  `/api/viewer/file?${new URLSearchParams({ path, workspace, thread_id: threadId })}`;

/**
 * Shared by readFile and findFile, which differ only in how they take a 404. Cookies are asked for
 * explicitly only without the desktop.
 */
function askForFile(path: string, workspace: string, threadId: string): Promise<Response> {
  const isDesktop = hasDesktopBridge();
  return apiFetch(viewerPath(path, workspace, threadId), {
    headers: { 'X-UI-Type': isDesktop ? 'desktop' : 'web' },
    ...(isDesktop ? {} : { credentials: 'include' }),
  });
}

/**
 * The status is checked first, so the body of a failed answer is never taken for a file.
 */
async function contentOf(response: Response): Promise<ViewerFile> {
  await assertOk(response, `Failed to read file: ${response.status}`);
  return response.json();
}

export class WebFileService implements FileService {
  async readFile(path: string, workspace: string, threadId: string): Promise<ViewerFile> {
    return contentOf(await askForFile(path, workspace, threadId));
  }

  async findFile(path: string, workspace: string, threadId: string): Promise<ViewerFile | undefined> {
    const response = await askForFile(path, workspace, threadId);
    // Has to come before contentOf, which rejects on a 404 as on other failures.
    return response.status === 404 ? undefined : contentOf(response);
  }

  async writeFile(path: string, workspace: string, threadId: string, content: string): Promise<void> {
    const response = await apiFetch(viewerPath(path, workspace, threadId), jsonRequest('PUT', { content }));
    await assertOk(response, `Failed to write file: ${response.status}`);
  }

  async openExternal(target: string): Promise<void> {
    if (!/^https?:\/\//.test(target)) {
      throw new Error('Cannot open local files in browser. Use download instead.');
    }
    // Checked before a window is opened, so a bad address leaves no blank one behind.
    const address = checkedAddress(target);
    // With the feature "noopener" the browser never says whether it has opened anything. The page itself
    // already asks for no referrer.
    const opened = window.open('about:blank', '_blank');
    // window.open gives null when the browser blocks the window.
    if (!opened) throw new Error('Could not open browser window');
    // Cut while the window is still blank: the page loaded next never gets a handle on this one.
    opened.opener = null;
    // replace keeps the blank page out of the new window's history.
    opened.location.replace(address);
  }

  downloadFile(content: string, fileName: string, mimeType: string, encoding?: string): void {
    // Base64 is turned into bytes first; with any other encoding, or none, the string itself is
    // written, which Blob stores as UTF-8.
    const data = encoding === 'base64' ? decodeBase64(content) : content;
    const address = URL.createObjectURL(new Blob([data], { type: mimeType }));
    const link = document.createElement('a');
    link.href = address;
    link.download = fileName;
    link.click();
    // Until it is revoked, the object URL keeps the blob in memory.
    URL.revokeObjectURL(address);
  }
}

/**
 * Gives the address as the URL parser normalises it. The scheme error thrown inside is caught here
 * too, so callers see "Invalid URL" for every failure, and the cause only goes to reportHandled.
 */
function checkedAddress(target: string): string {
  try {
    const address = new URL(target);
    if (address.protocol !== 'http:' && address.protocol !== 'https:') throw new Error('Unsafe URL scheme');
    return address.href;
  } catch (error) {
    reportHandled(error);
    throw new Error('Invalid URL');
  }
}

/**
 * Reading, writing and downloading are inherited; only opening differs, since the desktop also
 * takes local paths.
 */
export class DesktopFileService extends WebFileService {
  override async openExternal(target: string): Promise<void> {
    // Looked up at each call. Without the function, the web rules apply and local paths are
    // refused.
    const open = desktopBridge()?.openExternal;
    await (open ? open(target) : super.openExternal(target));
  }
}

export const createFileService = (): FileService =>
  hasDesktopBridge() ? new DesktopFileService() : new WebFileService();

/**
 * The class is chosen once, when this module loads; a bridge set later doesn't change it.
 */
export const fileService = createFileService();
