/*
 * Checks that the lister keeps the identity of its array as well as its order, and that labels and
 * search text follow the agent records.
 */
import { expect, test } from 'vitest';
import type { AgentRecord } from '../../../shared/types';
import { createSessionRecord, type SessionState } from '../../store/useAppStore';
import { agentNames, createSessionLister } from './session-list';

const session = (id: string, fields: Partial<SessionState> = {}): SessionState => ({
  ...createSessionRecord(id),
  title: id,
  ...fields,
});

test('the list stays the very same until something that it shows has changed', () => {
  const list = createSessionLister();
  const before = { a: session('a', { updatedAt: 1 }), b: session('b', { updatedAt: 2 }), c: session('c') };
  const first = list(before);
  expect(first.map(({ id }) => id)).toEqual(['b', 'a', 'c']);

  // The record and its messages are new objects, but no field that a row shows differs, so `toBe`
  // demands the very same array.
  const streamed = { ...before, a: { ...before.a, messages: [...before.a.messages] } };
  expect(list(streamed)).toBe(first);
  // A time of 3 lifts `a` above `b`, which has 2.
  expect(list({ ...streamed, a: { ...streamed.a, updatedAt: 3 } }).map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  // The remaining record is unchanged; the smaller number of records alone makes the lister build
  // a new list.
  expect(list({ a: before.a })).toEqual([before.a]);
});

test('a session is named after its agent, and found by what it shows', () => {
  const mika = { slug: 'main', card: { name: 'Mika', avatar_url: '' } } as AgentRecord;
  const [lost, bound, free] = [session('x', { agentSlug: 'gone' }), session('y', { agentSlug: 'main' }), session('z')];
  const before = agentNames([], false);
  const loaded = agentNames([mika], true);
  // The same slug reads differently before and after loading, because only a loaded list can prove
  // that the agent is gone.
  expect([before.labelOf(lost), loaded.labelOf(lost)]).toEqual(['gone', 'Deleted agent (gone)']);
  expect([loaded.labelOf(bound), loaded.labelOf(free)]).toEqual(['Mika', 'Unbound']);
  expect(loaded.searchTextOf(lost)).toContain('deleted agent (gone)');
  // The parts are title, folder, slug and agent name. The empty folder is filtered out, so it
  // leaves no double space.
  expect(loaded.searchTextOf(bound)).toBe('y main mika');
});
