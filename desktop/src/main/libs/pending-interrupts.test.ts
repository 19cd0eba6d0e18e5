/*
 * Checks which interrupts `hydratePendingInterrupt` takes in, and what it leaves in the two places
 * it writes to: the module's own list and the session's map of pending permissions. The list
 * outlives a single call, so the test empties it again at the end.
 */
import { expect, test } from 'vitest';
import { clearPendingInterrupt, getPendingInterrupts, hydratePendingInterrupt } from './pending-interrupts';
import type { SessionStore } from './session-store';

test('a waiting question is taken in once, unless it is silent, settled or without a session', () => {
  const session = { pendingPermissions: new Map(), resolvedPermissionIds: new Set(['done']) };
  const getSession = (id: string) => (id === 's' ? session : undefined);
  const store = { getSession, nextMoment: () => 1 } as unknown as SessionStore;
  for (const interrupt of [null, { id: ' ' }, { id: 'i', silent: true }, { id: 'done' }]) {
    expect(hydratePendingInterrupt(store, 's', interrupt)).toBeNull();
  }
  expect(hydratePendingInterrupt(store, 'other', { id: 'i' })).toBeNull();

  expect(hydratePendingInterrupt(store, 's', { id: ' i ', tool_call_id: 't' })).toEqual({ id: 'i', tool_call_id: 't' });
  hydratePendingInterrupt(store, 's', { id: 'j' });
  // The map gathers both questions, while the list keeps one a session: taking in `j` has dropped
  // `i` there.
  expect([...session.pendingPermissions.values()]).toEqual([
    { toolUseId: 'i', toolCallId: 't', eventId: 'i', asOf: 1 },
    { toolUseId: 'j', eventId: 'j', asOf: 1 },
  ]);
  expect(getPendingInterrupts()).toEqual([{ sessionId: 's', interrupt: { id: 'j' } }]);
  clearPendingInterrupt('s', 'j');
  expect(getPendingInterrupts()).toEqual([]);
});
