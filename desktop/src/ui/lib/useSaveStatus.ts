import { useEffect, useState } from 'react';

export type SaveState = 'saving' | 'saved' | 'error';

const SAVED_MS = 2000;

/** For a page whose settings are saved one by one, each as it is made: how the last of them stands. */
export function useSaveStatus<Key extends string>() {
  const [status, setStatus] = useState<{ key: Key; state: SaveState } | null>(null);
  useEffect(() => {
    if (status?.state !== 'saved') return;
    const timer = setTimeout(() => setStatus(null), SAVED_MS);
    return () => clearTimeout(timer);
  }, [status]);
  return {
    stateOf: (key: Key): SaveState | undefined => (status?.key === key ? status.state : undefined),
    hasFailed: status?.state === 'error',
    /** `write` answers whether it was saved. */
    save: async (key: Key, write: () => Promise<boolean>): Promise<boolean> => {
      setStatus({ key, state: 'saving' });
      const isSaved = await write();
      setStatus({ key, state: isSaved ? 'saved' : 'error' });
      return isSaved;
    },
  };
}
