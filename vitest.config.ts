/*
 * Sorts the tests into four projects by file pattern. Their group numbers make Vitest run them one
 * after another, so the benchmarks do not share the machine with other tests.
 */
import { defineConfig } from 'vitest/config';
import { handledErrorTags } from './scripts/handled-error-tags.mjs';

/**
 * The seconds limit tests and hooks alike, so 120 becomes 120,000 ms. Without maxWorkers the key
 * is left out and Vitest's default applies.
 */
const project = (name: string, groupOrder: number, include: string[], seconds: number, maxWorkers?: number) => ({
  plugins: [handledErrorTags()],
  test: {
    name,
    include,
    environment: 'node' as const,
    testTimeout: seconds * 1000,
    hookTimeout: seconds * 1000,
    sequence: { groupOrder },
    // The usual second is too short where several applications start at once.
    expect: { poll: { timeout: 30_000 } },
    ...(maxWorkers ? { maxWorkers } : {}),
  },
});

export default defineConfig({
  test: {
    silent: 'passed-only',
    projects: [
      project('unit', 0, ['{desktop,shared,service,companions,scripts}/**/*.test.{ts,tsx}'], 60),
      project('e2e', 1, ['test/**/*.test.ts'], 120, 4),
      project('picture', 2, ['test/**/*.shot.ts'], 60),
      project('bench', 3, ['bench/**/*.bench.ts'], 300, 1),
    ],
  },
});
