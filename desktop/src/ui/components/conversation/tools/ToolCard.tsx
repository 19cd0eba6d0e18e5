import type { PermissionRequest } from '../../../store/useAppStore/types';

export interface ToolCardProps {
  /** The tool use id. */
  id: string;
  name: string;
  input: Record<string, unknown> | null | undefined;
  display?: unknown;
  tcIdTrace?: string;
  /** The session's open requests. */
  permissionRequests: readonly PermissionRequest[];
}

/** One tool call: what it does, how far it is and what came of it. */
export function ToolUseCard({ name }: ToolCardProps) {
  return <div>{name}</div>;
}

export { ToolUseCard as ToolCard };
