import { beforeEach, expect, test, vi } from 'vitest';

const desk = vi.hoisted(() => ({
  done: [] as string[],
  beforeQuit: () => true as boolean,
  killWorkspaces: async () => {},
}));
const note = vi.hoisted(() => (name: string) => () => void desk.done.push(name));

vi.mock('../platform', () => ({
  app: {
    onBeforeQuit: (listener: () => boolean) => {
      desk.beforeQuit = listener;
    },
    quit: () => desk.done.push(desk.beforeQuit() ? 'quit' : 'held'),
  },
}));
vi.mock('./libs/desktop-control', () => ({ stopDesktopControlStreamLoop: note('control') }));
vi.mock('./libs/local-broker', () => ({
  stopLocalBroker: async () => {
    throw new Error('port is stuck');
  },
}));
vi.mock('./libs/subscriptions', () => ({
  stopAllSubscriptions: note('subscriptions'),
  stopStaleRunningReconciliationLoop: note('stale'),
}));
vi.mock('./libs/user-events', () => ({ stopUserEventStreamLoop: note('user events') }));
vi.mock('./libs/wechat-bridge-spawner', () => ({ stopAllWeChatBridges: note('wechat') }));
vi.mock('./libs/whatsapp-bridge-spawner', () => ({ stopAllWhatsAppBridges: note('whatsapp') }));
vi.mock('./libs/workspace-spawner', () => ({
  killAllWorkspaces: () => desk.killWorkspaces(),
  setWorkspaceSpawnerShuttingDown: note('shutting down'),
  stopWorkspaceReconciliationLoop: note('reconciliation'),
}));

beforeEach(async () => {
  vi.resetModules();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  desk.done = [];
  desk.killWorkspaces = async () => note('workspaces')();
  (await import('./quit')).installQuitHandler(note('auth listener'));
  return () => vi.restoreAllMocks();
});

test('the first request is held until all has stopped in order, a failing part included', async () => {
  expect(desk.beforeQuit()).toBe(false);
  await vi.waitFor(() => expect(desk.done.at(-1)).toBe('quit'));
  expect(desk.done).toEqual([
    'shutting down',
    'auth listener',
    'user events',
    'control',
    'subscriptions',
    'reconciliation',
    'stale',
    'workspaces',
    'whatsapp',
    'wechat',
    'quit',
  ]);
});

test('a second request passes at once, and a part that hangs does not keep the application', async () => {
  vi.useFakeTimers();
  desk.killWorkspaces = () => new Promise(() => {});
  expect(desk.beforeQuit()).toBe(false);
  expect(desk.beforeQuit()).toBe(true);
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(desk.done.at(-1)).toBe('quit');
  expect(desk.done).not.toContain('whatsapp');
});
