import { useCallback, useMemo, useRef, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import type { PromptResource } from '../../../shared/types';
import { errorText } from '../../lib/error-text';
import { uploadThreadAttachment } from '../../services/chat-thread';
import { useAppStore } from '../../store/useAppStore';

export const MAX_PROMPT_ATTACHMENT_BYTES = 50 * 1024 * 1024;
export const NO_THREAD_TEXT = 'Start the thread first before attaching files.';
const WAIT_TEXT = 'Wait for file uploads to finish before sending.';
const FAILED_TEXT = 'Remove failed attachments before sending.';

/** One file being attached. */
export interface PromptAttachment {
  id: string;
  name: string;
  size: number;
  status: 'uploading' | 'uploaded' | 'error';
  error?: string;
  resource?: PromptResource;
}

const NONE: PromptAttachment[] = [];

/** Files are uploaded to the open thread as soon as they are added; each one's fate is shown on its own chip. */
export function usePromptAttachments() {
  const [attachments, setShown] = useState(NONE);
  const held = useRef(NONE);

  const change = useCallback((edit: (attachments: PromptAttachment[]) => PromptAttachment[]) => {
    held.current = edit(held.current);
    setShown(held.current);
    takeBackAnsweredHint(held.current);
  }, []);

  const add = useCallback(
    async (files: File[]) => {
      const { activeSessionId: threadId, setGlobalError } = useAppStore.getState();
      if (files.length === 0) return;
      if (!threadId) return setGlobalError(NO_THREAD_TEXT);
      const added = files.map((file) => ({ file, id: crypto.randomUUID() }));
      change((shown) => [
        ...shown,
        ...added.map(({ id, file: { name, size } }) => ({ id, name, size, status: 'uploading' as const })),
      ]);
      await Promise.all(
        added.map(async ({ id, file }) => {
          const result = await upload(threadId, file);
          change((shown) => shown.map((chip) => (chip.id === id ? { ...chip, ...result } : chip)));
        }),
      );
    },
    [change],
  );

  const remove = useCallback(
    (ids: string[]) => change((shown) => shown.filter(({ id }) => !ids.includes(id))),
    [change],
  );

  /** The files to send, or nothing when the user must wait or decide first. */
  const takeUploaded = useCallback((): { ids: string[]; resources: PromptResource[] } | null => {
    const hint = hintFor(held.current);
    if (hint) {
      useAppStore.getState().setGlobalError(hint);
      return null;
    }
    return {
      ids: held.current.map(({ id }) => id),
      resources: held.current.flatMap(({ resource }) => resource ?? []),
    };
  }, []);

  return useMemo(() => ({ attachments, add, remove, takeUploaded }), [attachments, add, remove, takeUploaded]);
}

async function upload(threadId: string, file: File): Promise<Partial<PromptAttachment>> {
  if (file.size > MAX_PROMPT_ATTACHMENT_BYTES) {
    return { status: 'error', error: `File exceeds ${MAX_PROMPT_ATTACHMENT_BYTES / (1024 * 1024)} MB limit` };
  }
  try {
    const { uri, name, size, type } = await uploadThreadAttachment(threadId, file);
    return { status: 'uploaded', resource: { uri, title: name || file.name, size, type } };
  } catch (error) {
    reportHandled(error, 'desktop/src/ui/components/PromptInput:1');
    return { status: 'error', error: errorText(error, 'Upload failed') };
  }
}

function hintFor(attachments: PromptAttachment[]): string | null {
  if (attachments.some(({ status }) => status === 'uploading')) return WAIT_TEXT;
  return attachments.some(({ status }) => status === 'error') ? FAILED_TEXT : null;
}

/** A hint that the user has followed must not go on asking. */
function takeBackAnsweredHint(attachments: PromptAttachment[]): void {
  const { globalError, setGlobalError } = useAppStore.getState();
  const isHint = globalError === WAIT_TEXT || globalError === FAILED_TEXT;
  if (isHint && hintFor(attachments) !== globalError) setGlobalError(null);
}
