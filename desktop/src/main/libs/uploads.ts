/** Files that the page uploads to the service. */
import type { UploadFileRequest } from '../../shared/types';
import { backendUrl, bodyText, sendAuthorized } from './backend-client';

export async function uploadFile(request: UploadFileRequest): Promise<unknown> {
  const form = new FormData();
  const file = new Blob([request.data as Uint8Array<ArrayBuffer>], { type: request.mimeType });
  form.append(request.fieldName, file, request.fileName);
  const reply = await sendAuthorized((headers) =>
    fetch(backendUrl(request.path), { method: 'POST', headers, body: form }),
  );
  if (!reply.ok) throw new Error((await bodyText(reply)) || `Upload failed (${reply.status})`);
  return reply.json();
}
