import { useState } from 'react';
import type { A2AAttachment } from '../../../shared/a2a-records';
import { reportHandled } from '../../../shared/report-handled';

export type OpenFile = (attachment: A2AAttachment) => Promise<void>;

export const CANNOT_OPEN = "Couldn't open — click to retry";

/** Saving and opening a file takes a while, and may fail: whatever opens one says so. */
export function useFileOpening(attachment: A2AAttachment, onOpen: OpenFile) {
  const [state, setState] = useState<'idle' | 'opening' | 'error'>('idle');
  const open = async () => {
    if (state === 'opening') return;
    setState('opening');
    try {
      await onOpen(attachment);
      setState('idle');
    } catch (error) {
      reportHandled(error);
      setState('error');
    }
  };
  return { state, open };
}
