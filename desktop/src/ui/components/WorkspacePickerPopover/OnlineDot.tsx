import { mergeClassNames } from '../shared/mergeClassNames';

/** Its row says in words, or by its place among others, what the colour says. */
export const OnlineDot = ({ isOnline }: { isOnline: boolean }) => (
  <span
    aria-hidden="true"
    className={mergeClassNames(
      'mt-[7px] size-1.5 shrink-0 rounded-full',
      isOnline ? 'bg-success' : 'border border-ink-400 bg-transparent',
    )}
  />
);
