/*
 * Runs the store against a bridge whose `create` and `loadFull` select another agent in mid-call,
 * as a user might. A result that comes in afterwards, failed or not, has to leave that choice
 * alone.
 */
import { expect, test } from 'vitest';
import { overrideBridge } from '../services/desktop-bridge';
import { useAgentsStore } from './useAgentsStore';

const store = useAgentsStore.getState;

test('whoever opens another agent stays with it, whatever becomes of a new one or of a copy', async () => {
  const create = async () => {
    store().selectAgent('mika');
    throw new Error('Not now.');
  };
  const loadFull = async () => {
    store().selectAgent('bo');
    return { agent: { slug: 'mika', card: {}, config: {} } } as never;
  };
  // A failed create reloads the list, so `getAll` has to answer as well.
  overrideBridge({ agents: { create, loadFull, getAll: async () => [] } });
  store().startNewAgent();
  expect(await store().createAgent('scout', {} as never, {} as never)).toBe(false);
  expect(store()).toMatchObject({ selectedAgentSlug: 'mika', error: null, creationError: 'Not now.' });
  await store().cloneAgentToDraft('mika');
  expect(store()).toMatchObject({ selectedAgentSlug: 'bo', newAgentDraft: null, creationError: null });
});
