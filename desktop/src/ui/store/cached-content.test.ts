/** Extension tabs and workspace folders: whose answer counts, and what is asked for again. */
import { afterAll, beforeEach, expect, test } from 'vitest';
import type { SessionPanelContent } from '../../shared/types';
import { overrideBridge } from '../services/desktop-bridge';
import { resetUserData } from './user-reset';
import { sessionConfigKey, useSessionConfigStore } from './useSessionConfigStore';
import { useWorkspaceStore } from './useWorkspaceStore';

/**
 * One resolver for each request, in the order they were made: answers[1] settles the second
 * request, and the length tells how many were sent.
 */
let answers: ((value: unknown) => void)[] = [];
const ask = <Reply>() => new Promise<Reply>((resolve) => answers.push(resolve as (value: unknown) => void));
const undo = overrideBridge({
  session: { getPanelContent: () => ask<SessionPanelContent>() },
  workspace: { listFiles: () => ask<Record<string, unknown>>() },
});
afterAll(undo);
// Request numbers start at 0 again in each test, and the stores are reset so that nothing cached
// carries over.
beforeEach(() => {
  answers = [];
  resetUserData();
});

const target = ['s', 'scout', ''] as const;
const tab = () => useSessionConfigStore.getState().cache[sessionConfigKey(...target)]?.skills;

test('the newest load of a tab counts, and one that was overtaken by a change is stale', async () => {
  const { loadTab, reloadTab, invalidateTabs } = useSessionConfigStore.getState();
  const loads = [loadTab(...target, 'skills'), reloadTab(...target, 'skills')];
  // The second request is answered first. The older answer, arriving last, must not replace "new".
  answers[1]!({ tab: 'skills', skills: ['new'] });
  answers[0]!({ tab: 'skills', skills: ['old'] });
  await Promise.all(loads);
  expect(tab()).toMatchObject({ data: { skills: ['new'] }, loaded: true, stale: false });
  // The tab is loaded and not stale, so this sends nothing and the count stays at 2.
  await loadTab(...target, 'skills');
  expect(answers).toHaveLength(2);

  // The change comes while the request is under way: its data is still shown, but marked stale
  // because it may predate the change.
  const again = reloadTab(...target, 'skills');
  invalidateTabs(...target);
  answers[2]!({ tab: 'skills', skills: ['between'] });
  await again;
  expect(tab()).toMatchObject({ data: { skills: ['between'] }, stale: true });

  // Being stale, the tab is asked for again without a forced reload. An answer for another tab
  // counts as a failed load, and the earlier skills stay.
  const wrong = loadTab(...target, 'skills');
  answers[3]!({ tab: 'hooks' });
  await wrong;
  expect(tab()).toMatchObject({
    data: { skills: ['between'] },
    loaded: false,
    error: 'Unexpected panel content payload: expected skills, got hooks',
  });
});

test('the newest listing of a folder counts, and a new top listing forgets the folders below', async () => {
  const { loadDetails, loadDirectory } = useWorkspaceStore.getState();
  const tree = () => useWorkspaceStore.getState().detailsById.w?.tree;
  const folder = (name: string) => ({ files: [{ name, type: 'directory' }] });
  // force makes both calls send a request, so two are open at once.
  const loads = [loadDetails('w', { force: true }), loadDetails('w', { force: true })];
  answers[1]!(folder('src'));
  answers[0]!(folder('old'));
  await Promise.all(loads);
  // The service's "directory" is held as "dir" in the tree.
  expect(tree()).toEqual([{ name: 'src', type: 'dir' }]);

  const below = loadDirectory('w', 'src');
  answers[2]!(folder('lib'));
  await below;
  // Neither this nor the unforced top load asks again: two top listings and one of src make 3.
  await loadDirectory('w', 'src');
  await loadDetails('w');
  expect(answers).toHaveLength(3);
  expect(tree()).toMatchObject([{ name: 'src', childrenLoading: false, children: [{ name: 'lib' }] }]);

  const top = loadDetails('w', { force: true });
  answers[3]!(folder('src'));
  await top;
  // The new top listing dropped what was known below src, so opening it sends the fifth request.
  // That one is never answered, so it isn't awaited.
  void loadDirectory('w', 'src');
  expect(answers).toHaveLength(5);
});
