/**
 * Acts on what the page asks for. Each event is handled beside those still in work, and every answer is a server
 * event. The handlers stand in `client-events`, one file a group.
 */
import type { ClientEvent, ClientEventType } from '../shared/types';
import { type ClientEventHandler, emit } from './client-events/handler';
import { sessionHistory, sessionList } from './client-events/lists';
import { panelResponse } from './client-events/panel';
import { permissionMode } from './client-events/permission-mode';
import { sessionContinue, sessionStart } from './client-events/prompts';
import { permissionResponse } from './client-events/questions';
import { sessionDelete, sessionStop } from './client-events/stop';
import { sessionEnsureDefault, sessionSubscribeThread } from './client-events/threads';
import {
  workspaceEnsureUserRoot,
  workspaceKill,
  workspaceKillAll,
  workspaceList,
  workspaceSelect,
} from './client-events/workspaces';
import { checkPermissionMode } from './libs/session-history';
import { broadcast, getSessionStore } from './libs/session-hub';
import { UserChangedError } from './libs/session-runtime';
import type { SessionStore } from './libs/session-store';
import { workspaceEvents } from './libs/workspace-spawner';

const handlers: { [Type in ClientEventType]: ClientEventHandler<Type> } = {
  'session.list': sessionList,
  'session.history': sessionHistory,
  'session.start': sessionStart,
  'session.continue': sessionContinue,
  'session.stop': sessionStop,
  'session.delete': sessionDelete,
  'permission.mode': permissionMode,
  'permission.mode.check': (store, { sessionId }) => checkPermissionMode(store, sessionId),
  'session.ensure-default': sessionEnsureDefault,
  'session.subscribe-thread': sessionSubscribeThread,
  'workspace.list': workspaceList,
  'workspace.ensure-user-root': workspaceEnsureUserRoot,
  'workspace.select': workspaceSelect,
  'workspace.kill': workspaceKill,
  'workspace.kill-all': workspaceKillAll,
  'ui.ready': (store) => emit(store, { type: 'ui.ready', payload: {} }),
  'permission.response': permissionResponse,
  'panel.response': panelResponse,
};

workspaceEvents.on('change', (workspaces) => broadcast({ type: 'workspace.list', payload: { workspaces } }));

/** Fails while nobody is signed in. An event of an unknown type changes nothing. */
export async function handleClientEvent(event: ClientEvent): Promise<void> {
  const store = await getSessionStore();
  if (!Object.hasOwn(handlers, event.type)) return;
  const handle = handlers[event.type] as (store: SessionStore, payload: unknown) => Promise<void> | void;
  try {
    await handle(store, 'payload' in event ? event.payload : undefined);
  } catch (error) {
    // The user who asked has gone.
    if (!(error instanceof UserChangedError)) throw error;
  }
}
