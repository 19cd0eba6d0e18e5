/*
 * Fills the error form of `MessageBox` with a retry button as its action, so the failure is
 * announced as an alert. It neither counts tries nor hides itself; the caller removes it.
 */
import type { ReactNode } from 'react';
import { Button } from './Button';
import { MessageBox } from './MessageBox';
import { mergeClassNames } from './mergeClassNames';

interface RetryBoxProps {
  /** What has failed. */
  children: ReactNode;
  onRetry: () => void;
  className?: string;
}

/** A failure that another try may mend. */
export const RetryBox = ({ children, onRetry, className }: RetryBoxProps) => (
  <MessageBox
    tone="error"
    className={mergeClassNames('items-center', className)}
    action={
      <Button variant="secondary" size="sm" onClick={onRetry}>
        Try again
      </Button>
    }
  >
    {children}
  </MessageBox>
);
