import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { overrideBridge } from '../../services/desktop-bridge';
import { useA2AStore } from '.';

let restore: () => void;
/** Loads of the list that the test answers. */
let lists: ((conversations: object[]) => void)[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  lists = [];
  const reply = (body: object) => ({ status: 200, statusText: '', headers: {}, body: JSON.stringify(body) });
  restore = overrideBridge({
    a2a: { getListCache: async () => null, setListCache: async () => undefined },
    api: {
      fetch: async ({ path }) => {
        if (path !== '/api/a2a/conversations') return reply({ count: 0 });
        return new Promise((resolve) => {
          lists.push((conversations) => resolve(reply({ conversations })));
        });
      },
    },
  });
});
afterEach(() => {
  useA2AStore.getState().resetStore();
  restore();
  vi.useRealTimers();
});

test('a change that is told while the list is on its way is not missed', async () => {
  const conversation = (unread_count: number) => ({ id: 'c', updated_at: '', unread_count });
  const unread = () => useA2AStore.getState().conversations[0]?.unread_count;
  void useA2AStore.getState().loadConversations();
  await vi.advanceTimersByTimeAsync(0);
  useA2AStore.getState().handleServerEvent({ type: 'a2a.sync_required', payload: {} });
  await vi.advanceTimersByTimeAsync(1000);
  expect(lists).toHaveLength(1);
  lists[0]!([conversation(0)]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(unread()).toBe(0);
  lists[1]!([conversation(1)]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(unread()).toBe(1);
  expect(lists).toHaveLength(2);
});
