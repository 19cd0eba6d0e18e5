import type { ComponentProps } from 'react';
import { useFieldLinks } from './Field';
import { fieldLook } from './Input';
import { mergeClassNames } from './mergeClassNames';

/** A text field of several lines in the look of `Input`; it grows with its text between the caller's limits. */
export function Textarea({ className, ...rest }: ComponentProps<'textarea'>) {
  return (
    <textarea
      className={mergeClassNames(fieldLook, 'field-sizing-content resize-none leading-5', className)}
      {...useFieldLinks()}
      {...rest}
    />
  );
}
