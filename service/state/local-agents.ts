/** Agent sessions on the user's computer, as a thread follows them. */
import { randomUUID } from 'node:crypto';
import { areaState, type Service } from '../service';
import { turnsOf } from '../turns';
import type { Thread } from './threads';

interface LocalAgentSession {
  id: string;
  acpSessionId: string;
  thread: Thread;
  workspace: string;
  agent: string;
  cwd: string;
  status: 'running' | 'completed' | 'cancelled';
  muted: boolean;
  modeId: string;
  events: { id: string; type: string; event: Record<string, unknown> }[];
}

const MODES = [
  { id: 'ask', name: 'Ask first', description: 'Asks before it changes anything' },
  { id: 'edit', name: 'Edit', description: 'Edits files without asking' },
];

class LocalAgents {
  private readonly sessions = new Map<string, LocalAgentSession>();

  constructor(private readonly service: Service) {}

  find(threadId: string, id: string): LocalAgentSession | undefined {
    const session = this.sessions.get(id);
    return session?.thread.id === threadId ? session : undefined;
  }

  start(thread: Thread): LocalAgentSession {
    const session: LocalAgentSession = {
      id: randomUUID(),
      acpSessionId: randomUUID(),
      thread,
      workspace: thread.workspaceId ?? `${thread.userId}/this-computer/user-root`,
      agent: 'helper',
      cwd: thread.workspacePath ?? '',
      status: 'running',
      muted: false,
      modeId: 'ask',
      events: [],
    };
    this.sessions.set(session.id, session);
    this.tell(session, { type: 'started', resumed: false, modes: this.modes(session), mode_id: session.modeId });
    return session;
  }

  /** Takes a prompt and answers it; one that speaks of a permission asks for it. */
  answer(session: LocalAgentSession, message: string, source = 'agent'): void {
    session.status = 'running';
    this.tell(session, { type: 'prompt_started', source, message });
    const toolCallId = randomUUID();
    const call = { toolCallId, title: 'List files', kind: 'read', status: 'pending' };
    if (/permission/i.test(message)) {
      const options = [
        { optionId: 'allow_once', kind: 'allow_once', name: 'Allow' },
        { optionId: 'reject_once', kind: 'reject_once', name: 'Reject' },
      ];
      this.tell(session, {
        type: 'permission_request',
        permission_id: randomUUID(),
        description: 'Remove the build folder',
        tool_call: { ...call, title: 'rm -r build', kind: 'execute' },
        options,
      });
      return;
    }
    this.update(session, { sessionUpdate: 'tool_call', ...call });
    this.update(session, { sessionUpdate: 'tool_call_update', toolCallId, status: 'completed' });
    for (const text of ['The notes are ', 'tidy now.']) {
      this.update(session, { sessionUpdate: 'agent_message_chunk', content: { type: 'text', text } });
    }
    this.finish(session, 'completed');
  }

  resolvePermission(session: LocalAgentSession, permissionId: string, optionId: string): void {
    this.tell(session, { type: 'permission_resolved', permission_id: permissionId, option_id: optionId });
    const text = optionId.startsWith('allow') ? 'Removed the folder.' : 'The folder stays.';
    this.update(session, { sessionUpdate: 'agent_message_chunk', content: { type: 'text', text } });
    this.finish(session, 'completed');
  }

  setMode(session: LocalAgentSession, modeId: string): void {
    session.modeId = modeId;
    this.tell(session, { type: 'mode_changed', modes: this.modes(session), mode_id: modeId });
  }

  finish(session: LocalAgentSession, status: 'completed' | 'cancelled'): void {
    session.status = status;
    this.tell(session, { type: status });
  }

  stop(session: LocalAgentSession): void {
    this.tell(session, { type: 'stopped' });
    this.sessions.delete(session.id);
  }

  modes(session: LocalAgentSession) {
    return { currentModeId: session.modeId, availableModes: MODES };
  }

  private update(session: LocalAgentSession, update: Record<string, unknown>): void {
    this.tell(session, { type: 'session_update', update });
  }

  private tell(session: LocalAgentSession, event: Record<string, unknown> & { type: string }): void {
    const id = randomUUID();
    session.events.push({ id, type: event.type, event });
    turnsOf(this.service).emit(session.thread, 'local_agent_event', {
      event_id: id,
      session_id: session.id,
      acp_session_id: session.acpSessionId,
      workspace: session.workspace,
      agent: session.agent,
      cwd: session.cwd,
      event,
    });
  }
}

export const localAgentsOf = areaState((service) => new LocalAgents(service));
