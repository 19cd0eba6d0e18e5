/**
 * The short transcript of a local agent's session: what was said, a line for each tool call, plans, and the requests
 * that still wait for an answer. It is built from the session's events alone, anew whenever they change.
 */
import { type Fields, own, recordsOf } from '../../../../../shared/values';
import type {
  LocalAgentEventEntry,
  LocalAgentPermission,
  LocalAgentSession,
} from '../../../../store/usePanelStore/types';
import { asRecord, parseJsonText, textMember, trimmedMember } from '../values';
import { contentBlockLabel } from './content-label';
import type { DiffStats } from './line-diff';
import { normalizeToolCall, ToolCallRegistry } from './tool-call';
import { textBlockText } from './tool-output';
import { ToolSpecBuilder } from './tool-spec';
import { cleanTranscriptUserText } from './user-text';

/** How much of a session is shown, and asked for. */
export const TRANSCRIPT_TAIL_ITEMS = 50;

export type TranscriptRole = 'assistant' | 'user' | 'system' | 'error';

export interface PlanEntry {
  content: string;
  status: string;
  /**
   * Left out when the agent sends anything but these three.
   */
  priority?: 'low' | 'medium' | 'high';
}

/** Keys stay the same from one building to the next. */
export type LocalAgentTranscriptItem = { key: string } & (
  | { kind: 'text'; role: TranscriptRole; text: string }
  | {
      kind: 'tool';
      id: string;
      title: string;
      toolKind: string;
      status?: string;
      /** The output, or a word about it. */
      body: string;
      diffStats?: DiffStats;
    }
  | { kind: 'plan'; entries: PlanEntry[] }
  | { kind: 'permission'; permission: LocalAgentPermission; call?: unknown }
);

type ToolItem = Extract<LocalAgentTranscriptItem, { kind: 'tool' }>;

/**
 * Starts from an empty Transcript on each call, so nothing carries over between buildings. Events
 * must be taken in session order, and finish comes last.
 */
export function buildLocalAgentTranscript(session: LocalAgentSession): { items: LocalAgentTranscriptItem[] } {
  const transcript = new Transcript(session);
  for (const entry of session.events) transcript.take(entry);
  const items = transcript.finish();
  const hidden = items.length - TRANSCRIPT_TAIL_ITEMS;
  if (hidden <= 0) return { items };
  const note = { key: 'hidden', kind: 'text', role: 'system', text: `… ${hidden} earlier items hidden` } as const;
  // 52 items hide 2: the last 50 stay, and the note comes on top of the limit.
  return { items: [note, ...items.slice(hidden)] };
}

/**
 * Collects items in the order of events. Spoken text gathers in a buffer that becomes an item on
 * flush, so whatever is put into items directly has to flush first, or it would stand ahead of
 * words said before it.
 */
class Transcript {
  private readonly items: LocalAgentTranscriptItem[] = [];
  private role: TranscriptRole | undefined;
  /** Grows until someone else speaks or something else happens. */
  private text = '';
  private textKey = '';
  /** The event that is being read. */
  private eventId = '';
  /** The prompt that the agent is about to repeat in its own stream. */
  private awaitedEcho = '';
  /**
   * Ids of requests already in the list. A request can be reached through its call, its own event
   * and finish, but may stand there only once.
   */
  private readonly placed = new Set<string>();
  /**
   * Holds the same objects as items, so a change made through this map shows in the transcript at
   * the place where the call first stood.
   */
  private readonly toolItems = new Map<string, ToolItem>();
  private readonly calls = new ToolCallRegistry();
  private readonly specs = new ToolSpecBuilder();

  constructor(private readonly session: LocalAgentSession) {}

  take({ id, type, event }: LocalAgentEventEntry): void {
    this.eventId = id;
    switch (type) {
      case 'session_update':
        this.takeUpdate(asRecord(event.update) ?? {});
        break;
      case 'permission_request':
        this.placePermission(trimmedMember(event, 'permission_id'));
        break;
      case 'prompt_started': {
        const prompt = trimmedMember(event, 'message') ?? '';
        this.addLine('user', prompt);
        // An empty prompt leaves an earlier awaited echo in force.
        this.awaitedEcho = prompt || this.awaitedEcho;
        break;
      }
      case 'error':
        this.addLine('error', textMember(event, 'message') ?? textMember(event, 'error') ?? 'Error');
        break;
      case 'process_exit':
        // A clean exit is silent. A missing exit code differs from 0 as well and is reported
        // without a number.
        if (event.exit_code !== 0 || event.error) this.addLine('error', exitText(event));
        break;
      default:
        // Types without a text of their own give an empty string, which addLine ignores, so they
        // don't cut the running text in two.
        this.addLine('system', systemText(type, event));
    }
  }

  finish(): LocalAgentTranscriptItem[] {
    this.flush();
    // Requests that no event or call has placed go to the end, behind the last words.
    for (const id of Object.keys(this.session.permissions)) this.placePermission(id);
    // Done after all events, because the input of a call may arrive in an update later than the
    // request.
    for (const item of this.items) if (item.kind === 'permission') item.call = this.askedCall(item.permission);
    return this.items;
  }

  private takeUpdate(update: Fields): void {
    switch (update.sessionUpdate) {
      case 'agent_message_chunk':
        this.takeAgentBlock(update.content);
        break;
      case 'user_message_chunk': {
        const text = cleanTranscriptUserText(textBlockText(update.content));
        // Swallows the echo once and only when the whole chunk equals the prompt; the same words
        // said again are shown.
        if (text && text === this.awaitedEcho) this.awaitedEcho = '';
        else this.addText('user', text);
        break;
      }
      case 'tool_call':
      case 'tool_call_update':
        this.takeToolCall(update);
        break;
      case 'plan': {
        const entries = recordsOf(update.entries).flatMap(planEntry);
        if (entries.length) this.add({ key: this.eventId, kind: 'plan', entries });
        break;
      }
      case 'session_info_update': {
        const title = textMember(update, 'title');
        if (title) this.addLine('system', `Session updated: ${title}`);
        break;
      }
      case 'config_option_update':
        this.addLine('system', 'Config updated');
    }
  }

  private takeAgentBlock(block: unknown): void {
    this.addText('assistant', textBlockText(block));
    const { label, detail } = contentBlockLabel(block) ?? {};
    if (label)
      this.add({ key: this.eventId, kind: 'text', role: 'system', text: detail ? `${label}\n${detail}` : label });
  }

  private takeToolCall(update: Fields): void {
    this.flush();
    // The registry gathers what the updates of a call have told so far, and the line is built from
    // that rather than from the single update.
    const call = update.sessionUpdate === 'tool_call' ? this.calls.upsert(update) : this.calls.merge(update);
    const spec = this.specs.buildToolSpec(call, { cwd: this.session.cwd });
    const fields: Omit<ToolItem, 'key'> = {
      kind: 'tool',
      id: spec.id,
      title: spec.title,
      toolKind: spec.kind,
      status: typeof spec.status === 'string' ? spec.status : undefined,
      body: spec.outputContent ?? spec.outputSummary ?? '',
      diffStats: spec.diffStats,
    };
    // An existing line keeps its key and place; only its fields are replaced, and empty values
    // don't erase earlier ones.
    const shown = this.toolItems.get(spec.id);
    if (shown) {
      // What a later update leaves out still holds.
      Object.assign(shown, Object.fromEntries(Object.entries(fields).filter(([, value]) => value)));
    } else {
      const item = { key: this.eventId, ...fields };
      this.items.push(item);
      // A call without an id can't be found again, so each of its updates gets a line of its own.
      if (item.id) this.toolItems.set(item.id, item);
    }
    // Looks for a request under the call's id, which puts it directly behind a new line.
    this.placePermission(spec.id);
  }

  /** Requests that are answered have left the transcript. */
  private placePermission(id: string | undefined): void {
    const permission = id && !this.placed.has(id) ? own(this.session.permissions, id) : undefined;
    // Leaves before the id is marked as placed, so a skipped request takes no mark.
    if (!id || !permission || permission.resolvedAt) return;
    this.placed.add(id);
    this.add({ key: `permission:${id}`, kind: 'permission', permission });
  }

  /** What the tool would be called with, or would change. The request may leave it to the call's own updates. */
  private askedCall({ permissionId, toolCall = {} }: LocalAgentPermission): unknown {
    const asked = normalizeToolCall(toolCall);
    // A request that names no call is looked up under its own id.
    const told = this.calls.get(asked.id || permissionId);
    // Raw input goes before content, and within each the request's own value before the one told
    // by the call.
    const input = asked.rawInput ?? told?.rawInput ?? asked.content ?? told?.content;
    // A string that doesn't parse as JSON is handed on as it is.
    return typeof input === 'string' ? (parseJsonText(input) ?? input) : input;
  }

  private add(item: LocalAgentTranscriptItem): void {
    this.flush();
    this.items.push(item);
  }

  private addText(role: TranscriptRole, text: string): void {
    if (!text) return;
    if (this.role !== role) this.flush();
    // The key comes from the first piece and stays while later pieces make the text longer.
    if (!this.text) this.textKey = this.eventId;
    this.role = role;
    this.text += text;
  }

  /** Stands on a line of its own, whoever spoke before and goes on behind it. */
  private addLine(role: TranscriptRole, text: string): void {
    if (!text) return;
    // After 'Hi' from the same role, 'Go' is stored as 'Hi\nGo\n'. Text that already ends in a
    // line break needs none in front, and another role is flushed by addText.
    const isBelow = this.role === role && !this.text.endsWith('\n');
    this.addText(role, `${isBelow ? '\n' : ''}${text}\n`);
  }

  private flush(): void {
    // Drops the line breaks that addLine leaves at the end; a text of nothing else makes no item.
    const text = this.text.replace(/\n+$/, '');
    if (text) this.items.push({ key: this.textKey, kind: 'text', role: this.role ?? 'assistant', text });
    this.text = '';
    this.role = undefined;
  }
}

function planEntry({ content, status, priority }: Fields): PlanEntry[] {
  // Returns a list of none or one, so that flatMap drops entries without content.
  if (typeof content !== 'string' || !content) return [];
  const known = (['low', 'medium', 'high'] as const).find((level) => level === priority);
  return [{ content, status: String(status ?? 'pending'), ...(known && { priority: known }) }];
}

/** What happened beside the conversation; empty where it doesn't matter to the reader. */
function systemText(type: string, event: Fields): string {
  if (type === 'cancelled') return 'Turn cancelled';
  if (type === 'prompt_queued') {
    // A missing or unreadable depth becomes 0, and the number is then left out.
    const depth = Number(event.queue_depth) || 0;
    return depth > 0 ? `Queued prompt (${depth})` : 'Queued prompt';
  }
  if (type !== 'terminal_started') return '';
  const words = Array.isArray(event.args) ? event.args : [];
  return ['$', event.command, ...words].join(' ');
}

function exitText(event: Fields): string {
  const end = event.exit_code === undefined ? 'process exited' : `process exited code=${event.exit_code}`;
  const error = textMember(event, 'error');
  return error ? `${end}\n${error}` : end;
}
