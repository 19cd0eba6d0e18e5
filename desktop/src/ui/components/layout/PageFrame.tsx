import { type ReactNode, useRef } from 'react';
import { useRoom } from '../../lib/room';
import { useAppStore } from '../../store/useAppStore';
import { mergeClassNames } from '../shared/mergeClassNames';
import { UpdateBannerHost } from './UpdateBannerHost';
import { useGivingWay } from './useGivingWay';

/** The place of the chosen tab's page and the panel beside it. What lies under something else is out of reach. */
export function PageFrame({ children }: { children: ReactNode }) {
  const page = useRef<HTMLElement>(null);
  useGivingWay(page);
  const isSidebarShown = useAppStore((state) => !state.sidebarCollapsed);
  const isUnderSidebar = useRoom((room) => !room.forSidebar) && isSidebarShown;
  return (
    <main
      ref={page}
      tabIndex={-1}
      className={mergeClassNames(
        // Clipped, not hidden: nothing that is brought into sight may move the page under the title bar.
        'relative flex min-w-0 flex-1 overflow-clip outline-none',
        isUnderSidebar && 'invisible',
      )}
    >
      <UpdateBannerHost />
      <div className="flex min-w-0 flex-1 [&:has(>[data-covers])>:not([data-covers])]:invisible">{children}</div>
    </main>
  );
}
