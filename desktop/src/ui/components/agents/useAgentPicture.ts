/*
 * Changes an agent's picture through the agents store, by upload or by shuffle, and names the
 * change under way in `busy`, which goes back to null when the work is done.
 */
import { useState } from 'react';
import { useAgentsStore } from '../../store/useAgentsStore';

/** Gives an agent another picture at once. */
export function useAgentPicture(slug: string) {
  const [busy, setBusy] = useState<'upload' | 'shuffle' | null>(null);
  const run = async (kind: 'upload' | 'shuffle', work: () => Promise<unknown>) => {
    setBusy(kind);
    await work();
    setBusy(null);
  };
  const { uploadAgentAvatar, shuffleAgentAvatar } = useAgentsStore.getState();
  return {
    busy,
    onPhoto: (file: File) => void run('upload', () => uploadAgentAvatar(slug, file)),
    onShuffle: () => void run('shuffle', () => shuffleAgentAvatar(slug)),
  };
}
