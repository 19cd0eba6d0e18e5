/**
 * How the application ends. A quit request can be held back, and is made again once all is put away; then
 * the quit listeners run, what is still open is closed, and the process exits.
 */
import { setTimeout as delay } from 'node:timers/promises';
import { reportHandled } from '../shared/report-handled';
import { listeners } from './listeners';
import type { Undo } from './types';

const CLOSING_LIMIT_MS = 5000;

const holders = new Set<{ allows: () => boolean }>();
const closers = new Set<() => Promise<void>>();
export const quitRequested = listeners();
export const quitting = listeners();
let ending = false;

export function onBeforeQuit(listener: () => boolean): Undo {
  const holder = { allows: listener };
  holders.add(holder);
  return () => {
    holders.delete(holder);
  };
}

/** Closes something that must not outlive the application; awaited for a short while. */
export function closeAtEnd(close: () => Promise<void>): Undo {
  closers.add(close);
  return () => {
    closers.delete(close);
  };
}

export function quit(): void {
  if (ending) return;
  quitRequested.tell();
  if ([...holders].map(allows).includes(false)) return;
  ending = true;
  quitting.tell();
  if (!closers.size && !lastWork) process.exit(0);
  void end();
}

async function end(): Promise<void> {
  const limit = delay(CLOSING_LIMIT_MS);
  await Promise.race([Promise.allSettled([...closers].map((close) => close())), limit]);
  await lastWork?.();
  process.exit(0);
}

let lastWork: (() => Promise<void>) | null = null;

/** What is left to do when all is closed; it takes the time that it needs. */
export function setLastWork(work: () => Promise<void>): void {
  lastWork = work;
}

function allows(holder: { allows: () => boolean }): boolean {
  try {
    return holder.allows();
  } catch (error) {
    reportHandled(error);
    console.error('A quit listener failed:', error);
    return true;
  }
}

let listening = false;

/** The end of the session, a closed terminal and Ctrl+C are quit requests like any other. */
export function quitOnSignals(): void {
  if (listening) return;
  listening = true;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit);
}
