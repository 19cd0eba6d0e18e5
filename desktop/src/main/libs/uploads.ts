/** Files that the page uploads to the service. */
import { reportHandled } from '../../shared/report-handled';
import type { UploadFileRequest } from '../../shared/types';
import { getAuthHeader } from './auth';
import { backendUrl } from './backend-client';

export async function uploadFile(request: UploadFileRequest): Promise<unknown> {
  const headers = await getAuthHeader();
  const form = new FormData();
  const file = new Blob([request.data as Uint8Array<ArrayBuffer>], { type: request.mimeType });
  form.append(request.fieldName, file, request.fileName);
  const reply = await fetch(backendUrl(request.path), { method: 'POST', headers, body: form });
  if (reply.ok) return reply.json();
  const text = await reply.text().catch((error: unknown) => {
    reportHandled(error, 'desktop/src/main/libs/uploads:1');
    return '';
  });
  throw new Error(text || `Upload failed (${reply.status})`);
}
