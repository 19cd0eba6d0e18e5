/** The files chosen in one composer: each is uploaded by itself before the message is sent with their ids. */
import { useMemo, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { isText } from '../../../shared/values';
import { uploadThroughDesktop } from '../../services/api-client';
import { desktopBridge } from '../../services/desktop-bridge';
import type { ChosenFile } from '../shared/AttachmentChips';

export interface PendingAttachment extends ChosenFile {
  uploadId?: string;
}

const PATH = '/api/a2a/attachments/upload';

export async function uploadA2AAttachment(file: File): Promise<{ upload_id?: string }> {
  if (desktopBridge()?.api?.uploadFile) {
    return uploadThroughDesktop(PATH, file, file.type || 'application/octet-stream');
  }
  const body = new FormData();
  body.append('file', file);
  const reply = await fetch(PATH, { method: 'POST', body, credentials: 'include' });
  if (reply.ok) return reply.json();
  throw new Error((await reply.text().catch(() => '')) || `Upload failed (${reply.status})`);
}

async function upload(file: File): Promise<Partial<PendingAttachment>> {
  try {
    const uploadId = (await uploadA2AAttachment(file))?.upload_id;
    // Without an id the message would leave without its file.
    if (!isText(uploadId)) throw new Error('Upload failed');
    return { status: 'uploaded', uploadId };
  } catch (error) {
    reportHandled(error);
    return { status: 'error', error: error instanceof Error ? error.message : 'Upload failed' };
  }
}

export function useA2AAttachments() {
  const [attachments, setAttachments] = useState<PendingAttachment[]>([]);
  const actions = useMemo(
    () => ({
      addFiles: async (files: Iterable<File> | null | undefined) => {
        // The list of a file field empties itself once the field is cleared for the next choice.
        for (const file of [...(files ?? [])]) {
          const { name, size } = file;
          const id = crypto.randomUUID();
          setAttachments((shown) => [...shown, { id, name, size, status: 'uploading' }]);
          const result = await upload(file);
          setAttachments((shown) => shown.map((entry) => (entry.id === id ? { ...entry, ...result } : entry)));
        }
      },
      removeAttachment: (id: string) => setAttachments((shown) => shown.filter((entry) => entry.id !== id)),
      clearAttachments: () => setAttachments([]),
    }),
    [],
  );
  return {
    ...actions,
    attachments,
    isUploading: attachments.some(({ status }) => status === 'uploading'),
    /** One that has failed stands in the way until it is removed. */
    isReady: attachments.every(({ status }) => status === 'uploaded'),
    uploadIds: attachments.flatMap(({ status, uploadId }) => (status === 'uploaded' && uploadId ? [uploadId] : [])),
  };
}

export type A2AAttachments = ReturnType<typeof useA2AAttachments>;
