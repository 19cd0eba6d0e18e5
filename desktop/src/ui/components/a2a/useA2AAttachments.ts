/** The files chosen in one composer: each is uploaded by itself before the message is sent with their ids. */
import { useMemo } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { isText } from '../../../shared/values';
import { uploadThroughDesktop } from '../../services/api-client';
import { desktopBridge } from '../../services/desktop-bridge';
import { changeMessageFile, changeMessageFiles, type MessageFile, useMessageFiles } from '../../store/message-drafts';
import { userScope } from '../../store/user-scope';

const PATH = '/api/a2a/attachments/upload';
const user = userScope(() => {});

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

async function upload(file: File): Promise<Partial<MessageFile>> {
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

/** They wait with the draft of their message, in the same place. */
export function useA2AAttachments(place: string) {
  const attachments = useMessageFiles(place);
  const actions = useMemo(
    () => ({
      addFiles: async (files: Iterable<File> | null | undefined) => {
        const isSame = user.same();
        // The list of a file field empties itself once the field is cleared for the next choice.
        for (const file of [...(files ?? [])]) {
          const { name, size } = file;
          const id = crypto.randomUUID();
          changeMessageFiles(place, (held) => [...held, { id, name, size, status: 'uploading' }]);
          const result = await upload(file);
          if (!isSame()) return;
          changeMessageFile(id, result);
        }
      },
      removeAttachment: (id: string) => changeMessageFiles(place, (held) => held.filter((file) => file.id !== id)),
      clearAttachments: () => changeMessageFiles(place, () => []),
    }),
    [place],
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
