import { randomUUID } from 'node:crypto';

/**
 * Keeps the last payload pushed to the page until the page says that it has acted on it, so that one published
 * before the page listens is not lost. Clearing by id leaves a newer payload in place.
 */
export function pendingSlot<Payload extends { id: string }>() {
  let pending: Payload | null = null;
  return {
    publish(payload: Omit<Payload, 'id'>): Payload {
      const published = { id: randomUUID(), ...payload } as Payload;
      pending = published;
      return published;
    },
    get: (): Payload | null => pending,
    clear(expectedId?: string): void {
      if (!expectedId || pending?.id === expectedId) pending = null;
    },
  };
}
