import type { WorkspaceListEntry } from '../../../shared/types';

export interface StartSessionCardProps {
  cwd: string;
  prompt: string;
  agentSlug: string;
  /** A start is under way. */
  pendingStart: boolean;
  workspaces: WorkspaceListEntry[];
  onStartTargetChange: (path: string, workspaceId: string | null) => void;
  onPromptChange: (text: string) => void;
  onAgentSlugChange: (slug: string) => void;
  onStart: () => void;
}

/** The card that begins a session: what to do, with which agent, and where. */
export function StartSessionCard(_props: StartSessionCardProps) {
  return null;
}
