import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import appIcon from '../../assets/app-icon.svg';
import { Button } from '../shared/Button';
import { mergeClassNames } from '../shared/mergeClassNames';
import { useStrayClickGuard } from '../shared/useStrayClickGuard';

export const APP_ICON_URL = appIcon;

/** The product's icon, large where it greets and small above a form. */
export const AppIcon = ({ large = false }: { large?: boolean }) => (
  <img
    src={APP_ICON_URL}
    alt={large ? 'Halvane icon' : ''}
    draggable={false}
    className={large ? 'size-18' : 'size-11'}
  />
);

interface AuthFrameProps {
  children: ReactNode;
  onBack?: () => void;
  /** Quiet text at the bottom of the window. */
  footer?: ReactNode;
  /** For a screen that stands by itself, in the middle of the window. */
  centred?: boolean;
}

/**
 * The column of every screen before the main layout. It hangs from one height, so that nothing moves when a message
 * appears or the next step is taller, and scrolls where the window is too low for it.
 */
export const AuthFrame = ({ children, onBack, footer, centred }: AuthFrameProps) => (
  <main
    onClickCapture={useStrayClickGuard()}
    className={mergeClassNames(
      'relative flex min-h-full flex-col items-center px-6 pb-5',
      centred ? 'pt-14' : 'pt-[max(3.5rem,calc(48vh-15.5rem))]',
    )}
  >
    {onBack && (
      <Button variant="ghost" size="sm" onClick={onBack} className="no-drag absolute top-11 left-5 gap-1 px-2">
        <ArrowLeft size={14} aria-hidden="true" />
        Back
      </Button>
    )}
    <div
      className={mergeClassNames(
        'flex w-full max-w-88 animate-rise flex-col items-center',
        centred ? 'my-auto' : 'mb-auto',
      )}
    >
      {children}
    </div>
    {footer && <div className="mt-6 text-xs text-ink-500">{footer}</div>}
  </main>
);
