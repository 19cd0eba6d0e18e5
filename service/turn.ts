/** One turn of an agent: what its script can say and do. */
import { randomUUID } from 'node:crypto';
import { setImmediate as nextRound } from 'node:timers/promises';
import type { PermissionMode } from '../desktop/src/shared/types/session';
import type { ThreadEvent } from './control';
import { type QueuedPrompt, type Thread, threadsOf } from './state/threads';
import type { Turns } from './turns';

/** How the user answered a question. */
export interface Feedback {
  cancel?: boolean;
  answers?: { header?: string; label?: string; labels?: string[]; message?: string }[];
}

export type TurnEnding = 'stopped' | 'withdrawn' | 'failed';

export class TurnEnded extends Error {
  constructor(readonly ending: TurnEnding) {
    super(`The turn was ${ending}`);
  }
}

export interface ToolCall {
  name: string;
  args: Record<string, unknown>;
  display?: Record<string, unknown>;
}

const UNFINISHED: Record<TurnEnding, string> = {
  stopped: 'Stopped by the user.',
  withdrawn: 'The user went on without answering.',
  failed: 'The turn ended before this was done.',
};

/** Without pauses, other work still gets its chance after so many steps. */
const STEPS_WITHOUT_PAUSE = 32;

export class Turn {
  /** Whether the newest event is something said. */
  spoke = false;
  private readonly openCalls = new Set<string>();
  private steps = 0;

  constructor(
    private readonly turns: Turns,
    readonly thread: Thread,
    readonly prompt: QueuedPrompt,
    /** 2 when the user asked to try the turn again. */
    readonly attempt: number,
    private readonly stopped: AbortSignal,
  ) {}

  get service() {
    return this.turns.service;
  }

  get permissionMode(): PermissionMode {
    return this.thread.permissionMode;
  }

  /** Runs a script to its end. A question withdrawn by the next prompt ends the turn, not the execution. */
  async run(script: (turn: Turn) => Promise<void>): Promise<void> {
    try {
      await script(this);
    } catch (error) {
      const ending = error instanceof TurnEnded ? error.ending : 'failed';
      this.closeOpenEnds(ending);
      if (ending !== 'withdrawn') throw error;
    }
  }

  emit(type: string, data: Record<string, unknown>): ThreadEvent {
    this.spoke = false;
    return this.turns.emit(this.thread, type, data);
  }

  live(type: string, data: Record<string, unknown>): void {
    this.turns.live(this.thread, type, data);
  }

  /** Lets time pass as a person would expect; ends the turn when the user stopped it. */
  async pause(milliseconds: number): Promise<void> {
    const wait = milliseconds * this.service.settings.pace;
    if (wait > 0) await this.until(new Promise((resolve) => setTimeout(resolve, wait)));
    else if (++this.steps % STEPS_WITHOUT_PAUSE === 0) await nextRound();
    if (this.stopped.aborted) throw new TurnEnded('stopped');
  }

  /** Waits for something unless the user stops the turn. */
  async until<Value>(wait: Promise<Value>): Promise<Value> {
    let stop = () => {};
    const stopped = new Promise<void>((resolve) => {
      stop = resolve;
      if (this.stopped.aborted) resolve();
      this.stopped.addEventListener('abort', stop);
    });
    const first = await Promise.race([wait, stopped]);
    this.stopped.removeEventListener('abort', stop);
    if (this.stopped.aborted) throw new TurnEnded('stopped');
    return first as Value;
  }

  /** Works on until the user stops it or it is released from outside. */
  async hold(): Promise<void> {
    await this.until(this.turns.hold(this.thread));
  }

  async say(text: string, extra: Record<string, unknown> = {}, pieces = piecesOf(text)): Promise<void> {
    let content = '';
    for (const piece of pieces) {
      content += piece;
      this.turns.piece(this.thread, { content, ...extra });
      await this.pause(4 * piece.length);
    }
    this.finishMessage('stop');
  }

  /** Reasons aloud before the answer: the thoughts come first, then the text. */
  async think(thoughts: string, text: string): Promise<void> {
    let reasoning = '';
    for (const piece of piecesOf(thoughts)) {
      reasoning += piece;
      this.turns.piece(this.thread, { content: '', reasoning_content: reasoning });
      await this.pause(3 * piece.length);
    }
    await this.say(text, { reasoning_content: reasoning });
  }

  /** Announces tool calls and gives their ids. */
  call(...calls: ToolCall[]): string[] {
    const announced = calls.map(({ name, args, display }) => ({
      id: `call_${randomUUID()}`,
      name,
      args: JSON.stringify(args),
      ...(display && { display }),
    }));
    this.emit('tool_calls', { tool_calls: announced });
    for (const { id } of announced) this.openCalls.add(id);
    return announced.map(({ id }) => id);
  }

  progress(callId: string, content: string): void {
    this.emit('tool_call_progress', { id: randomUUID(), tool_call_id: callId, content });
  }

  result(callId: string, content: unknown, extra: Record<string, unknown> = {}): void {
    this.openCalls.delete(callId);
    this.emit('tool_call_result', { tool_call_id: callId, content, is_error: false, ...extra });
  }

  ask(question: Record<string, unknown>): Promise<Feedback> {
    return this.turns.ask(this.thread, question);
  }

  /** Ends the turn with an error in the transcript. */
  fail(error: string, extra: Record<string, unknown> = {}): never {
    this.emit('error', { error, kind: 'transcript', ...extra });
    throw new TurnEnded('failed');
  }

  private finishMessage(reason: string): void {
    const open = threadsOf(this.service).log(this.thread).unfinished;
    if (!open) return;
    this.emit('assistant_message', { ...open.data, finish_reason: reason });
    this.spoke = true;
  }

  private closeOpenEnds(ending: TurnEnding): void {
    this.finishMessage(ending);
    for (const id of this.openCalls) this.result(id, UNFINISHED[ending], { is_error: true });
  }
}

/** Words with the blanks before them. */
const piecesOf = (text: string): string[] => text.match(/\s*\S+|\s+$/g) ?? [];
