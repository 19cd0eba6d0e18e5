import { expect, test } from 'vitest';
import { unavailableScopes } from './config-scopes';

test('each reason why a level could not be read is said once', () => {
  const unavailable = (reason?: string) => ({ status: 'unavailable', reason });
  const lines = unavailableScopes({
    system: { status: 'ok' },
    user: unavailable(' workspace_offline_or_unregistered '),
    agent: unavailable('workspace_offline_or_unregistered'),
    plugin: unavailable('on holiday'),
    team: unavailable(),
  });
  expect(lines).toEqual([
    'Scope unavailable: workspace is offline or not registered.',
    'Plugin scope unavailable.',
    'team scope unavailable.',
  ]);
  expect(unavailableScopes()).toEqual([]);
});
