/*
 * Wraps Radix's drop-down menu so that menus share one sheet and one row look. The root component
 * ties the caller's trigger to a floating sheet and puts the children in it; the row components
 * are meant as those children, because Radix parts find their menu through React context and throw
 * outside it. Focus, arrow keys, highlighting and closing come from Radix, while the rows add
 * layout and pass choices on to callbacks. Whether a row is checked is held by the caller, not
 * here.
 */
import { Check, type LucideIcon } from 'lucide-react';
import { DropdownMenu as Parts } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { floatingSheet } from './floating';
import { mergeClassNames } from './mergeClassNames';

interface MenuProps {
  /** The button that opens the menu; it names it. */
  trigger: ReactElement;
  children: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  /**
   * Left out, Radix keeps the open state itself. Once it is given, the caller decides, and the
   * menu only closes if `onOpenChange` feeds the new value back.
   */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  className?: string;
}

/** A drop-down menu of `MenuItem`, `MenuCheckItem`, `MenuLabel` and `MenuSeparator`. */
export function Menu({
  trigger,
  children,
  side = 'bottom',
  align = 'start',
  open,
  onOpenChange,
  className,
}: MenuProps) {
  // With `modal={false}` the rest of the page stays usable and scrollable while the menu is open.
  // `asChild` merges Radix's handlers and ref into `trigger`, so that must be a single element
  // that passes props and ref on to its DOM node.
  return (
    <Parts.Root open={open} onOpenChange={onOpenChange} modal={false}>
      <Parts.Trigger asChild>{trigger}</Parts.Trigger>
      <Parts.Portal>
        <Parts.Content
          side={side}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          loop
          className={mergeClassNames(
            floatingSheet,
            'origin-(--radix-dropdown-menu-content-transform-origin) max-h-(--radix-dropdown-menu-content-available-height) min-w-44 overflow-y-auto p-1',
            className,
          )}
        >
          {children}
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  );
}

/**
 * Radix sets `data-highlighted` for pointer and keyboard alike, so one style serves both. Forced
 * colours replace background tints, hence the outline there.
 */
const itemLook =
  'flex min-h-8 items-center gap-2 rounded-md px-2.5 py-1.5 text-base text-ink-700 -outline-offset-2 select-none data-disabled:pointer-events-none data-disabled:opacity-50 data-highlighted:bg-ink-900/6 data-highlighted:text-ink-900 forced-colors:data-highlighted:outline-2 [&_svg]:shrink-0';

interface MenuItemProps {
  children: ReactNode;
  onSelect: () => void;
  icon?: ReactNode;
  /** Quiet text at the end of the row, a key for instance. */
  hint?: ReactNode;
  /** It takes something away. */
  destructive?: boolean;
  disabled?: boolean;
}

/**
 * Radix closes the menu after `onSelect`. The label takes the free width and is cut off when too
 * long, which keeps the hint at the right edge.
 */
export function MenuItem({ children, onSelect, icon, hint, destructive, disabled }: MenuItemProps) {
  return (
    <Parts.Item
      disabled={disabled}
      onSelect={onSelect}
      className={mergeClassNames(
        itemLook,
        destructive && 'text-error data-highlighted:bg-error/8 data-highlighted:text-error',
      )}
    >
      {icon && <span className="flex w-4 justify-center">{icon}</span>}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {hint && <span className="pl-4 text-sm text-ink-500">{hint}</span>}
    </Parts.Item>
  );
}

interface MenuCheckItemProps {
  children: ReactNode;
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  disabled?: boolean;
}

/**
 * The indicator is rendered only while checked; the fixed-width span around it stays, so labels
 * line up in both states. `onCheckedChange` receives the flipped value: false when a checked row
 * is chosen.
 */
export function MenuCheckItem({ children, checked, onCheckedChange, disabled }: MenuCheckItemProps) {
  return (
    <Parts.CheckboxItem checked={checked} onCheckedChange={onCheckedChange} disabled={disabled} className={itemLook}>
      <span className="flex w-4 justify-center text-accent">
        <Parts.ItemIndicator>
          <Check size={14} aria-hidden="true" />
        </Parts.ItemIndicator>
      </span>
      <span className="min-w-0 flex-1 truncate">{children}</span>
    </Parts.CheckboxItem>
  );
}

interface MenuChoiceProps {
  Icon: LucideIcon;
  label: string;
  description?: string;
  /**
   * Not read in `MenuChoice`: it reaches `MenuCheckItem` through the rest props, as `disabled`
   * does.
   */
  checked: boolean;
  /**
   * Runs on every choice, also of the row that is already checked, so choosing the same one again
   * must do no harm.
   */
  onChoose: () => void;
  disabled?: boolean;
}

/** One of several ways, explained in a line of its own. */
export const MenuChoice = ({ Icon, label, description, onChoose, ...rest }: MenuChoiceProps) => (
  <MenuCheckItem onCheckedChange={onChoose} {...rest}>
    <span className="flex items-start gap-2 whitespace-normal">
      <Icon size={14} className="mt-[3px] text-ink-500" aria-hidden="true" />
      <span className="min-w-0">
        <span className="block font-medium">{label}</span>
        {description && <span className="block text-sm text-ink-500">{description}</span>}
      </span>
    </span>
  </MenuCheckItem>
);

export const MenuLabel = ({ children }: { children: ReactNode }) => (
  <Parts.Label className="px-2.5 pt-2 pb-1 text-xs font-medium text-ink-500">{children}</Parts.Label>
);

export const MenuSeparator = () => <Parts.Separator className="mx-2.5 my-1 h-px bg-line" />;
