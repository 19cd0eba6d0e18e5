/**
 * Marks what is open now among its neighbours with a bar: the colour of a sheet alone is hard to see, and goes where
 * the system chooses the colours. The marked box must be positioned.
 */
const bar = 'before:absolute before:rounded-full before:bg-accent forced-colors:before:bg-[Highlight]';

export const currentMark = {
  /** For entries one below the other. */
  atSide: `${bar} before:inset-y-2 before:left-0 before:w-[3px]`,
  /** For entries side by side. */
  below: `${bar} before:inset-x-2.5 before:bottom-0 before:h-0.5`,
};
