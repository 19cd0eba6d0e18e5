import { randomUUID } from 'node:crypto';
import type { PermissionMode, PromptResource } from '../../desktop/src/shared/types/session';
import type { Table } from '../data-file';
import { areaState, nowText, type Service } from '../service';
import { correspondenceOf } from './correspondence';
import { type LogEntry, ThreadLog } from './thread-log';

export interface QueuedPrompt {
  id: string;
  content: string;
  resources: PromptResource[];
  /** Who wrote it, where that isn't the thread's user: the fields of the message that name them. */
  author?: { sender_name: string; channel: string; author_role: string };
  isByAgent?: boolean;
}

export interface ThreadWorkspace {
  workspace_id: string;
  machine_name: string;
  path: string;
}

export interface Thread {
  id: string;
  userId: string;
  title: string;
  agentSlug: string;
  isDefault: boolean;
  permissionMode: PermissionMode;
  createdAt: string;
  updatedAt: string;
  state: 'idle' | 'running' | 'suspended';
  /** Changes when all markers given out so far lose their meaning. */
  edition: string;
  queue: QueuedPrompt[];
  /** Queue ids taken in so far: a prompt that arrives twice counts once. */
  accepted: string[];
  lastPrompt?: QueuedPrompt;
  /** The open question of a suspended thread. */
  interrupt?: Record<string, unknown>;
  workspaces: ThreadWorkspace[];
  workspaceId?: string;
  workspacePath?: string;
}

export const UNTITLED = 'New conversation';

const newEdition = (): string => randomUUID().slice(0, 8);

/** So long an old summary may be asked for. */
const KEPT_MS = 2000;

class Threads {
  private readonly threads: Table<Thread>;
  private readonly entries: Table<LogEntry[]>;
  private readonly logs = new Map<string, ThreadLog>();

  /** A thread is made by its first message, but not once more by one that comes after its deletion. */
  readonly deleted = new Set<string>();

  /** The summaries that a thread had last, and since when. */
  private readonly past = new Map<string, { since: number; summary: Record<string, unknown> }[]>();

  constructor(private readonly service: Service) {
    this.threads = service.data.table('threads');
    this.entries = service.data.table('thread-events');
  }

  all(): Thread[] {
    return this.threads.all();
  }

  of(userId: string): Thread[] {
    return this.all().filter((thread) => thread.userId === userId);
  }

  get(id: string): Thread | undefined {
    return this.threads.get(id);
  }

  create(fields: Pick<Thread, 'userId' | 'agentSlug'> & Partial<Thread>): Thread {
    const thread: Thread = {
      id: randomUUID(),
      title: UNTITLED,
      isDefault: false,
      permissionMode: 'default',
      createdAt: nowText(),
      updatedAt: nowText(),
      state: 'idle',
      edition: newEdition(),
      queue: [],
      accepted: [],
      workspaces: [],
      ...fields,
    };
    return this.threads.set(thread.id, thread);
  }

  save(thread: Thread): void {
    this.threads.set(thread.id, thread);
    this.remember(thread);
  }

  /** Keeps how a thread stands now, for a summary that is to lag. */
  remember(thread: Thread): void {
    if (!this.service.settings.summaryLagMs) return;
    const now = Date.now();
    const past = this.past.get(thread.id) ?? [];
    const oldest = past.findLastIndex(({ since }) => now - since > KEPT_MS);
    this.past.set(thread.id, [
      ...past.slice(Math.max(0, oldest)),
      { since: now, summary: this.currentSummary(thread) },
    ]);
  }

  delete(id: string): void {
    this.deleted.add(id);
    this.threads.delete(id);
    this.logs.delete(id);
    this.entries.delete(id);
  }

  log(thread: Thread): ThreadLog {
    const log =
      this.logs.get(thread.id) ??
      new ThreadLog([...(this.entries.get(thread.id) ?? [])], thread.edition, (entry) => {
        this.entries.push(thread.id, entry);
      });
    this.logs.set(thread.id, log);
    return log;
  }

  clear(thread: Thread): void {
    this.rewrite(thread, []);
  }

  /** Gives every event a new id, as a service does that rebuilt the thread from elsewhere. */
  forgetMarkers(thread: Thread): void {
    const renewed = (this.entries.get(thread.id) ?? []).map((entry) =>
      entry.data.id ? { ...entry, data: { ...entry.data, id: randomUUID() } } : entry,
    );
    this.rewrite(thread, renewed);
  }

  private rewrite(thread: Thread, entries: LogEntry[]): void {
    this.logs.delete(thread.id);
    this.entries.set(thread.id, entries);
    thread.edition = newEdition();
    this.save(thread);
  }

  /** As it is, or as it was a moment ago where the service is to lag. */
  summary(thread: Thread): Record<string, unknown> {
    const asOf = Date.now() - (this.service.settings.summaryLagMs?.() ?? 0);
    const past = this.past.get(thread.id)?.findLast(({ since }) => since <= asOf);
    return past?.summary ?? this.currentSummary(thread);
  }

  private currentSummary(thread: Thread): Record<string, unknown> {
    return {
      thread_id: thread.id,
      title: thread.title,
      is_executing: thread.state === 'running',
      is_default: thread.isDefault,
      last_event_id: this.log(thread).lastEventId,
      spawn_workspace_id: thread.workspaceId,
      spawn_workspace_path: thread.workspacePath,
      agent_slug: thread.agentSlug,
      a2a_count: correspondenceOf(this.service).linkedTo(thread).length,
      created_at: thread.createdAt,
      updated_at: thread.updatedAt,
      pending_interrupt: thread.interrupt,
    };
  }
}

export const threadsOf = areaState((service) => new Threads(service));
