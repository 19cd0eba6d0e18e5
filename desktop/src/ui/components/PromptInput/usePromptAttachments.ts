/*
 * Keeps the attachments of a thread in the store and uploads them. `add` shows a chip for each
 * file at once and fills in its result later, `takeUploaded` hands the files over for sending, and
 * `remove` drops their chips. Edits go through `change`, which afterwards clears a hint that no
 * longer applies. Sending is held back while a file is uploading or has failed.
 */
import { useMemo } from 'react';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { PromptResource } from '../../../shared/types';
import { uploadThreadAttachment } from '../../services/chat-thread';
import { type PromptAttachment, useAppStore } from '../../store/useAppStore';

export const MAX_PROMPT_ATTACHMENT_BYTES = 50 * 1024 * 1024;
export const NO_THREAD_TEXT = 'Start the thread first before attaching files.';
const WAIT_TEXT = 'Wait for file uploads to finish before sending.';
const FAILED_TEXT = 'Remove failed attachments before sending.';
const UNREADABLE_TEXT = 'This file cannot be read. Folders cannot be attached.';

/**
 * One shared array gives the selector the same reference on every read; a new empty one each time
 * would look like a change.
 */
const NONE: PromptAttachment[] = [];

/**
 * Files are uploaded to the open thread as soon as they are added; each one's fate is shown on its own chip. They
 * belong to that thread, and wait there for its next prompt.
 */
export function usePromptAttachments(sessionId: string | null) {
  const attachments = useAppStore((state) => state.attachments[sessionId ?? ''] ?? NONE);
  const actions = useMemo(
    () => ({
      add: async (files: File[]) => {
        if (files.length === 0) return;
        if (!sessionId) return useAppStore.getState().setGlobalError(NO_THREAD_TEXT);
        // Names may repeat, so each file gets an id of its own by which its result finds the right
        // chip.
        const added = files.map((file) => ({ file, id: crypto.randomUUID() }));
        change(sessionId, (shown) => [
          ...shown,
          ...added.map(({ id, file: { name, size } }) => ({ id, name, size, status: 'uploading' as const })),
        ]);
        await Promise.all(
          added.map(async ({ id, file }) => {
            const result = await upload(sessionId, file);
            // Edits the list as it stands when the upload ends: a chip removed meanwhile matches
            // nothing and stays gone. `upload` returns failures as a result, so one bad file
            // doesn't cut short the wait for the others.
            change(sessionId, (shown) => shown.map((chip) => (chip.id === id ? { ...chip, ...result } : chip)));
          }),
        );
      },

      remove: (ids: string[]) => {
        if (sessionId) change(sessionId, (shown) => shown.filter(({ id }) => !ids.includes(id)));
      },

      /** The files to send, or nothing when the user must wait or decide first. */
      takeUploaded: (): { ids: string[]; resources: PromptResource[] } | null => {
        // Read at the time of the call, not from the last render, so a status that has just
        // changed counts.
        const held = useAppStore.getState().attachments[sessionId ?? ''] ?? NONE;
        const hint = hintFor(held);
        if (hint) {
          useAppStore.getState().setGlobalError(hint);
          return null;
        }
        return { ids: held.map(({ id }) => id), resources: held.flatMap(({ resource }) => resource ?? []) };
      },
    }),
    [sessionId],
  );
  return { attachments, ...actions };
}

function change(sessionId: string, edit: (attachments: PromptAttachment[]) => PromptAttachment[]): void {
  useAppStore.getState().changeAttachments(sessionId, edit);
  takeBackAnsweredHint(sessionId);
}

async function upload(threadId: string, file: File): Promise<Partial<PromptAttachment>> {
  // A file of exactly 52,428,800 bytes passes; one byte more gives an error chip naming the 50 MB
  // limit, without a request.
  if (file.size > MAX_PROMPT_ATTACHMENT_BYTES) {
    return { status: 'error', error: `File exceeds ${MAX_PROMPT_ATTACHMENT_BYTES / (1024 * 1024)} MB limit` };
  }
  try {
    const { uri, name, size, type } = await uploadThreadAttachment(threadId, file);
    return { status: 'uploaded', resource: { uri, title: name || file.name, size, type } };
  } catch (error) {
    reportHandled(error);
    // Of a folder the browser says that it could not be found.
    const isUnreadable = error instanceof DOMException;
    return { status: 'error', error: isUnreadable ? UNREADABLE_TEXT : errorText(error, 'Upload failed') };
  }
}

function hintFor(attachments: PromptAttachment[]): string | null {
  // Uploading comes first: with one file on its way and one failed, the user is told to wait.
  if (attachments.some(({ status }) => status === 'uploading')) return WAIT_TEXT;
  return attachments.some(({ status }) => status === 'error') ? FAILED_TEXT : null;
}

/** A hint that the user has followed must not go on asking. */
function takeBackAnsweredHint(sessionId: string): void {
  const { globalError, setGlobalError, attachments, activeSessionId } = useAppStore.getState();
  const isHint = globalError === WAIT_TEXT || globalError === FAILED_TEXT;
  // If the wait hint is showing and the last upload fails, `hintFor` gives the other text, so the
  // old hint is cleared, not replaced. Changes in a thread that isn't open leave the message
  // alone.
  if (isHint && sessionId === activeSessionId && hintFor(attachments[sessionId] ?? NONE) !== globalError) {
    setGlobalError(null);
  }
}
