import type { PermissionMode } from '../../shared/types';
import { trimmed } from '../../shared/values';

export const VALID_PERMISSION_MODES: readonly PermissionMode[] = [
  'default',
  'autoReview',
  'acceptEdits',
  'bypassPermissions',
  'dontAsk',
];

/** A mode as some earlier version, the service or a file wrote it; undefined when it is none. */
export function normalizePermissionMode(value: unknown): PermissionMode | undefined {
  const mode = trimmed(value);
  // An older mode without a meaning of its own today.
  if (mode === 'plan') return 'default';
  return VALID_PERMISSION_MODES.find((valid) => valid === mode);
}
