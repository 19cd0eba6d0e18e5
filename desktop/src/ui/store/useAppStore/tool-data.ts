/** What tool cards show beside the call: live output, the tool's own messages, the result and how it ended. */
import type { SessionMessage, ToolResultBlock } from '../../../shared/types';
import { own } from '../../../shared/values';
import type { SessionState, ToolData, ToolDataEntry, ToolEventIds } from './types';

export interface ToolState {
  toolData: ToolData;
  /** Events already folded in, by tool: the same one may come again. */
  toolEventIds: ToolEventIds;
}

/** Collects changes; each map is copied at its first change, so an untouched one stays the very same. */
export class ToolDraft {
  private readonly start: ToolState;
  private readonly ownSets = new Map<string, Set<string>>();
  toolData: ToolData;
  toolEventIds: ToolEventIds;

  constructor(start: ToolState) {
    this.start = start;
    this.toolData = start.toolData;
    this.toolEventIds = start.toolEventIds;
  }

  /** Whether the event is new to the tool; from now on it isn't. */
  take(toolId: string, eventId: string | undefined): boolean {
    if (!eventId) return true;
    if (own(this.toolEventIds, toolId)?.has(eventId)) return false;
    this.seenBy(toolId).add(eventId);
    return true;
  }

  private seenBy(toolId: string): Set<string> {
    const seen = this.ownSets.get(toolId) ?? new Set(own(this.toolEventIds, toolId));
    if (this.toolEventIds === this.start.toolEventIds) this.toolEventIds = { ...this.toolEventIds };
    this.toolEventIds[toolId] = seen;
    this.ownSets.set(toolId, seen);
    return seen;
  }

  /** Takes a tool over as another state knows it. */
  adopt(toolId: string, entry: ToolDataEntry, eventIds: Iterable<string> = []): void {
    this.put(toolId, entry);
    for (const eventId of eventIds) this.take(toolId, eventId);
  }

  put(toolId: string, entry: ToolDataEntry): void {
    if (this.toolData === this.start.toolData) this.toolData = { ...this.toolData };
    this.toolData[toolId] = entry;
  }

  end(): ToolState {
    const { start, toolData, toolEventIds } = this;
    const isSame = toolData === start.toolData && toolEventIds === start.toolEventIds;
    return isSame ? start : { toolData, toolEventIds };
  }
}

const change = (state: ToolState, run: (draft: ToolDraft) => void): ToolState => {
  const draft = new ToolDraft(state);
  run(draft);
  return draft.end();
};

function openEntry(draft: ToolDraft, toolId: string): void {
  if (!own(draft.toolData, toolId)) draft.put(toolId, { status: 'pending', items: [] });
}

function foldResult(draft: ToolDraft, block: ToolResultBlock, eventId: string | undefined): void {
  const toolId = block.tool_use_id;
  if (!draft.take(toolId, eventId)) return;
  const held = own(draft.toolData, toolId);
  let { items, status }: ToolDataEntry = held ?? { status: 'pending', items: [] };
  for (const text of block.system_messages ?? []) {
    if (!items.some((item) => item.type === 'message' && item.text === text))
      items = [...items, { type: 'message', text }];
  }
  if (block.content !== undefined || block.result_type || block.is_error === true) {
    if (items.some((item) => item.type === 'progress')) items = items.filter((item) => item.type !== 'progress');
    if (!items.some((item) => item.type === 'result')) items = [...items, { type: 'result', content: block }];
    status = block.is_error === true ? 'error' : 'success';
  }
  if (!held || held.items !== items || held.status !== status) draft.put(toolId, { status, items });
}

export function foldProgress(draft: ToolDraft, toolId: string, text: string, eventId: string): void {
  if (!draft.take(toolId, eventId)) return;
  const { status, items }: ToolDataEntry = own(draft.toolData, toolId) ?? { status: 'pending', items: [] };
  // The result holds it all; a replay tells the output once more.
  if (items.some((item) => item.type === 'result')) return;
  const index = items.findIndex((item) => item.type === 'progress');
  const before = items[index];
  const content = before?.type === 'progress' ? `${before.content}\n${text}` : text;
  const item = { type: 'progress' as const, content };
  draft.put(toolId, { status, items: before ? items.with(index, item) : [...items, item] });
}

export function foldMessage(draft: ToolDraft, message: SessionMessage): void {
  if (message.type !== 'assistant' && message.type !== 'user') return;
  for (const block of message.message?.content ?? []) {
    if (message.type === 'assistant' && block?.type === 'tool_use') openEntry(draft, block.id);
    if (message.type === 'user' && block?.type === 'tool_result') {
      foldResult(draft, block, message.message.id || message.uuid);
    }
  }
}

export const applyToolResult = (state: ToolState, block: ToolResultBlock, eventId?: string): ToolState =>
  change(state, (draft) => foldResult(draft, block, eventId));

export const applyToolProgress = (state: ToolState, toolCallId: string, text: string, eventId: string): ToolState =>
  change(state, (draft) => foldProgress(draft, toolCallId, text, eventId));

/**
 * The tool data of a whole transcript. Output that streamed into a tool which is still at work is in no message; it is
 * taken over from `live`.
 */
export function rebuildToolData(messages: SessionMessage[], live?: ToolState): ToolState {
  return change({ toolData: {}, toolEventIds: {} }, (draft) => {
    for (const message of messages) foldMessage(draft, message);
    for (const [toolId, entry] of Object.entries(live?.toolData ?? {})) {
      const rebuilt = own(draft.toolData, toolId);
      const isAtWork = rebuilt?.status === 'pending' && entry.items.some((item) => item.type === 'progress');
      if (isAtWork) draft.adopt(toolId, { ...entry, status: 'pending' }, live?.toolEventIds[toolId]);
    }
  });
}

/** The tools that wait for the user's word. */
export const toolsAskedAbout = ({ permissionRequests }: Pick<SessionState, 'permissionRequests'>): string[] =>
  permissionRequests.flatMap(({ toolUseId, toolCallId }) => [toolUseId, toolCallId ?? '']);

/** The run is over: what hadn't ended by then won't. */
export function interruptPendingTools(toolData: ToolData, keep: readonly string[] = []): ToolData {
  const pending = Object.entries(toolData).filter(([id, { status }]) => status === 'pending' && !keep.includes(id));
  if (pending.length === 0) return toolData;
  const interrupted = pending.map(([id, entry]) => [id, { ...entry, status: 'interrupted' as const }]);
  return { ...toolData, ...Object.fromEntries(interrupted) };
}

export function reopenInterruptedTool(toolData: ToolData, toolId: string): ToolData {
  const entry = own(toolData, toolId);
  return entry?.status === 'interrupted' ? { ...toolData, [toolId]: { ...entry, status: 'pending' } } : toolData;
}
