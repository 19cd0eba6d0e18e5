/*
 * Provokes real platform failures, such as a JSON parse error and a timeout, and checks the words
 * that messageOf and readableError make of them.
 */
import { expect, test } from 'vitest';
import { messageOf, readableError } from './failure-text';

const UNREACHABLE = expect.stringMatching(/^We couldn't connect to Kavu\./);

test('the user reads what has happened, not what the platform calls it', async () => {
  const page = await new Response('<!doctype html>').json().catch((error: unknown) => error);
  // The reason of an expired signal is what a timed-out fetch rejects with, so the wording tested
  // is the platform's own.
  const late = await new Promise((resolve) => {
    const signal = AbortSignal.timeout(1);
    signal.addEventListener('abort', () => resolve(signal.reason));
  });
  expect(messageOf(page)).toMatch(/^Something other than Kavu has answered\./);
  expect(messageOf(late)).toEqual(UNREACHABLE);
  expect(messageOf(new TypeError('terminated'))).toEqual(UNREACHABLE);
  expect(readableError(new TypeError('fetch failed'))).toMatchObject({ message: UNREACHABLE });
  expect(messageOf(new Error('The disk is full'))).toBe('The disk is full');
  expect(messageOf(undefined, 'Failed to load')).toBe('Failed to load');
});
