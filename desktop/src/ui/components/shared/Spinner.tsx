import { mergeClassNames } from './mergeClassNames';

interface SpinnerProps {
  /** Edge length in pixels. */
  size?: number;
  className?: string;
}

/** The turning ring alone, for use beside a word that says what is going on. */
export function Spinner({ size = 14, className }: SpinnerProps) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth={2}
      className={mergeClassNames('shrink-0 animate-spin', className)}
      aria-hidden="true"
    >
      <circle cx="8" cy="8" r="6.5" opacity={0.2} />
      <path d="M14.5 8A6.5 6.5 0 0 0 8 1.5" strokeLinecap="round" />
    </svg>
  );
}

/** A spinner with its sentence, announced as a status. */
export function SpinnerLine({ text, className }: { text: string; className?: string }) {
  return (
    <div role="status" className={mergeClassNames('flex items-center gap-2 text-base text-ink-500', className)}>
      <Spinner />
      {text}
    </div>
  );
}
