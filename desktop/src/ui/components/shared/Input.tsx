import type { ComponentProps } from 'react';
import { mergeClassNames } from './mergeClassNames';

export const fieldLook =
  'w-full rounded-md border border-ink-900/10 bg-surface px-3 py-1.5 text-sm text-ink-700 transition-colors placeholder:text-ink-500 hover:border-ink-900/20 focus:border-accent focus:outline-none disabled:cursor-not-allowed disabled:opacity-50';

export function Input({ className, type = 'text', ...rest }: ComponentProps<'input'>) {
  return <input type={type} className={mergeClassNames(fieldLook, className)} {...rest} />;
}
