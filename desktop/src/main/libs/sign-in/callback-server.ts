/**
 * The short-lived server on this machine to which the browser brings the result of a sign-in. There is one at most;
 * it ends with an accepted answer, after a day, and as soon as the user signs in another way.
 */
import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { LoginAttempt, type LoginCallback } from '../../../../../shared/auth/login-attempt';
import { newestWins } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
import { isFilled } from '../../../shared/values';
import { answerJson, type LoopbackServer, listenOnLoopback, readBoundedBody } from '../loopback-server';
import { failurePage, SIGNED_IN_PAGE } from './callback-pages';
import { dropHeldSession, handleAuthSession } from './complete-sign-in';

const LIFETIME_MS = 86_400_000;
const CALLBACK_PATH = '/auth-callback';
/** The sign-in page posts from its own origin. */
const HEADERS = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, POST, OPTIONS',
  'Access-Control-Allow-Headers': 'Content-Type',
  Connection: 'close',
};

export const authCallbackAttempt = new LoginAttempt(randomUUID, LIFETIME_MS);
const starts = newestWins();
let authCallbackServer: LoopbackServer | null = null;
let authCallbackTimeout: NodeJS.Timeout | undefined;

/** Where the browser must bring the result; null when another sign-in began while this one was starting. */
export async function startAuthCallbackServer(): Promise<{ callbackUrl: string; state: string } | null> {
  closeAuthCallbackServer();
  dropHeldSession();
  const isCurrent = starts.begin();
  const state = authCallbackAttempt.begin();
  const server = await listenOnLoopback((request, response) => void answer(request, response));
  if (!isCurrent()) {
    void server.close();
    return null;
  }
  if (!server.port) {
    void server.close();
    throw new Error('Failed to bind auth callback server');
  }
  authCallbackServer = server;
  authCallbackTimeout = setTimeout(closeAuthCallbackServer, LIFETIME_MS);
  authCallbackTimeout.unref();
  return { callbackUrl: `http://127.0.0.1:${server.port}${CALLBACK_PATH}`, state };
}

/** Ends the browser sign-in that waits, by whichever route its answer would come. */
export function closeAuthCallbackServer(): void {
  starts.cancel();
  clearTimeout(authCallbackTimeout);
  void authCallbackServer?.close();
  authCallbackServer = null;
  authCallbackAttempt.cancel();
}

/** True once the sign-in has been handled; false when nobody here asked for it. */
export function acceptAuthCallback(callback: LoginCallback, source: 'loopback' | 'deep-link'): Promise<boolean> {
  return authCallbackAttempt.accept(callback, async (accessToken, refreshToken) => {
    closeAuthCallbackServer();
    await handleAuthSession(accessToken, refreshToken, source);
  });
}

async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  if (request.method === 'OPTIONS') {
    response.writeHead(200, HEADERS).end();
    return;
  }
  const [path, query] = (request.url ?? '').split('?');
  if (path !== CALLBACK_PATH || (request.method !== 'GET' && request.method !== 'POST')) {
    answerJson(response, 404, { error: 'Not found' }, HEADERS);
    return;
  }
  const { status, error } = await handleCallback(request, query);
  if (request.method === 'POST') {
    answerJson(response, status, error ? { error } : { success: true }, HEADERS);
    return;
  }
  response.writeHead(status, { ...HEADERS, 'Content-Type': 'text/html; charset=utf-8' });
  response.end(error ? failurePage(error) : SIGNED_IN_PAGE);
}

async function handleCallback(
  request: IncomingMessage,
  query: string | undefined,
): Promise<{ status: number; error?: string }> {
  let fields: Record<string, unknown>;
  try {
    fields =
      request.method === 'GET'
        ? Object.fromEntries(new URLSearchParams(query))
        : (JSON.parse((await readBoundedBody(request)) || '{}') ?? {});
  } catch (error) {
    reportHandled(error);
    return { status: 400, error: 'Invalid callback request' };
  }
  const { access_token: accessToken, refresh_token: refreshToken, state } = fields;
  if (!isFilled(accessToken) || !isFilled(refreshToken)) return { status: 400, error: 'Missing tokens' };
  try {
    const callback = { accessToken, refreshToken, state: isFilled(state) ? state : undefined };
    return (await acceptAuthCallback(callback, 'loopback')) ? { status: 200 } : { status: 401, error: 'Invalid state' };
  } catch (error) {
    reportHandled(error);
    return { status: 400, error: 'Unable to complete sign-in. Please try again.' };
  }
}
