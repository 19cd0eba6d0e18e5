/*
 * Keeps a set of listeners and tells them a value in the order in which they were added. Adding
 * returns the function that removes the listener again.
 */
import { reportHandled } from '../shared/report-handled';
import type { Undo } from './types';

export interface Listeners<Value> {
  add(listener: (value: Value) => void): Undo;
  /** Calls every listener; the failure of one stops neither the others nor the caller. */
  tell(value: Value): void;
  readonly size: number;
}

export function listeners<Value = void>(): Listeners<Value> {
  const entries = new Set<{ call: (value: Value) => void }>();
  return {
    get size() {
      return entries.size;
    },
    add(listener) {
      // The wrapper makes each adding its own entry: a function added twice is called twice, and
      // each undo removes one.
      const entry = { call: listener };
      entries.add(entry);
      return () => {
        entries.delete(entry);
      };
    },
    tell(value) {
      // The copy lets listeners add or remove others meanwhile; such changes count from the next
      // call on.
      for (const entry of [...entries]) {
        try {
          entry.call(value);
        } catch (error) {
          reportHandled(error);
          console.error('A listener failed:', error);
        }
      }
    },
  };
}
