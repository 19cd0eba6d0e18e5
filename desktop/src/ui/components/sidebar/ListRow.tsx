/*
 * Draws a row as a box with two sibling buttons: one that fills it and selects the entry, and a
 * smaller one over its lower right corner that opens the menu. They are siblings because a button
 * may not contain another button. The row holds no state, so selection and the open menu come in
 * as props and changes go back through callbacks.
 */
import { Ellipsis } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../shared/Button';
import { currentMark } from '../shared/current-mark';
import { Menu } from '../shared/Menu';
import { mergeClassNames } from '../shared/mergeClassNames';
import { leaveSidebar } from './leave-sidebar';

interface RowMenu {
  /** Accessible name of the button that opens it. */
  label: string;
  /**
   * Held by the caller, who has to follow `onOpenChange` for the menu to open or close.
   */
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Disables the menu button alone; the row can still be chosen.
   */
  disabled?: boolean;
  items: ReactNode;
}

interface ListRowProps {
  avatar: ReactNode;
  /** The first line. */
  children: ReactNode;
  preview?: ReactNode;
  isActive: boolean;
  onSelect: () => void;
  menu?: RowMenu;
  tourTarget?: string;
  /** Off where the arrow keys lead to the row. */
  isTabStop?: boolean;
}

/** One entry of a sidebar list: a picture, two lines, and a menu that shows itself where it is looked for. */
export function ListRow(props: ListRowProps) {
  const { avatar, children, preview, isActive, onSelect, menu, tourTarget, isTabStop = true } = props;
  // Goes to both buttons. With -1 they leave the order of Tab but can still be focused by script,
  // which is how arrow keys reach them.
  const tabIndex = isTabStop ? undefined : -1;
  // Keeps the dots in view without hover or focus, and with them the right padding that stops the
  // preview from running beneath the button.
  const isMenuShown = Boolean(menu && (isActive || menu.open));
  return (
    <div className="group relative h-full px-1.5 py-px" data-app-guidance={tourTarget}>
      <button
        type="button"
        tabIndex={tabIndex}
        aria-current={isActive ? 'true' : undefined}
        onClick={() => {
          onSelect();
          leaveSidebar();
        }}
        className={mergeClassNames(
          'relative flex size-full items-center gap-2.5 rounded-lg px-2 text-left -outline-offset-2',
          isActive
            ? `bg-panel-card shadow-[0_0_0_1px_var(--color-line)] ${currentMark.atSide}`
            : 'hover:bg-panel-card-hover',
        )}
      >
        {avatar}
        <span className="flex min-w-0 flex-1 flex-col">
          <span className="@container flex min-w-0 items-center gap-1.5 text-ink-800">{children}</span>
          <span
            className={mergeClassNames(
              'min-h-4 truncate text-sm text-ink-500',
              menu && 'group-focus-within:pr-6 group-hover:pr-6',
              isMenuShown && 'pr-6',
            )}
          >
            {preview}
          </span>
        </span>
      </button>
      {menu && (
        <Menu
          align="end"
          open={menu.open}
          onOpenChange={menu.onOpenChange}
          className="min-w-32"
          trigger={
            <Button
              variant="ghost-tint"
              size="icon-sm"
              tabIndex={tabIndex}
              title="More actions"
              aria-label={menu.label}
              disabled={menu.disabled}
              className={mergeClassNames(
                'absolute right-2 bottom-0.5 rounded-sm opacity-0 group-focus-within:opacity-100 group-hover:opacity-100',
                isMenuShown && 'opacity-100',
              )}
            >
              <Ellipsis size={14} aria-hidden="true" />
            </Button>
          }
        >
          {menu.items}
        </Menu>
      )}
    </div>
  );
}
