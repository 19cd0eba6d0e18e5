/** Files that came with a message: the desktop saves one in the Downloads folder and opens it with its own program. */
import { assertOk } from '../../shared/api-errors';
import { useAuthStore } from '../store/useAuthStore';
import { desktopBridge } from './desktop-bridge';
import { fileService } from './web-file-service';

export interface AttachmentResource {
  /** A path of the service or a web address. */
  uri: string;
  /** The file name to save under. */
  title: string;
}

const UPLOADS = '/api/workspace/uploads/';
const DOWNLOADED = [UPLOADS, '/api/a2a/attachments/', '/api/channels/media/'];

/** Resolves once the system was asked to open the file. */
export async function openAttachment({ uri, title }: AttachmentResource): Promise<void> {
  const bridge = desktopBridge();
  if (!bridge) return fileService.openExternal(await resolveAttachmentUrl(uri));
  if (DOWNLOADED.some((path) => uri.startsWith(path))) {
    await bridge.downloadAndOpenAttachment({ uri, filename: title });
    return;
  }
  // It came with somebody's message: anything but a web page could be a program of this computer.
  if (!/^https?:\/\//i.test(uri)) throw new Error('Unsupported attachment URI');
  await bridge.openExternal(uri);
}

export async function resolveAttachmentUrl(uri: string): Promise<string> {
  if (!uri.startsWith('/')) return uri;
  if (!uri.startsWith(UPLOADS)) return new URL(uri, location.origin).href;
  const headers = await useAuthStore.getState().getAuthHeader();
  const response = await fetch(uri, { headers, redirect: 'manual' });
  const target = response.status >= 300 && response.status < 400 && response.headers.get('Location');
  if (target) return target;
  await assertOk(response, `Failed to open attachment: ${response.status}`);
  return response.url;
}
