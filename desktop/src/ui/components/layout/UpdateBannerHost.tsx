import { mergeClassNames } from '../shared/mergeClassNames';
import { UpdateBanner } from './UpdateBanner';

/** Holds the update banner above a screen without taking the pointer from what lies below. */
export const UpdateBannerHost = ({ belowTitleBar = false }: { belowTitleBar?: boolean }) => (
  <div
    className={mergeClassNames(
      'no-drag pointer-events-none absolute inset-x-0 z-40 flex justify-center px-4 *:pointer-events-auto',
      belowTitleBar ? 'top-13' : 'top-4',
    )}
  >
    <UpdateBanner />
  </div>
);
