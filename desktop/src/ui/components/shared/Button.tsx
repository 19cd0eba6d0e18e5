/*
 * Gives every button one look, picked by `variant` and `size` from a single class table. The props
 * type is derived from that table, so a key added there can be passed at once. `Button` takes the
 * two look props out, joins their classes with the caller's own, and hands the remaining props to
 * a plain `<button>`.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import type { ComponentProps } from 'react';
import { mergeClassNames } from './mergeClassNames';

/**
 * The first string applies to every combination; a variant adds colour and shape, a size adds
 * height and padding. Solid variants carry `forced-colors:border` because forced colours replace
 * their background, which would leave no visible edge.
 */
export const buttonVariants = cva(
  'inline-flex items-center justify-center gap-1.5 whitespace-nowrap font-medium select-none transition-colors outline-offset-2 focus-visible:outline-2 focus-visible:outline-accent disabled:pointer-events-none disabled:opacity-50 [&_svg]:shrink-0',
  {
    variants: {
      variant: {
        default: 'rounded-md bg-accent text-on-accent hover:bg-accent-hover forced-colors:border',
        brand: 'rounded-md bg-brand text-white hover:bg-brand/90 forced-colors:border',
        secondary: 'rounded-md border border-ink-900/10 text-ink-600 hover:bg-surface-secondary hover:text-ink-800',
        ghost: 'rounded-md text-ink-500 hover:bg-surface-tertiary hover:text-ink-700',
        'ghost-icon': 'rounded-full text-ink-500 hover:bg-surface-tertiary hover:text-ink-700',
        'panel-ghost': 'rounded-lg text-ink-500 hover:bg-panel-card-hover hover:text-ink-700',
        'panel-solid':
          'rounded-xl bg-panel-search text-ink-700 hover:bg-panel-search-hover hover:text-ink-900 forced-colors:border',
        'ghost-tint': 'rounded-lg text-ink-500 hover:bg-ink-900/5 hover:text-ink-700',
        text: 'text-ink-500 hover:text-ink-700',
        'menu-item':
          'w-full justify-start gap-2 rounded-lg font-normal text-ink-600 hover:bg-ink-900/5 hover:text-ink-700',
        'outline-accent': 'rounded-full border border-accent/30 text-accent hover:bg-accent/5',
        destructive: 'rounded-md bg-red-600 text-white hover:bg-red-700 forced-colors:border',
        'destructive-ghost': 'rounded-md text-error hover:bg-error/8',
        link: 'text-ink-700 underline underline-offset-2 hover:text-ink-900',
      },
      size: {
        sm: 'h-7 px-3 text-sm',
        default: 'h-8 px-4 text-base',
        lg: 'h-9 px-5 text-base',
        icon: 'size-7',
        'icon-sm': 'size-6',
        'icon-lg': 'size-8',
        menu: 'px-2.5 py-1.5 text-base',
        none: '',
      },
    },
    defaultVariants: { variant: 'default', size: 'default' },
  },
);

/**
 * `className` and `type` come from the native props; `variant` and `size` may also be null, which
 * selects no class instead of the default.
 */
export type ButtonProps = ComponentProps<'button'> & VariantProps<typeof buttonVariants>;

/** The one button. It submits a form only when its type says so. */
export function Button({ variant, size, className, type = 'button', ...rest }: ButtonProps) {
  // `rest` no longer holds `type` or `className`, so spreading it last cannot undo either.
  return <button type={type} className={mergeClassNames(buttonVariants({ variant, size }), className)} {...rest} />;
}
