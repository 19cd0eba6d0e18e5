import { responseErrorMessage } from '../../../../shared/api-errors';
import { desktopBridge } from '../../../services/desktop-bridge';
import { useAuthStore } from '../../../store/useAuthStore';

export interface AttachmentResource {
  /** A path of the service, or a web address. */
  uri: string;
  /** The file name to save it under. */
  title: string;
}

const UPLOADS = '/api/workspace/uploads/';
const DOWNLOADED = [UPLOADS, '/api/a2a/attachments/', '/api/channels/media/'];

/** Opens an attachment in its own program, or in the browser. Fails with the text of whoever refused. */
export async function openAttachment({ uri, title }: AttachmentResource): Promise<void> {
  const bridge = desktopBridge();
  if (bridge?.downloadAndOpenAttachment && DOWNLOADED.some((path) => uri.startsWith(path))) {
    await bridge.downloadAndOpenAttachment({ uri, filename: title });
    return;
  }
  const address = await resolveAttachmentUrl(uri);
  if (bridge?.openExternal) await bridge.openExternal(address);
  else window.open(address, '_blank', 'noopener,noreferrer');
}

/** Where the file lies: uploads are handed out through a redirect. */
export async function resolveAttachmentUrl(uri: string): Promise<string> {
  if (/^https?:\/\//.test(uri) || !uri.startsWith('/')) return uri;
  const address = new URL(uri, window.location.origin).href;
  if (!uri.startsWith(UPLOADS)) return address;
  const headers = await useAuthStore.getState().getAuthHeader();
  const reply = await fetch(address, { headers, redirect: 'manual' });
  const location = reply.status >= 300 && reply.status < 400 && reply.headers.get('Location');
  if (location) return location;
  if (!reply.ok) throw new Error(await responseErrorMessage(reply, `Failed to open attachment: ${reply.status}`));
  return reply.url;
}
