/**
 * Runs the agents. A prompt begins an execution of its thread, or waits in the thread's queue while one runs;
 * the execution takes the queue in order and ends when it is empty, when the user stops it or when a turn fails.
 * A question suspends it: its streams end, the answer resumes it where it stood. What is said and done is
 * recorded first and then sent to whoever listens.
 */
import { sessionTitle } from '../desktop/src/shared/session-title';
import { runScript } from './agent-script';
import type { ThreadEvent } from './control';
import { eventFrame } from './event-streams';
import { areaState, nowText, type Service } from './service';
import { type QueuedPrompt, type Thread, threadsOf, UNTITLED } from './state/threads';
import { type Feedback, Turn, TurnEnded, type TurnEnding } from './turn';

interface Run {
  stop: AbortController;
  /** Set while a question is open. */
  settle?: (outcome: Feedback | TurnEnding) => void;
  /** Lets the agent go on that waits to be told so. */
  release?: () => void;
  /** It was told before it waited. */
  isReleased?: boolean;
  finished: Promise<void>;
}

type Listener = (threadId: string, event: ThreadEvent) => void;

export class Turns {
  private readonly runs = new Map<string, Run>();
  private readonly listeners = new Set<Listener>();
  private readonly idle = new Map<string, (() => void)[]>();
  private closed = false;

  constructor(readonly service: Service) {
    const threads = threadsOf(service);
    for (const thread of threads.all().filter(({ state }) => state === 'running')) {
      this.emit(thread, 'error', {
        error: 'The service restarted while the agent was working. Try again.',
        kind: 'transcript',
      });
      this.emit(thread, 'execution_complete', { thread_id: thread.id });
      thread.state = 'idle';
      threads.save(thread);
    }
  }

  post(thread: Thread, prompt: QueuedPrompt): void {
    if (thread.accepted.includes(prompt.id)) return;
    thread.accepted = [...thread.accepted.slice(-199), prompt.id];
    thread.queue.push(prompt);
    if (!prompt.author) thread.title = titleFor(thread, prompt);
    this.save(thread);
    if (thread.state === 'running') {
      this.live(thread, 'user_message_pending', {
        content: prompt.content,
        queue_item_id: prompt.id,
        resources: prompt.resources,
      });
    } else if (thread.state === 'suspended') {
      this.resume(thread);
      this.settle(thread, { cancel: true }, 'withdrawn');
    } else {
      this.begin(thread);
    }
  }

  /** Runs the last turn again. */
  tryAgain(thread: Thread): void {
    if (thread.state === 'idle' && thread.lastPrompt) this.begin(thread, true);
  }

  /** Resolves once the turn has wound up. Prompts that wait are taken up after it. */
  async stop(thread: Thread): Promise<void> {
    const run = this.runs.get(thread.id);
    if (thread.state === 'suspended') this.settle(thread, { cancel: true }, 'stopped');
    run?.stop.abort();
    await run?.finished;
  }

  /** False when the question isn't open and never was answered. */
  respond(thread: Thread, interruptId: string, feedback: Feedback): boolean {
    if (thread.interrupt?.id !== interruptId) {
      const events = threadsOf(this.service).log(thread).since(undefined) ?? [];
      return events.some(({ type, data }) => type === 'interrupt_response' && data.interrupt_id === interruptId);
    }
    this.resume(thread);
    this.settle(thread, feedback, feedback);
    return true;
  }

  cancelQueued(thread: Thread, ids: string[]): string[] {
    const cancelled = thread.queue.filter(({ id }) => ids.includes(id)).map(({ id }) => id);
    thread.queue = thread.queue.filter(({ id }) => !cancelled.includes(id));
    this.save(thread);
    if (cancelled.length) {
      this.service.streams.send('user', thread.userId, 'user_message_pending_canceled', {
        thread_id: thread.id,
        queue_item_ids: cancelled,
      });
    }
    return cancelled;
  }

  /** Ends whatever goes on in a thread that is cleared or deleted. */
  async abandon(thread: Thread): Promise<void> {
    thread.queue = [];
    await this.stop(thread);
    thread.lastPrompt = undefined;
    this.save(thread);
  }

  /** Leaves no timer behind when the service ends. */
  close(): void {
    this.closed = true;
    for (const run of this.runs.values()) run.stop.abort();
  }

  release(threadId: string): void {
    const run = this.runs.get(threadId);
    if (run?.release) run.release();
    else if (run) run.isReleased = true;
  }

  settled(threadId: string): Promise<void> {
    if ((threadsOf(this.service).get(threadId)?.state ?? 'idle') === 'idle') return Promise.resolve();
    return new Promise((resolve) => this.idle.set(threadId, [...(this.idle.get(threadId) ?? []), resolve]));
  }

  onEvent(listener: Listener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Records an event and sends it. */
  emit(thread: Thread, type: string, data: Record<string, unknown>): ThreadEvent {
    const threads = threadsOf(this.service);
    const log = threads.log(thread);
    const entry = log.append(type, data);
    threads.remember(thread);
    this.send(thread, type, entry.data, log.streamId(entry));
    for (const listener of this.listeners) listener(thread.id, entry);
    return entry;
  }

  /** Sends a further piece of the message being written. */
  piece(thread: Thread, data: Record<string, unknown>): ThreadEvent {
    const log = threadsOf(this.service).log(thread);
    const entry = log.piece(data);
    this.send(thread, entry.type, entry.data, log.streamId(entry));
    return entry;
  }

  /** Sends an event that only matters at this moment. */
  live(thread: Thread, type: string, data: Record<string, unknown>): void {
    this.service.streams.send('thread', thread.id, type, data);
  }

  /** Suspends the execution with a question and waits for the answer. */
  async ask(thread: Thread, question: Record<string, unknown>): Promise<Feedback> {
    const run = this.runs.get(thread.id);
    if (!run) throw new Error('Only a running turn can ask');
    const answered = new Promise<Feedback | TurnEnding>((resolve) => {
      run.settle = resolve;
    });
    thread.interrupt = this.emit(thread, 'interrupt', question).data;
    this.leave(thread, 'suspended', 'execution_suspended', 'suspended');
    const outcome = await answered;
    if (typeof outcome === 'string') throw new TurnEnded(outcome);
    return outcome;
  }

  /** Waits until somebody lets the agent go on. */
  hold(thread: Thread): Promise<void> {
    return new Promise((resolve) => {
      const run = this.runs.get(thread.id);
      if (!run) return;
      if (run.isReleased) resolve();
      else {
        run.release = () => {
          run.release = undefined;
          resolve();
        };
      }
      run.isReleased = false;
    });
  }

  private begin(thread: Thread, again = false): void {
    const run: Run = { stop: new AbortController(), finished: Promise.resolve() };
    this.runs.set(thread.id, run);
    this.resume(thread);
    run.finished = this.work(thread, run, again);
  }

  private async work(thread: Thread, run: Run, again: boolean): Promise<void> {
    let ending: TurnEnding | 'completed' = 'completed';
    let attempt = again ? 2 : 1;
    try {
      if (!again) this.takePrompt(thread);
      while (thread.lastPrompt) {
        const turn = new Turn(this, thread, thread.lastPrompt, attempt, run.stop.signal);
        await turn.run(runScript);
        attempt = 1;
        if (!this.takePrompt(thread)) break;
      }
    } catch (error) {
      ending = error instanceof TurnEnded ? error.ending : 'failed';
      if (!(error instanceof TurnEnded)) {
        this.service.print(`The agent's script failed: ${(error as Error).stack}`);
        this.emit(thread, 'error', {
          error: 'The agent ran into a problem of its own. Try again.',
          kind: 'transcript',
        });
      }
    }
    this.runs.delete(thread.id);
    if (this.closed || !threadsOf(this.service).get(thread.id)) return;
    this.leave(thread, 'idle', 'execution_complete', ending);
    if (ending === 'stopped' && thread.queue.length) this.begin(thread);
  }

  /** Puts the next waiting prompt into the transcript. */
  private takePrompt(thread: Thread): boolean {
    const prompt = thread.queue.shift();
    if (!prompt) return false;
    thread.lastPrompt = prompt;
    this.save(thread);
    this.emit(thread, 'user_message', {
      content: prompt.content,
      resources: prompt.resources,
      queue_item_id: prompt.id,
      ...(prompt.author ?? { author_role: 'self' }),
    });
    return true;
  }

  private settle(thread: Thread, feedback: Feedback, outcome: Feedback | TurnEnding): void {
    const { id, tool_call_id } = thread.interrupt ?? {};
    thread.interrupt = undefined;
    this.emit(thread, 'interrupt_response', { interrupt_id: id, response: feedback });
    this.emit(thread, 'interrupt_resolved', { interrupt_id: id, tool_call_id });
    this.save(thread);
    const run = this.runs.get(thread.id);
    if (run) {
      run.settle?.(outcome);
      return;
    }
    // The question is older than this service's start; nothing remembers what the agent was about to do.
    if (tool_call_id) {
      const content = 'The service restarted before the answer came.';
      this.emit(thread, 'tool_call_result', { tool_call_id, content, is_error: true });
    }
    if (thread.queue.length) this.begin(thread);
    else this.leave(thread, 'idle', 'execution_complete', 'completed');
  }

  private resume(thread: Thread): void {
    thread.state = 'running';
    this.save(thread);
    threadsOf(this.service).log(thread).beginRun();
    this.emit(thread, 'session_start', { thread_id: thread.id });
    this.service.streams.send('user', thread.userId, 'thread_started', { thread_id: thread.id });
  }

  private leave(thread: Thread, state: 'idle' | 'suspended', type: string, reason: string): void {
    thread.state = state;
    this.save(thread);
    this.emit(thread, type, { thread_id: thread.id });
    for (const stream of this.service.streams.to('thread', thread.id)) if (!stream.address.persistent) stream.end();
    this.service.streams.send('user', thread.userId, 'thread_stopped', { thread_id: thread.id, reason });
    if (state !== 'idle') return;
    for (const resolve of this.idle.get(thread.id) ?? []) resolve();
    this.idle.delete(thread.id);
  }

  private save(thread: Thread): void {
    thread.updatedAt = nowText();
    threadsOf(this.service).save(thread);
  }

  private send(thread: Thread, type: string, data: unknown, id: string): void {
    const streams = this.service.streams.to('thread', thread.id);
    if (!streams.length) return;
    const frame = eventFrame(type, data, id);
    for (const stream of streams) stream.send(frame);
  }
}

export const turnsOf = areaState((service) => new Turns(service));

/** A title follows the newest prompt, as the application words it meanwhile. */
const titleFor = ({ title }: Thread, { content, resources }: QueuedPrompt): string =>
  sessionTitle(content) || (title === UNTITLED && resources[0]?.title) || title;
