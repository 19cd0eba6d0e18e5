import type { ReactNode } from 'react';
import { desktopBridge } from '../../services/desktop-bridge';
import { DesktopTitleBar } from '../layout/DesktopTitleBar';
import { UpdateBannerHost } from '../layout/UpdateBannerHost';
import { mergeClassNames } from './mergeClassNames';

/** The window around every screen that is not the main layout: the place to move it by, and update notices. */
export function WindowFrame({ children, scrollable = false }: { children: ReactNode; scrollable?: boolean }) {
  const isWindows = desktopBridge()?.platform === 'win32';
  return (
    <div className="relative flex h-full flex-col overflow-hidden">
      {isWindows ? (
        <DesktopTitleBar />
      ) : (
        <div aria-hidden="true" className="drag-region absolute inset-x-0 top-0 z-10 h-9" />
      )}
      <UpdateBannerHost belowTitleBar={isWindows} />
      <div className={mergeClassNames('min-h-0 flex-1', scrollable ? 'overflow-y-auto' : 'overflow-hidden')}>
        {children}
      </div>
    </div>
  );
}
