/** Files that the page uploads to the service. */
import type { UploadFileRequest } from '../../shared/types';
import { getAuthHeader } from './auth';
import { backendUrl, bodyText, renewSessionAfter } from './backend-client';

export async function uploadFile(request: UploadFileRequest): Promise<unknown> {
  const headers = await getAuthHeader();
  const form = new FormData();
  const file = new Blob([request.data as Uint8Array<ArrayBuffer>], { type: request.mimeType });
  form.append(request.fieldName, file, request.fileName);
  const reply = await fetch(backendUrl(request.path), { method: 'POST', headers, body: form });
  renewSessionAfter(reply, headers);
  if (!reply.ok) throw new Error((await bodyText(reply)) || `Upload failed (${reply.status})`);
  return reply.json();
}
