import { useA2AStore } from '../../store/useA2AStore';
import { useAgentsStore } from '../../store/useAgentsStore';
import { useAppStore } from '../../store/useAppStore';

/** The view beside which the panel stands. */
export type PanelContext = 'chat' | 'agents' | 'a2a' | 'workspaces';

/** What the panel's tabs are about. */
export interface PanelSubject {
  context: PanelContext | undefined;
  /** The open session, beside a conversation. */
  sessionId: string | null;
  /** The project of that session; elsewhere the one chosen in the sidebar. */
  workspaceId: string | null;
  /** The agent chosen in the sidebar, beside the agents. */
  agentSlug: string | null;
  /** The agent of the open session. */
  sessionAgentSlug: string | null;
  /** Conversations with others that the open session carries. */
  hasLinkedChats: boolean;
}

/** The files of a chosen project always stand beside it. */
export const isAlwaysOpen = ({ context, workspaceId }: PanelSubject): boolean =>
  context === 'workspaces' && workspaceId !== null;

export function usePanelSubject(context: PanelContext | undefined): PanelSubject {
  const isChat = context === 'chat';
  const sessionId = useAppStore(({ activeSessionId }) => (isChat ? activeSessionId : null));
  const workspaceId = useAppStore(({ sessions, selectedWorkspaceId }) =>
    isChat ? sessions[sessionId ?? '']?.workspaceId : selectedWorkspaceId,
  );
  const agentSlug = useAgentsStore(({ selectedAgentSlug }) =>
    context === 'agents' && selectedAgentSlug !== 'new' ? selectedAgentSlug : null,
  );
  const sessionAgentSlug = useAppStore(({ sessions }) => sessions[sessionId ?? '']?.agentSlug || null);
  const hasLinkedChats = useA2AStore(({ linkedConversations }) =>
    Boolean(linkedConversations[sessionId ?? '']?.length),
  );
  return { context, sessionId, workspaceId: workspaceId || null, agentSlug, sessionAgentSlug, hasLinkedChats };
}
