/** Files that the page uploads to the service. */
import type { UploadFileRequest } from '../../shared/types';
import { getAuthHeader } from './auth';
import { backendUrl, bodyText, failureOf, renewSessionAfter } from './backend-client';

/** On a connection that has died without a sign no answer ever comes; one that is only slow has its time. */
const SMALL_MS = 60_000;
const SLOWEST_BYTES_PER_MS = 5;

export async function uploadFile(request: UploadFileRequest): Promise<unknown> {
  const form = new FormData();
  const file = new Blob([request.data as Uint8Array<ArrayBuffer>], { type: request.mimeType });
  form.append(request.fieldName, file, request.fileName);
  const limit = AbortSignal.timeout(SMALL_MS + Math.ceil(file.size / SLOWEST_BYTES_PER_MS));
  return sendForm(request.path, form, await getAuthHeader(), limit);
}

/** Sends a form with files, in the name of whoever the header stands for. */
export async function sendForm(
  path: string,
  body: FormData,
  headers: Record<string, string>,
  signal?: AbortSignal,
): Promise<unknown> {
  const reply = await fetch(backendUrl(path), { method: 'POST', headers, body, signal });
  renewSessionAfter(reply, headers);
  if (!reply.ok) throw failureOf(reply, (await bodyText(reply)) || `Upload failed (${reply.status})`);
  return reply.json();
}
