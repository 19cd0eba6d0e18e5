/*
 * Checks where the inherited path ends up when the environment spells its name "Path".
 */
import { delimiter } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { getEnhancedEnv } from './tool-environment';

afterEach(() => vi.unstubAllEnvs());

test('tool folders come before the inherited path, under the name that the path already has', () => {
  vi.stubEnv('PATH', undefined);
  vi.stubEnv('Path', ['one', 'two'].join(delimiter));
  const environment = getEnhancedEnv();
  expect(environment.PATH).toBeUndefined();
  const folders = environment.Path?.split(delimiter) ?? [];
  // Eleven tool folders and the two inherited entries make 13.
  expect(folders).toHaveLength(13);
  expect(folders.slice(-3)).toEqual(['/bin', 'one', 'two']);
});
