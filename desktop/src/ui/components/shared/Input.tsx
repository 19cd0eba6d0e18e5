import type { ComponentProps } from 'react';
import { useFieldLinks } from './Field';
import { mergeClassNames } from './mergeClassNames';

/** Its edge alone tells an empty field from the page. */
export const fieldLook =
  'w-full rounded-md border border-ink-400 bg-surface px-3 py-1.5 text-sm text-ink-700 transition-colors placeholder:text-ink-500 hover:border-ink-500 focus:border-accent focus:outline-1 focus:outline-offset-0 focus:outline-accent disabled:cursor-not-allowed disabled:opacity-50 aria-invalid:border-error';

/** The same look for a box that holds more than the text that is typed. */
export const fieldBoxLook = mergeClassNames(
  fieldLook,
  'flex items-center gap-2 focus-within:border-accent focus-within:outline-1 focus-within:outline-accent has-disabled:cursor-not-allowed has-disabled:opacity-50 has-aria-invalid:border-error',
);

/** The field itself in such a box. */
export const bareFieldLook = 'min-w-0 flex-1 bg-transparent outline-none placeholder:text-ink-500';

export function Input({ className, type = 'text', ...rest }: ComponentProps<'input'>) {
  return <input type={type} className={mergeClassNames(fieldLook, className)} {...useFieldLinks()} {...rest} />;
}
