/**
 * Server events come in bursts. A store made with `notifyPerFrame` tells its readers once a frame of all that events
 * have changed, and at once of what anything else changes. The state itself is always current.
 */
import type { StateCreator } from 'zustand';

/** Frames stand still while the window is hidden; its state must not. */
const LONGEST_WAIT_MS = 100;

let eventDepth = 0;
const waiting = new Set<() => void>();

/** Runs what a server event changes. */
export function duringServerEvent(run: () => void): void {
  eventDepth += 1;
  try {
    run();
  } finally {
    eventDepth -= 1;
  }
}

/** Runs a change that can't wait for the frame, whatever has led to it. */
export function tellAtOnce(run: () => void): void {
  const depth = eventDepth;
  eventDepth = 0;
  try {
    run();
  } finally {
    eventDepth = depth;
  }
}

/** Runs something once in the next frame, however often it is asked for. */
export function inNextFrame(run: () => void): void {
  if (waiting.size === 0) scheduleFlush();
  waiting.add(run);
}

function scheduleFlush(): void {
  let frame: number | undefined;
  const flush = () => {
    clearTimeout(timer);
    if (frame !== undefined) cancelAnimationFrame(frame);
    const due = [...waiting];
    waiting.clear();
    for (const run of due) run();
  };
  const timer = setTimeout(flush, LONGEST_WAIT_MS);
  if (typeof requestAnimationFrame === 'function') frame = requestAnimationFrame(flush);
}

export const notifyPerFrame =
  <State>(create: StateCreator<State>): StateCreator<State> =>
  (set, get, api) => {
    const listeners = new Set<(state: State, previous: State) => void>();
    let told: State;
    const tell = () => {
      const previous = told;
      told = get();
      if (told !== previous) for (const listener of [...listeners]) listener(get(), previous);
    };
    api.subscribe(() => (eventDepth ? inNextFrame(tell) : tell()));
    api.subscribe = (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    };
    told = create(set, get, api);
    return told;
  };
