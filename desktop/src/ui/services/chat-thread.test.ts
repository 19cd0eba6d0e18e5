/*
 * Checks how thread requests decode a bridge reply and how they build their paths. The first test
 * hands replies straight to the decoder; the second records what reaches a replaced bridge
 * `fetch`.
 */
import { expect, test } from 'vitest';
import type { ApiFetchRequest } from '../../shared/types';
import { decodeBridgeResponse, removeThreadWorkspace } from './chat-thread';
import { overrideBridge } from './desktop-bridge';

const reply = (status: number, body: string, type = 'application/json') => ({
  status,
  statusText: 'Bad Gateway',
  headers: { 'content-type': type },
  body,
});

test('a reply is its value, a refusal the words of the service', () => {
  // An empty JSON body is read as `{}`, so the parser does not fail on it.
  expect(decodeBridgeResponse(reply(200, ''))).toEqual({});
  expect(decodeBridgeResponse(reply(200, 'yes', 'text/plain'))).toBe('yes');
  // The anchors make sure that nothing is put around the service's words.
  expect(() => decodeBridgeResponse(reply(409, '{"detail":"In use"}'))).toThrow(/^In use$/);
  expect(() => decodeBridgeResponse(reply(502, '<html>', 'text/html'))).toThrow('Request failed (502 Bad Gateway)');
});

test('ids travel as one part of the path', async () => {
  const asked: ApiFetchRequest[] = [];
  const undo = overrideBridge({
    api: {
      fetch: async (request) => {
        asked.push(request);
        return reply(200, '{}');
      },
    },
  });
  // The slashes and the space must come out encoded, or `u/m/w` would become three parts of the
  // path.
  await removeThreadWorkspace('t 1', 'u/m/w');
  await removeThreadWorkspace('t', 'w', 's/1');
  expect(asked.map(({ method, path }) => `${method} ${path}`)).toEqual([
    'DELETE /api/chat/thread/t%201/workspaces/u%2Fm%2Fw',
    'DELETE /api/chat/thread/t/workspaces/w?client_session_id=s%2F1',
  ]);
  undo();
});
