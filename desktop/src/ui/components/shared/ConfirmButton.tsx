import { type ReactNode, useEffect, useState } from 'react';
import { announce } from '../../lib/announce';
import { Button, type ButtonProps } from './Button';

const ARMED_MS = 3000;

interface ConfirmButtonProps extends Omit<ButtonProps, 'onClick'> {
  onConfirm: () => void;
  /** What the button says once it is armed. */
  confirm?: ReactNode;
  /** Its name and hint then, where they say more than that. */
  armed?: Pick<ButtonProps, 'title' | 'aria-label'>;
}

/** Takes something away that can be had again, at the second press. What is lost for good is asked in a `Dialog`. */
export function ConfirmButton({
  onConfirm,
  confirm = 'Confirm',
  armed = { 'aria-label': undefined },
  children,
  variant = 'destructive-ghost',
  ...rest
}: ConfirmButtonProps) {
  const [isArmed, setArmed] = useState(false);
  useEffect(() => {
    if (!isArmed) return;
    announce('Press again to confirm.');
    const timer = setTimeout(() => setArmed(false), ARMED_MS);
    return () => clearTimeout(timer);
  }, [isArmed]);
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
