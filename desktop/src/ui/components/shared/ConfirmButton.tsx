import { type ReactNode, useEffect, useState } from 'react';
import { announce } from '../../lib/announce';
import { Button, type ButtonProps } from './Button';

interface ConfirmButtonProps extends Omit<ButtonProps, 'onClick'> {
  onConfirm: () => void;
  /** What the button says once it is armed. */
  confirm?: ReactNode;
  /** Its name and hint then, where they say more than that. */
  armed?: Pick<ButtonProps, 'title' | 'aria-label'>;
  /** How long it waits for the second press. */
  armedMs?: number;
}

/** Takes something away that can be had again, at the second press. What is lost for good is asked in a `Dialog`. */
export function ConfirmButton({
  onConfirm,
  confirm = 'Confirm',
  armed = { 'aria-label': undefined },
  armedMs = 3000,
  children,
  variant = 'destructive-ghost',
  ...rest
}: ConfirmButtonProps) {
  const [isArmed, setArmed] = useState(false);
  useEffect(() => {
    if (!isArmed) return;
    announce('Press again to confirm.');
    const timer = setTimeout(() => setArmed(false), armedMs);
    return () => clearTimeout(timer);
  }, [isArmed, armedMs]);
  return (
    <Button
      {...rest}
      {...(isArmed ? armed : {})}
      data-armed={isArmed || undefined}
      variant={variant}
      onBlur={() => setArmed(false)}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || !isArmed) return;
        event.stopPropagation();
        setArmed(false);
      }}
      onClick={({ detail }) => {
        // The second half of a double click is no second thought.
        if (isArmed && detail > 1) return;
        setArmed(!isArmed);
        if (isArmed) onConfirm();
      }}
    >
      {isArmed ? confirm : children}
    </Button>
  );
}
