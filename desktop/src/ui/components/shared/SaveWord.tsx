import type { SaveState } from '../../lib/useSaveStatus';

const words: Partial<Record<SaveState, string>> = { saving: 'Saving...', saved: 'Saved' };

/** How a setting that saves itself stands, in a word beside it. */
export const SaveWord = ({ state }: { state?: SaveState }) => (
  <span role="status" className="text-sm text-ink-500">
    {state && words[state]}
  </span>
);
