import type { ReactNode } from 'react';

/** Stands where a part of the application will be. */
export const ComingLater = ({ children }: { children: ReactNode }) => (
  <div className="grid size-full place-items-center p-8 text-center text-balance text-ink-500">
    <p>{children}</p>
  </div>
);
