/*
 * Draws the button that shows the current permission mode and the menu that opens above it to pick
 * another. Mode and pending flag come in as props and a choice goes out through `onChoose`, so
 * nothing is stored here. While a change is pending, the choices are disabled and the button shows
 * a spinner in place of the mode's icon.
 */
import { ChevronDown } from 'lucide-react';
import { type ComponentProps, memo } from 'react';
import type { PermissionMode } from '../../../shared/types';
import { Button } from '../shared/Button';
import { HoverTooltip } from '../shared/HoverTooltip';
import { Menu, MenuChoice } from '../shared/Menu';
import { Spinner } from '../shared/Spinner';
import { getPermissionModeOption, permissionModeMenuOptions } from './permission-modes';

interface PermissionModeMenuProps {
  /**
   * May be a mode that the menu doesn't list, such as `acceptEdits`: no choice is checked then,
   * but the button still shows its label.
   */
  mode: PermissionMode;
  isPending: boolean;
  onChoose: (mode: PermissionMode) => void;
}

export const PermissionModeMenu = memo(function PermissionModeMenu(props: PermissionModeMenuProps) {
  const { mode, isPending, onChoose } = props;
  return (
    <Menu side="top" className="w-72" trigger={<ModeButton mode={mode} isPending={isPending} />}>
      {permissionModeMenuOptions.map(({ value, label, description, Icon }) => (
        <MenuChoice
          key={value}
          Icon={Icon}
          label={label}
          description={description}
          checked={value === mode}
          disabled={isPending}
          onChoose={() => onChoose(value)}
        />
      ))}
    </Menu>
  );
});

/**
 * Props besides `mode` and `isPending` are spread onto the Button first, so the fixed ones after
 * them, such as `className` and `aria-label`, win.
 */
type ModeButtonProps = ComponentProps<'button'> & Pick<PermissionModeMenuProps, 'mode' | 'isPending'>;

/** It stays a button while a change is pending, so that the focus which comes back from the menu isn't lost. */
function ModeButton({ mode, isPending, ...rest }: ModeButtonProps) {
  const { Icon, label } = getPermissionModeOption(mode);
  return (
    <HoverTooltip label="Change permissions" align="left">
      <Button
        {...rest}
        variant="ghost-tint"
        size="sm"
        className="min-w-0 px-2 font-normal"
        aria-label={`Change permission mode: ${label}`}
        aria-keyshortcuts="Alt+M"
        aria-busy={isPending}
      >
        {isPending ? <Spinner size={13} /> : <Icon size={14} aria-hidden="true" />}
        <span className="truncate">{label}</span>
        <ChevronDown size={12} className="opacity-60" aria-hidden="true" />
      </Button>
    </HoverTooltip>
  );
}
