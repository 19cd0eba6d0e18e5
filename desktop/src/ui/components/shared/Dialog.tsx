import { X } from 'lucide-react';
import { Dialog as Parts } from 'radix-ui';
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Button } from './Button';
import { wayBackTo } from './focus-handover';
import { mergeClassNames } from './mergeClassNames';

const widths = { sm: 'max-w-96', md: 'max-w-120', lg: 'max-w-160', xl: 'max-w-220' };

interface DialogProps {
  open: boolean;
  /** Asked for by Escape, a press outside and the close control. */
  onClose: () => void;
  title: ReactNode;
  description?: ReactNode;
  children?: ReactNode;
  /** Buttons at the lower right, the main one last. */
  footer?: ReactNode;
  /** Makes a form of it: Enter in a field does what the footer's button of type "submit" does. */
  onSubmit?: () => void;
  size?: keyof typeof widths;
  /** What has the focus first; otherwise the first control. */
  initialFocus?: RefObject<HTMLElement | null>;
  /** Off where a press beside the dialog must not lose what was typed. */
  closeOnOutsidePress?: boolean;
  /** Off where only its buttons may close it, since what was typed can't be had again quickly. */
  closeOnEscape?: boolean;
  /** Keeps the title for assistive technology alone. */
  hideTitle?: boolean;
  /** Accessible name of the close control. */
  closeLabel?: string;
  /** What was begun here must end here: until then the dialog stays. */
  isBusy?: boolean;
  /** For what goes on without the dialog: says so to somebody who has waited, and lets them close it. */
  leaveHint?: string;
  className?: string;
}

const PATIENCE_MS = 6000;

/** Whether something has been going on for longer than anybody likes to look at. */
function useIsSlow(isBusy: boolean): boolean {
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    if (!isBusy) return;
    const timer = setTimeout(() => setSlow(true), PATIENCE_MS);
    return () => {
      clearTimeout(timer);
      setSlow(false);
    };
  }, [isBusy]);
  return isSlow;
}

/** A modal sheet over everything else; the focus stays in it and returns to where it was. */
export function Dialog(props: DialogProps) {
  const {
    open,
    onClose,
    title,
    description,
    children,
    footer,
    onSubmit,
    size = 'sm',
    closeOnOutsidePress = true,
    closeOnEscape = true,
  } = props;
  const canLeave = useIsSlow(open && props.isBusy === true) && props.leaveHint !== undefined;
  const isHeld = props.isBusy && !canLeave;
  const goBack = useRef<() => void>(null);
  useLayoutEffect(() => {
    if (open) goBack.current = wayBackTo(document.activeElement);
  }, [open]);
  const content = (
    <>
      {children}
      {canLeave && (
        <p role="status" className="text-pretty text-ink-500">
          {props.leaveHint}
        </p>
      )}
      {footer && <div className="flex flex-wrap items-center justify-end gap-2 pt-1">{footer}</div>}
    </>
  );
  return (
    <Parts.Root open={open} onOpenChange={(next) => !next && !isHeld && onClose()}>
      <Parts.Portal>
        <Parts.Overlay className="fixed inset-0 z-50 grid animate-appear place-items-center overflow-y-auto bg-scrim p-3 sm:p-6">
          <Parts.Content
            {...(description ? {} : { 'aria-describedby': undefined })}
            onOpenAutoFocus={(event) => {
              if (!props.initialFocus?.current) return;
              event.preventDefault();
              props.initialFocus.current.focus();
            }}
            onCloseAutoFocus={(event) => {
              event.preventDefault();
              goBack.current?.();
            }}
            onEscapeKeyDown={(event) => {
              if (!closeOnEscape) event.preventDefault();
            }}
            onPointerDownOutside={(event) => {
              if (!closeOnOutsidePress) event.preventDefault();
            }}
            className={mergeClassNames(
              'relative flex w-full animate-rise flex-col gap-4 rounded-2xl bg-raised p-5 text-base text-ink-700 shadow-dialog outline-none forced-colors:border',
              widths[size],
              props.className,
            )}
          >
            <div className={props.hideTitle ? 'sr-only' : 'flex flex-col gap-1 pr-8'}>
              <Parts.Title className="text-lg font-semibold text-ink-900">{title}</Parts.Title>
              {description && <Parts.Description className="text-base text-ink-500">{description}</Parts.Description>}
            </div>
            {onSubmit ? (
              <form
                className="contents"
                onSubmit={(event) => {
                  event.preventDefault();
                  onSubmit();
                }}
              >
                {content}
              </form>
            ) : (
              content
            )}
            <Parts.Close asChild>
              <Button
                variant="ghost-icon"
                size="icon"
                aria-label={props.closeLabel ?? 'Close'}
                disabled={isHeld}
                className="absolute top-4 right-4"
              >
                <X size={16} aria-hidden="true" />
              </Button>
            </Parts.Close>
          </Parts.Content>
        </Parts.Overlay>
      </Parts.Portal>
    </Parts.Root>
  );
}
