/*
 * Runs tables of bodies through the two readers of error messages: bare values through
 * backendErrorMessage first, then whole replies through responseErrorMessage, where the content
 * type and the fallback count as well.
 */
import { expect, test } from 'vitest';
import { backendErrorMessage, responseErrorMessage } from './error-message';

// In the row of validation errors, `["body","email"]` becomes `body.email` before its message, an
// entry without a place keeps the message alone, and 7 turns into an empty text that is dropped
// before the join.
test.each([
  ['plain text', '  No such agent  ', 'No such agent'],
  ['empty text', '   ', undefined],
  ['JSON text', '{"detail":"Not yours"}', 'Not yours'],
  ['JSON text of a number', '42', '42'],
  [
    'validation errors',
    '{"detail":[{"loc":["body","email"],"msg":"is missing"},{"msg":"too long"},7,"  last "]}',
    'body.email: is missing; too long; last',
  ],
  ['empty detail', { detail: '', message: '  Try later ' }, 'Try later'],
  ['detail in a record', { detail: { error: 'Gone' } }, 'Gone'],
  ['first text that is not blank', { message: ' ', error: 5, summary: 'Short' }, 'Short'],
  ['a number', 7, undefined],
  ['nothing', null, undefined],
])('reads the message of %s', (_, body, message) => {
  expect(backendErrorMessage(body)).toBe(message);
});

// The page known by its type holds a readable JSON error on purpose: the type has to win over it.
test.each([
  ['a JSON body', '{"error":"Full"}', 'application/json', 'Full'],
  ['an empty body', ' ', 'application/json', 'Failed (502)'],
  ['a web page by its type', '{"error":"Full"}', 'Text/HTML; charset=utf-8', 'Failed (502)'],
  ['a web page by its text', '\n<!DOCTYPE html><p>Bad gateway', 'text/plain', 'Failed (502)'],
  ['JSON without a message', '{"ok":false}', 'application/json', 'Failed (502)'],
])('answers for a failed reply with %s', async (_, body, type, message) => {
  const reply = new Response(body, { status: 502, headers: { 'Content-Type': type } });
  expect(await responseErrorMessage(reply, 'Failed (502)')).toBe(message);
});
