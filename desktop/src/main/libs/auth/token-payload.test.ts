import { expect, test } from 'vitest';
import { isTokenValid, parseTokenPayload } from './token-payload';

const token = (claims: object) => `e30.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`;
const inSeconds = (seconds: number) => ({ exp: Date.now() / 1000 + seconds });

test('claims that a token lacks are filled in', () => {
  expect(parseTokenPayload(token({ sub: 'abc', role: 'x' }))).toEqual({
    sub: 'abc',
    user_id: 'abc',
    safe_user_id: 'ba7816bf8f01cfea414140de',
    client_id: 'abc',
    role: 'x',
  });
  expect(parseTokenPayload(token({ sub: 'abc', session_id: 's1', safe_user_id: 'own_Name-1' }))).toMatchObject({
    client_id: 's1',
    safe_user_id: 'own_Name-1',
  });
});

test.each(['../../etc', 'a/b', 'a\\b', '..', '', 'a\n', 7])(
  'a name that could change a path is computed: %j',
  (claim) => {
    expect(parseTokenPayload(token({ sub: 'abc', safe_user_id: claim }))?.safe_user_id).toBe(
      'ba7816bf8f01cfea414140de',
    );
  },
);

test.each(['', 'one', 'a.%%%.b', `a.${Buffer.from('[1]').toString('base64url')}.b`])('%j has no claims', (text) => {
  expect(parseTokenPayload(text)).toBeNull();
  expect(isTokenValid(text)).toBe(false);
});

test.each([
  ['without an end', {}, false],
  ['with ten minutes left', inSeconds(600), true],
  ['with four minutes left', inSeconds(240), false],
  ['with an end that is no number', { exp: 'tomorrow' }, false],
])('a token %s', (_, claims, valid) => {
  expect(isTokenValid(token({ sub: 'abc', ...claims }))).toBe(valid);
  // The service has given it out just now: asking for another would bring the same.
  expect(isTokenValid(token({ sub: 'abc', ...claims }), Date.now())).toBe(true);
});
