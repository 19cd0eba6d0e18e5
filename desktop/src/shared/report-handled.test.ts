/*
 * Checks that the hook gets the source text filled in by the build and that its throw stays inside
 * `reportHandled`. The expected number follows the position of the call, so lines added above it
 * change it.
 */
import { afterEach, expect, test } from 'vitest';
import { reportHandled } from './report-handled';

const hooked = globalThis as { __kavuReportHandledError?: (error: unknown, source: string) => void };
// The hook lives on `globalThis`, so it is removed after each test to keep it from leaking into
// the next.
afterEach(() => delete hooked.__kavuReportHandledError);

test('a handled error is reported with its place in the source, and a broken hook harms nobody', () => {
  const sources: string[] = [];
  hooked.__kavuReportHandledError = (error, source) => {
    sources.push(source);
    throw error;
  };
  const error = new Error('no matter');
  reportHandled(error);
  expect(sources).toEqual(['desktop/src/shared/report-handled.test:14']);
});
