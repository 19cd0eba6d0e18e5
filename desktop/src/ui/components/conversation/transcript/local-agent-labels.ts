import type { LocalAgentPermissionOption } from '../../../store/usePanelStore/types';

/** How much of a local agent's session is shown, and asked for. */
export const TRANSCRIPT_TAIL_ITEMS = 50;

export const toolStatusGlyph = (status: string | undefined): string =>
  status === 'failed' ? '✗' : status === 'in_progress' ? '…' : '';

export const planEntryGlyph = (status: string | undefined): string =>
  status === 'completed' ? '☑' : status === 'in_progress' ? '◐' : '☐';

const optionLabels: Readonly<Record<string, string>> = {
  allow_always: 'Always allow',
  allow_once: 'Yes',
  reject_once: 'No',
  reject_always: 'No',
  reject: 'No',
};

export const permissionOptionLabel = ({ kind, label, id }: LocalAgentPermissionOption): string =>
  (Object.hasOwn(optionLabels, kind) && optionLabels[kind]) || label || id;

/** What allows comes first, what allows for good second. */
export function permissionOptionRank({ kind, isAllow }: LocalAgentPermissionOption): 0 | 1 | 2 {
  if (kind === 'allow_always') return 1;
  return isAllow || kind === 'allow_once' ? 0 : 2;
}
