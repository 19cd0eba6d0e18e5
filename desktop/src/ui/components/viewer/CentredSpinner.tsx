import { Spinner } from '../shared/Spinner';

/** In the place of a file that is on its way. Most are there before anyone has seen it. */
export const CentredSpinner = () => (
  <div
    role="status"
    aria-label="Loading"
    className="flex size-full animate-late items-center justify-center text-ink-500"
  >
    <Spinner size={18} />
  </div>
);
