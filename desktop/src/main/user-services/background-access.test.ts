/*
 * Checks what a user is told when background access is forgotten for them. The bridge's logout is
 * replaced from step to step, and the dialogs' warnings are collected in one list.
 */
import { expect, test, vi } from 'vitest';
import { backgroundAccess } from './background-access';

const { bridge, warnings } = vi.hoisted(() => ({
  bridge: { logout: async (): Promise<{ warning?: string }> => ({}) },
  warnings: [] as string[],
}));
vi.mock('../../platform', () => ({
  dialogs: { showWarning: async ({ message }: { message: string }) => void warnings.push(message) },
}));
vi.mock('../libs/auth', () => ({}));
vi.mock('../libs/workspace-spawner', () => ({}));
vi.mock('../libs/background-bridge', () => ({
  runBackgroundBridge: () => bridge.logout(),
  wasBridgeWanted: () => true,
}));

test('a user who leaves learns when background access may go on', async () => {
  await backgroundAccess.forget?.('ann');
  // The first logout gave no warning, so three calls leave only two entries.
  bridge.logout = async () => ({ warning: 'Still running' });
  await backgroundAccess.forget?.('ann');
  // A logout that throws must not make the forgetting fail; its message ends the warning instead.
  bridge.logout = async () => {
    throw new Error('No answer');
  };
  await backgroundAccess.forget?.('ann');
  expect(warnings).toEqual([
    'Still running',
    'Could not confirm background bridge shutdown. Check Settings > Devices or run kavu bridge stop. No answer',
  ]);
});
