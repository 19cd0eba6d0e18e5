/*
 * Runs small recording services through the hooks of user-work and compares the order of their
 * calls. Each test installs its own table, which replaces the one before it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  endUserWork,
  forgetUser,
  installUserServices,
  prepareUserWork,
  startUserWork,
  stopUserWork,
  type UserService,
} from './user-work';

const calls: string[] = [];

/** Notes what it is asked for, a moment late where it is waited for; fails in one thing. */
const service = (name: string, failsAt?: string): UserService => {
  // Notes the call before it fails, so a failing service still shows its turn. The failure is
  // matched against the noted text, so 'end' fails only when the application is not quitting.
  const note = (hook: string) => {
    calls.push(`${name} ${hook}`);
    if (hook === failsAt) throw new Error(`${name} is stuck`);
  };
  return {
    name,
    prepare: async () => note('prepare'),
    start: () => note('start'),
    stop: (reason) => note(`stop for ${reason}`),
    end: async (isQuitting) => {
      // Finishes a turn of the event loop later, so the order holds only if each service is waited
      // for.
      await new Promise(setImmediate);
      note(isQuitting ? 'quit' : 'end');
    },
  };
};

beforeEach(() => {
  calls.length = 0;
  vi.spyOn(console, 'error').mockReset().mockReturnValue();
});

test('services take their turns in order, and one that fails keeps no other from its own', async () => {
  installUserServices([service('a', 'start'), { name: 'b' }, service('c', 'prepare'), service('d')]);
  await prepareUserWork();
  startUserWork('[test]');
  stopUserWork('quit');
  await endUserWork(true);
  await forgetUser('ann');
  const hooks = ['prepare', 'start', 'stop for quit', 'quit'];
  // Twelve calls, hook by hook: a, c and d prepare, then a, c and d start, and so on. Service b
  // has no hooks, and none has forget.
  expect(calls).toEqual(hooks.flatMap((hook) => ['a', 'c', 'd'].map((name) => `${name} ${hook}`)));
  // One for c in prepare and one for a in start.
  expect(console.error).toHaveBeenCalledTimes(2);
});

test('who waits for the end learns that something goes on, after the others have ended', async () => {
  installUserServices([service('a', 'end'), service('b')]);
  await expect(endUserWork()).rejects.toThrow('a is stuck');
  expect(calls).toEqual(['a end', 'b end']);
});
