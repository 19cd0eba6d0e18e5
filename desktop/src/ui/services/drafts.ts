/**
 * What someone has written and neither sent nor saved. It is kept on this computer for that user alone, and is there
 * again after a reload, a crash and a restart. For a field of a form that is:
 *
 *     const [text, setText] = useState(() => keptDraft<string>('agent-name:new') ?? '');
 *     keepDraft('agent-name:new', text);         at every change
 *     keepDraft('agent-name:new', undefined);    once it is saved, sent or thrown away
 *
 * A name says what is written, and behind a colon where it belongs. A value is any JSON. A store that holds all drafts
 * of a kind hands them over together with `keepDrafts`, and takes them back in `onDraftsRead`. The main layout comes
 * when they have been read, so whatever it shows finds its own.
 */
import { create } from 'zustand';
import { newestWins } from '../../shared/async';
import { reportHandled } from '../../shared/report-handled';
import { registerUserReset } from '../store/user-reset';
import { desktopBridge } from './desktop-bridge';

/** A crash takes no more than was written in this time. */
const WRITE_MS = 300;

const held = new Map<string, unknown>();
const unwritten = new Set<string>();
const reads = newestWins();
const readers = new Set<() => void>();
let writing: ReturnType<typeof setTimeout> | undefined;

/** Whose drafts have been read. */
const useReader = create<{ userId: string | null }>()(() => ({ userId: null }));

export const useAreDraftsRead = (userId: string | undefined): boolean =>
  useReader((reader) => !userId || reader.userId === userId);

/** Calls back whenever a user's drafts have been read, before the main layout is shown to them. */
export function onDraftsRead(restore: () => void): void {
  readers.add(restore);
  if (useReader.getState().userId !== null) restore();
}

export const keptDraft = <Value>(name: string): Value | undefined => held.get(name) as Value | undefined;

/** The drafts of one kind by the place that each belongs to, the one that was changed last at the end. */
export function keptDrafts<Value>(kind: string): [string, Value][] {
  const prefix = `${kind}:`;
  return [...held].flatMap(([name, value]) =>
    name.startsWith(prefix) ? [[name.slice(prefix.length), value as Value]] : [],
  );
}

/** Nothing and an empty text forget the draft. A value counts as changed when it is another one, not when it is altered. */
export function keepDraft(name: string, value: unknown): void {
  const isEmpty = value === undefined || value === '';
  if (useReader.getState().userId === null || (isEmpty ? !held.has(name) : held.get(name) === value)) return;
  held.delete(name);
  if (!isEmpty) held.set(name, value);
  unwritten.add(name);
  // What has been sent must not come back after a crash.
  if (isEmpty) write();
  else writing ??= setTimeout(write, WRITE_MS);
}

/** For what a crash right after it must find. */
export function keepDraftAtOnce(name: string, value: unknown): void {
  keepDraft(name, value);
  write();
}

/** All drafts of a kind, by the place that each belongs to: one that is no longer among them is forgotten. */
export function keepDrafts(kind: string, drafts: Readonly<Record<string, unknown>>): void {
  for (const [place] of keptDrafts(kind)) if (!Object.hasOwn(drafts, place)) keepDraft(`${kind}:${place}`, undefined);
  for (const [place, value] of Object.entries(drafts)) keepDraft(`${kind}:${place}`, value);
}

function write(): void {
  clearTimeout(writing);
  writing = undefined;
  for (const name of unwritten) {
    const value = held.has(name) ? JSON.stringify(held.get(name)) : null;
    desktopBridge()
      ?.drafts?.keep(name, value)
      .catch((error: unknown) => {
        reportHandled(error);
        console.error('[drafts] One could not be kept:', error);
      });
  }
  unwritten.clear();
}

/** Reads the drafts of the user who has signed in. What can't be read holds nobody up. */
export async function readDrafts(userId: string): Promise<void> {
  if (useReader.getState().userId === userId) return;
  const isCurrent = reads.begin();
  try {
    const kept = (await desktopBridge()?.drafts?.read()) ?? [];
    if (isCurrent()) for (const [name, value] of kept) held.set(name, JSON.parse(value));
  } catch (error) {
    reportHandled(error);
    console.error('[drafts] Could not be read:', error);
  }
  if (!isCurrent()) return;
  useReader.setState({ userId });
  for (const restore of readers) restore();
}

// Registered before those of the stores, which import this module: that they are emptied forgets no draft.
registerUserReset(() => {
  write();
  reads.cancel();
  held.clear();
  useReader.setState({ userId: null });
});

// Later, as the page goes, nothing that it sends arrives any more.
globalThis.addEventListener?.('beforeunload', write);
