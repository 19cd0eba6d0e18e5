/*
 * Holds the label, description and icon of each permission mode, for the menu and for showing the
 * current mode. Order matters: the first two entries make up the menu, and the first is also the
 * fallback for an unknown mode.
 */
import { BadgeCheck, FilePenLine, Hand, type LucideIcon, ShieldBan, ShieldOff } from 'lucide-react';
import type { PermissionMode } from '../../../shared/types';

export interface PermissionModeOption {
  value: PermissionMode;
  label: string;
  description: string;
  Icon: LucideIcon;
}

export const permissionModes: PermissionModeOption[] = [
  { value: 'default', label: 'Ask Permission', description: 'Always ask before making changes', Icon: Hand },
  {
    value: 'autoReview',
    label: 'Auto Approval',
    description: 'Let AI review tool actions; ask you when uncertain',
    Icon: BadgeCheck,
  },
  {
    value: 'acceptEdits',
    label: 'Auto accept edits',
    description: 'Automatically accept all file edits',
    Icon: FilePenLine,
  },
  {
    value: 'bypassPermissions',
    label: 'Bypass permissions',
    description: 'Allow tool actions without approval checks',
    Icon: ShieldOff,
  },
  {
    value: 'dontAsk',
    label: "Don't ask",
    description: 'Do not show approval prompts in this thread',
    Icon: ShieldBan,
  },
];

/** The only modes that the menu offers; the others come from elsewhere and are shown. */
export const permissionModeMenuOptions = permissionModes.slice(0, 2);

/**
 * `mode` may be missing or a string that isn't listed. The result is then the 'Ask Permission'
 * entry, so callers can read `label` and `Icon` without a check.
 */
export const getPermissionModeOption = (mode?: string): PermissionModeOption =>
  permissionModes.find(({ value }) => value === mode) ?? permissionModes[0]!;
