import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

// The theme's own names, so that a text size is not taken for a text colour.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['reading'],
      shadow: ['float', 'dialog'],
      animate: ['appear', 'late', 'rise', 'float-in', 'float-out'],
    },
  },
});

/** Joins class names; of two that set the same property the later one stays. */
export const mergeClassNames = (...inputs: ClassValue[]): string => merge(clsx(inputs));
