/**
 * Agent sessions on the user's computer, as a thread follows them. A session works on one prompt at a time; those that
 * come meanwhile wait in its queue.
 */
import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { setTimeout as delay } from 'node:timers/promises';
import { type LocalWork, workLocally } from '../agent-script/local-work';
import { areaState, type Service } from '../service';
import { turnsOf } from '../turns';
import type { Thread } from './threads';

interface Prompt {
  message: string;
  /** Who wrote it. */
  source: 'agent' | 'user';
}

interface LocalAgentSession {
  id: string;
  acpSessionId: string;
  thread: Thread;
  workspace: string;
  agent: string;
  cwd: string;
  status: 'running' | 'completed' | 'cancelled' | 'failed';
  muted: boolean;
  modeId: string;
  /**
   * All that was told of the session, oldest first, under the same ids that the thread's listeners
   * received.
   */
  events: { id: string; type: string; event: Record<string, unknown> }[];
  /**
   * Only those that wait: the prompt in hand has already been taken out.
   */
  queue: Prompt[];
  /** Ends the work in hand. */
  work?: AbortController;
  /** Tells the ids of the options that the user chose, by permission id. */
  answers: EventEmitter;
}

const MODES = [
  { id: 'ask', name: 'Ask first', description: 'Asks before it changes anything' },
  { id: 'accept-edits', name: 'Accept edits', description: 'Edits files without asking' },
  { id: 'plan', name: 'Plan', description: 'Reads and plans, changes nothing' },
];

class LocalAgents {
  /**
   * A Map keeps the order of insertion, and newestOf relies on it to find the last one started.
   */
  private readonly sessions = new Map<string, LocalAgentSession>();

  constructor(private readonly service: Service) {}

  /**
   * The id of a session alone isn't enough; one that belongs to another thread counts as not
   * found.
   */
  find(threadId: string, id: string): LocalAgentSession | undefined {
    const session = this.sessions.get(id);
    return session?.thread.id === threadId ? session : undefined;
  }

  newestOf(thread: Thread): LocalAgentSession | undefined {
    return [...this.sessions.values()].filter((session) => session.thread.id === thread.id).at(-1);
  }

  /**
   * The session is ready but has no work yet; the first `send` sets it going. A thread without a
   * workspace gets one made from its user, such as "u1/this-computer/user-root".
   */
  start(thread: Thread): LocalAgentSession {
    const session: LocalAgentSession = {
      id: randomUUID(),
      acpSessionId: randomUUID(),
      thread,
      workspace: thread.workspaceId ?? `${thread.userId}/this-computer/user-root`,
      agent: 'helper',
      cwd: thread.workspacePath ?? '/home/sam',
      status: 'running',
      muted: false,
      modeId: 'ask',
      events: [],
      queue: [],
      answers: new EventEmitter(),
    };
    this.sessions.set(session.id, session);
    this.tell(session, { type: 'started', resumed: false, modes: this.modes(session), mode_id: session.modeId });
    return session;
  }

  send(session: LocalAgentSession, prompt: Prompt): void {
    session.queue.push(prompt);
    // `work` is set for as long as workOff runs, and workOff sets it before its first wait, so a
    // second prompt sent right after the first is queued and starts no second loop. With one
    // prompt in hand and one waiting, a new one reports a depth of 2.
    if (session.work) this.tell(session, { type: 'prompt_queued', queue_depth: session.queue.length });
    else void this.workOff(session);
  }

  resolvePermission(session: LocalAgentSession, permissionId: string, optionId: string): void {
    // Told before the work is woken, so followers see the choice ahead of the updates that come
    // from it.
    this.tell(session, { type: 'permission_resolved', permission_id: permissionId, option_id: optionId });
    session.answers.emit(permissionId, optionId);
  }

  setMode(session: LocalAgentSession, modeId: string): void {
    session.modeId = modeId;
    this.tell(session, { type: 'mode_changed', modes: this.modes(session), mode_id: modeId });
  }

  /**
   * Ends only the prompt in hand; workOff then goes on with the next in the queue. Without work it
   * does nothing.
   */
  cancel(session: LocalAgentSession): void {
    session.work?.abort();
  }

  stop(session: LocalAgentSession): void {
    // Must come before the abort is handled: workOff looks here after each prompt and, when the
    // session is gone, leaves without telling an outcome or taking the rest of the queue.
    this.sessions.delete(session.id);
    session.work?.abort();
    this.tell(session, { type: 'stopped' });
  }

  modes(session: LocalAgentSession) {
    return { currentModeId: session.modeId, availableModes: MODES };
  }

  private async workOff(session: LocalAgentSession): Promise<void> {
    // The queue is read anew after each prompt, so those that came meanwhile are worked off in
    // order.
    for (let prompt = session.queue.shift(); prompt; prompt = session.queue.shift()) {
      // Each prompt needs its own, since a controller that was aborted stays so and would cancel
      // the next one at once.
      session.work = new AbortController();
      session.status = 'running';
      this.tell(session, { type: 'prompt_started', ...prompt });
      // Failures come back as an outcome rather than an exception, so one failed prompt doesn't
      // keep the next from its turn.
      const outcome = await this.work(session, prompt.message, session.work.signal);
      // Closed meanwhile: nobody follows it any more.
      if (!this.sessions.has(session.id)) return;
      session.status = outcome.type;
      this.tell(session, outcome.type === 'failed' ? { ...outcome, type: 'error' } : outcome);
    }
    // Nothing is awaited between finding the queue empty and this line, so no prompt can slip in
    // and be left lying.
    session.work = undefined;
  }

  private async work(session: LocalAgentSession, message: string, signal: AbortSignal) {
    // At a pace of 0.1 the usual 250 milliseconds become 25. An abort ends the pause with an
    // error, and a pending pause doesn't keep the process running.
    const pause = (milliseconds: number) =>
      delay(milliseconds * this.service.settings.pace, undefined, { signal, ref: false });
    const work: LocalWork = {
      message,
      cwd: session.cwd,
      update: async (update, milliseconds = 250) => {
        this.tell(session, { type: 'session_update', update });
        await pause(milliseconds);
      },
      ask: async (request) => {
        this.tell(session, { type: 'permission_request', ...request });
        // Waits without a time limit, until an option is chosen or the work is aborted. The
        // event's arguments come as an array, of which the first is the option.
        const [optionId] = await once(session.answers, request.permission_id, { signal });
        return optionId;
      },
    };
    try {
      await workLocally(work);
      return { type: 'completed' as const };
    } catch (error) {
      // An abort shows up as an error too; the signal tells it from a real failure.
      if (signal.aborted) return { type: 'cancelled' as const };
      return { type: 'failed' as const, message: (error as Error).message };
    }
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
