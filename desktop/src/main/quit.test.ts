/*
 * Runs the quit handler against a fake platform and fake user work. Each step notes its name in
 * one list, so the tests can compare the order. The module is loaded afresh before each test,
 * because its quitting flag stays set after the first request.
 */
import { beforeEach, expect, test, vi } from 'vitest';

const desk = vi.hoisted(() => ({
  done: [] as string[],
  beforeQuit: () => true as boolean,
  end: async () => {},
}));
const note = vi.hoisted(() => (name: string) => () => void desk.done.push(name));

vi.mock('../platform', () => ({
  app: {
    onBeforeQuit: (listener: () => boolean) => {
      desk.beforeQuit = listener;
    },
    // Asks the stored listener again, so a quit that is still held back shows as 'held'.
    quit: () => desk.done.push(desk.beforeQuit() ? 'quit' : 'held'),
  },
}));
vi.mock('./libs/user-work', () => ({ stopUserWork: note('stop'), endUserWork: () => desk.end() }));

beforeEach(async () => {
  vi.resetModules();
  desk.done = [];
  (await import('./quit')).installQuitHandler(note('auth listener'));
});

test('the first request is held until all has ended, also when something fails', async () => {
  desk.end = async () => {
    note('end')();
    throw new Error('port is stuck');
  };
  expect(desk.beforeQuit()).toBe(false);
  await vi.waitFor(() => expect(desk.done).toEqual(['auth listener', 'stop', 'end', 'quit']), 15_000);
});

test('a second request passes at once, and what hangs does not keep the application', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValueOnce();
  // This promise never settles, so only the limit of 10,000 ms can let the quit go on.
  desk.end = () => new Promise(() => {});
  expect(desk.beforeQuit()).toBe(false);
  expect(desk.beforeQuit()).toBe(true);
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(desk.done.at(-1)).toBe('quit');
});
