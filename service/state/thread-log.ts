/**
 * Everything that happened in a thread, in order. The live stream, its replay after a lost connection and the
 * history pages all read this one list, so that they cannot disagree.
 *
 * An entry has a place in the stream (its `id:` line) and, when it belongs to the transcript, an id and a
 * sequence number in its data. Either id marks how far a client has come. A message that is still being written
 * takes its sequence number with the first piece and enters the list with its final version; until then only its
 * newest piece is kept, which is all that a late reader needs.
 */
import { randomUUID } from 'node:crypto';
import type { ThreadEvent } from '../control';

export interface LogEntry extends ThreadEvent {
  /** Place in the stream. */
  place: number;
  /** Which execution of the thread it belongs to. */
  run: number;
}

const TRANSCRIPT_TYPES = new Set([
  'user_message',
  'assistant_message',
  'tool_calls',
  'tool_call_result',
  'interrupt',
  'interrupt_response',
  'interrupt_resolved',
  'error',
]);

/** What tells how an execution goes says nothing once a later one has begun. */
const LIFECYCLE_TYPES = new Set(['session_start', 'execution_phase', 'execution_complete', 'execution_suspended']);

/** Places handed out after a start, so that none of before is given again: pieces are not kept on disk. */
const PLACES_AFTER_LOAD = 10_000_000;

export class ThreadLog {
  private place: number;
  private run: number;
  private readonly transcript: LogEntry[];
  private readonly byId: Map<string, LogEntry>;
  private open: LogEntry | null = null;

  constructor(
    private readonly entries: LogEntry[],
    /** Part of every stream id; ids with another one are unknown. */
    private readonly edition: string,
    private readonly keep: (entry: LogEntry) => void,
  ) {
    const last = entries.at(-1);
    this.place = last ? last.place + PLACES_AFTER_LOAD : 0;
    this.run = last?.run ?? 0;
    this.transcript = entries.filter(({ type }) => TRANSCRIPT_TYPES.has(type));
    this.byId = new Map(this.transcript.map((entry) => [String(entry.data.id), entry]));
  }

  beginRun(): void {
    this.run++;
  }

  append(type: string, data: Record<string, unknown>): LogEntry {
    const inTranscript = TRANSCRIPT_TYPES.has(type);
    const identity = inTranscript ? { id: randomUUID(), seq: this.nextSeq } : {};
    const entry: LogEntry = { place: ++this.place, run: this.run, type, data: { ...identity, ...data } };
    if (inTranscript) {
      if (this.open && this.open.data.id !== entry.data.id) throw new Error('A message is still being written');
      this.open = null;
      this.transcript.push(entry);
      this.byId.set(String(entry.data.id), entry);
    }
    this.entries.push(entry);
    this.keep(entry);
    return entry;
  }

  /** A further piece of the message being written; the first one opens it. */
  piece(data: Record<string, unknown>): LogEntry {
    const { id = randomUUID(), seq = this.nextSeq } = this.open?.data ?? {};
    this.open = { place: ++this.place, run: this.run, type: 'message_chunk', data: { id, seq, ...data } };
    return this.open;
  }

  /** The newest piece of the message being written. */
  get unfinished(): LogEntry | null {
    return this.open;
  }

  streamId(entry: LogEntry): string {
    return `${this.edition}.${entry.place}`;
  }

  get lastEventId(): string | undefined {
    return this.transcript.at(-1)?.data.id as string | undefined;
  }

  /**
   * What a reader that came as far as the marker has missed; null when the marker means nothing here.
   * Without a marker: the running execution, else the latest.
   */
  after(marker: string | undefined): LogEntry[] | null {
    const missed = marker === undefined ? this.entriesOfRun() : this.entriesAfter(marker);
    if (missed && this.open && this.open.place > this.placeOf(marker)) return [...missed, this.open];
    return missed;
  }

  /** The transcript after an event; all of it without one. Null when the event is unknown. */
  since(eventId: string | undefined): ThreadEvent[] | null {
    if (!eventId) return this.transcript.map(plain);
    const entry = this.byId.get(eventId);
    return entry ? this.transcript.slice(this.indexOf(entry) + 1).map(plain) : null;
  }

  page(
    limit: number,
    beforeSeq?: number,
  ): { events: ThreadEvent[]; next_before_seq: number | null; has_more: boolean } {
    const end = beforeSeq === undefined ? this.transcript.length : this.indexOfSeq(beforeSeq);
    const start = Math.max(0, end - limit);
    const events = this.transcript.slice(start, end).map(plain);
    return { events, next_before_seq: start > 0 ? seqOf(this.transcript[start]) : null, has_more: start > 0 };
  }

  private get nextSeq(): number {
    return (this.transcript.length ? seqOf(this.transcript.at(-1)) : 0) + 1;
  }

  private entriesOfRun(): LogEntry[] {
    let start = this.entries.length;
    while (this.entries[start - 1]?.run === this.run) start--;
    return this.entries.slice(start);
  }

  private entriesAfter(marker: string): LogEntry[] | null {
    const place = this.placeOf(marker);
    if (Number.isNaN(place)) return null;
    let start = this.entries.length;
    while ((this.entries[start - 1]?.place ?? -1) > place) start--;
    return this.entries.slice(start).filter(({ type, run }) => run === this.run || !LIFECYCLE_TYPES.has(type));
  }

  /** Not a number for a marker that means nothing here. */
  private placeOf(marker: string | undefined): number {
    if (marker === undefined) return 0;
    const entry = this.byId.get(marker);
    if (entry) return entry.place;
    const [edition, place] = marker.split('.');
    return edition === this.edition && Number(place) <= this.place ? Number(place) : Number.NaN;
  }

  private indexOf(entry: LogEntry): number {
    return this.indexOfSeq(seqOf(entry));
  }

  /** Sequence numbers have no gaps. */
  private indexOfSeq(seq: number): number {
    const first = this.transcript.length ? seqOf(this.transcript[0]) : 0;
    return Math.min(Math.max(0, seq - first), this.transcript.length);
  }
}

const plain = ({ type, data }: LogEntry): ThreadEvent => ({ type, data });
const seqOf = (entry: LogEntry | undefined): number => Number(entry?.data.seq);
