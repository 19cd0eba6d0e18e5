/**
 * One run of the application without its window: the back end's own modules against a running service, and the
 * page's own store at the other end of the server events.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, vi } from 'vitest';
import type { SessionStore } from '../../desktop/src/main/libs/session-store';
import type { ClientEvent, ServerEvent } from '../../desktop/src/shared/types';
import { startService } from '../../service';
import type { AccountTokens } from '../../service/control';
import { setDesk } from './platform';

export type PageState = ReturnType<typeof import('../../desktop/src/ui/store/useAppStore')['useAppStore']['getState']>;

/** What the back end logs is of no use to a test that passes. */
for (const level of ['log', 'info', 'warn', 'error'] as const) {
  if (!process.env.KAVU_TEST_LOG) vi.spyOn(console, level).mockImplementation(() => undefined);
}

const folder = mkdtempSync(join(tmpdir(), 'kavu-pipeline-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const settings = new Map<string, Map<string, unknown>>();

/** Starts the application anew; what an earlier run stored is still there. */
export async function startClient(serviceUrl: string) {
  process.env.CORVESSA_BACKEND_URL = serviceUrl;
  process.env.HOME = folder;
  vi.resetModules();
  vi.doMock('../../desktop/src/platform', () => import('./platform'));
  const { useAppStore } = await import('../../desktop/src/ui/store/useAppStore');

  const events: ServerEvent[] = [];
  const waiting = new Set<() => void>();
  setDesk({
    userDataFolder: folder,
    settings,
    toPage: (channel, payload) => {
      if (channel !== 'server-event') return;
      const event = JSON.parse(payload as string) as ServerEvent;
      events.push(event);
      useAppStore.getState().handleServerEvent(event);
      for (const check of [...waiting]) check();
    },
  });

  const { handleClientEvent } = await import('../../desktop/src/main/ipc-handlers');
  const { setWindowReady } = await import('../../desktop/src/main/main-window');
  const auth = await import('../../desktop/src/main/libs/auth');
  const bootstrap = await import('../../desktop/src/main/libs/authenticated-bootstrap');
  const { installUserServices, startUserWork, stopUserWork, tellWindowFocus } = await import(
    '../../desktop/src/main/libs/user-work'
  );
  const { USER_SERVICES } = await import('../../desktop/src/main/user-services');
  const subscriptions = await import('../../desktop/src/main/libs/subscriptions');
  const { getSessionStore, maybeBroadcastPendingInterrupts } = await import('../../desktop/src/main/libs/session-hub');
  const { handleApiFetch } = await import('../../desktop/src/main/libs/api-fetch-handler');
  const { currentSessionStore, isSending } = await import('../../desktop/src/main/libs/session-runtime');

  const page = (): PageState => useAppStore.getState();
  const session = (id: string) => page().sessions[id];
  // What streams in is shown with the next frame.
  useAppStore.subscribe(() => {
    for (const check of [...waiting]) check();
  });
  /** Resolves with the first true value, looked for after each server event and each change of the page. */
  const until = <Value>(look: () => Value): Promise<NonNullable<Value>> =>
    new Promise((resolve) => {
      const check = () => {
        const value = look();
        if (!value) return;
        waiting.delete(check);
        resolve(value as NonNullable<Value>);
      };
      waiting.add(check);
      check();
    });
  /** The store that is open, or was last. */
  let store: SessionStore | null = null;
  const held = (): SessionStore => {
    store = currentSessionStore() ?? store;
    if (!store) throw new Error('Nobody has signed in');
    return store;
  };
  const send = (event: ClientEvent) => handleClientEvent(event);
  (globalThis as { desktopBridge?: unknown }).desktopBridge = {
    sendClientEvent: send,
    api: { fetch: handleApiFetch },
  };

  auth.onAuthStateChange(bootstrap.handleAuthStateChange);
  auth.setBeforeAuthIdentityChange(bootstrap.disconnectAccount);
  installUserServices(USER_SERVICES);
  // As if the user's folder were served while the application is closed: these runs have no programs of their own.
  const { setUserRootRuntimeOwner } = await import('../../desktop/src/main/libs/workspace-spawner');
  setUserRootRuntimeOwner(async () => true);

  return {
    events,
    page,
    session,
    until,
    send,
    getSessionStore,

    async signIn({ accessToken, refreshToken }: AccountTokens) {
      await auth.setSession(accessToken, refreshToken, 'login');
      startUserWork('[auth:test]');
    },
    async signOut() {
      held();
      stopUserWork('logout');
      await auth.clearSession();
    },
    refreshToken: auth.refreshSessionAfterUnauthorized,
    /** As a start with a stored session does. */
    async resume() {
      await auth.initAuth();
      startUserWork('[startup]');
    },
    async showPage() {
      await send({ type: 'session.list' });
      await send({ type: 'ui.ready' });
      setWindowReady();
      await maybeBroadcastPendingInterrupts();
    },
    /** As the page does when a session becomes the active one. */
    async open(sessionId: string) {
      page().markHistoryRequested(sessionId);
      await send({ type: 'session.history', payload: { sessionId } });
    },
    /** Starts a session and gives its id as soon as the page shows it; again where the start was refused. */
    async start(prompt: string, agentSlug = 'main'): Promise<string> {
      const queueItemId = crypto.randomUUID();
      const started = send({ type: 'session.start', payload: { agentSlug, prompt, queueItemId } });
      const answer = await until(() =>
        events.find(
          (event) =>
            (event.type === 'session.created' || event.type === 'runner.error') &&
            event.payload.queueItemId === queueItemId,
        ),
      );
      await started;
      return answer.type === 'session.created' ? answer.payload.session.id : this.start(prompt, agentSlug);
    },
    continue: (sessionId: string, prompt: string) =>
      send({ type: 'session.continue', payload: { sessionId, prompt, queueItemId: crypto.randomUUID() } }),
    isFollowed: subscriptions.hasActiveSubscription,
    isSending: (sessionId: string) => isSending(held(), sessionId),
    idle: (sessionId: string) => until(() => session(sessionId)?.status === 'idle'),
    async lookForStaleSessions() {
      await subscriptions.reconcileStaleRunningSessions(await getSessionStore(), { staleAfterMs: 0 });
    },
    comeBackToWindow: tellWindowFocus,
    /** Ends the run as a crash would: connections go, nothing is written. */
    quit: () => stopUserWork('app-quit'),
  };
}

export type Client = Awaited<ReturnType<typeof startClient>>;

/** A service, and a client that shows its page to a signed-in user. */
export async function startSignedIn(pace = 0) {
  const service = await startService({ quiet: true, pace });
  const client = await startClient(service.url);
  const account = service.control.createAccount();
  await client.signIn(account);
  await client.showPage();
  return { service, client, ...account };
}
