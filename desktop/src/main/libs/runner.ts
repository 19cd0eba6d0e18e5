/** Sends one prompt to the service. What the turn then produces comes on the thread's event stream. */
import { reportHandled } from '../../shared/report-handled';
import type { PermissionMode, PromptResource } from '../../shared/types';
import { sendChatMessage, stopChatStream } from './backend-client';
import type { LiveSession, SessionUpdates } from './session-store';
import { getHomePath, getMachineId, getMachineName } from './system-info';

export interface RunClaudeOptions {
  prompt: string;
  session: LiveSession;
  queueItemId?: string;
  resources?: PromptResource[];
  /** The thread to continue; the session's own id without it. */
  resumeSessionId?: string;
  permissionMode?: PermissionMode;
  actionId?: string;
  /** Called with the failure when the service did not take the turn. */
  onRefused: (error: unknown) => void;
  onSessionUpdate: (updates: SessionUpdates) => void;
  /** Called once the service has taken the turn, with its thread. */
  onAccepted?: (threadId: string) => void;
}

export interface RunnerHandle {
  /** Stops the turn here and on the service; also after it was taken. Fails when the service refuses. */
  abort: () => Promise<void>;
  /** Stops waiting for the service to take the turn; one that it has not taken yet may be lost. */
  cancel: () => void;
}

export function runClaude(options: RunClaudeOptions): RunnerHandle {
  const turn = new AbortController();
  void startTurn(options, turn.signal);
  return {
    abort: () => {
      turn.abort();
      return stopChatStream(options.session.claudeSessionId || options.session.id);
    },
    cancel: () => turn.abort(),
  };
}

/**
 * The service keeps the mode of a thread, where another device may have changed it since: an old one must not loosen it.
 * But whoever reads that they will be asked is asked.
 */
const modeForThread = ({ permissionMode = 'default' }: LiveSession): PermissionMode | undefined =>
  permissionMode === 'default' ? permissionMode : undefined;

async function startTurn(options: RunClaudeOptions, signal: AbortSignal): Promise<void> {
  const { session } = options;
  try {
    const threadId = options.resumeSessionId || session.id;
    const agentSlug = session.agentSlug?.trim();
    if (!agentSlug) throw new Error('Session is missing an agent selection');
    const answer = await sendChatMessage(
      {
        thread_id: threadId,
        messages: [{ role: 'user', content: options.prompt }],
        client_session_id: session.id,
        workspace_id: session.workspaceId,
        workspace_path: session.cwd,
        ...(session.cwd && {
          machine_id: getMachineId(),
          machine_name: getMachineName(),
          home_path: getHomePath(),
        }),
        agent_slug: agentSlug,
        permission_mode: session.claudeSessionId
          ? modeForThread(session)
          : (options.permissionMode ?? session.permissionMode),
        resources: options.resources,
        queue_item_id: options.queueItemId,
      },
      signal,
      options.actionId,
    );
    // A session without a thread could never be continued, so an answer that names none confirms the one we asked for.
    const claudeSessionId = answer.thread_id || session.claudeSessionId || threadId;
    if (claudeSessionId !== session.claudeSessionId) {
      session.claudeSessionId = claudeSessionId;
      options.onSessionUpdate({ claudeSessionId });
    }
    options.onAccepted?.(answer.thread_id || threadId);
  } catch (error) {
    reportHandled(error);
    if (signal.aborted) return;
    console.error('Runner error:', error);
    options.onRefused(error);
  }
}
