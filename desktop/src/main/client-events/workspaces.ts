import { reportHandled } from '../../shared/report-handled';
import { inBackground } from '../libs/background';
import { broadcast } from '../libs/session-hub';
import {
  ensureUserRootWorkspaceSpawned,
  getWorkspaceListSnapshot,
  killAllWorkspaces,
  killWorkspace,
  waitForWorkspaceOnline,
} from '../libs/workspace-spawner';
import { type ClientEventHandler, emit, messageOf } from './handler';

const USER_ROOT_WAIT_MS = 10_000;

async function sendWorkspaceList(): Promise<void> {
  const { workspaces, error } = await getWorkspaceListSnapshot();
  broadcast({ type: 'workspace.list', payload: { workspaces, error } });
}

export const workspaceList: ClientEventHandler<'workspace.list'> = () =>
  inBackground(sendWorkspaceList(), '[ipc-handlers] Failed to list workspaces:');

export const workspaceEnsureUserRoot: ClientEventHandler<'workspace.ensure-user-root'> = async () => {
  try {
    const root = await ensureUserRootWorkspaceSpawned();
    if (root.status !== 'already_online') await waitForWorkspaceOnline(root.workspaceId, USER_ROOT_WAIT_MS);
    await sendWorkspaceList();
  } catch (error) {
    reportHandled(error);
    const message = `Failed to ensure user-root workspace: ${messageOf(error)}`;
    broadcast({ type: 'runner.error', payload: { message } });
  }
};

export const workspaceSelect: ClientEventHandler<'workspace.select'> = (store, { sessionId, workspaceId, path }) => {
  const session = store.getSession(sessionId);
  if (!session) return emit(store, { type: 'runner.error', payload: { message: 'Unknown session' } });
  store.updateSession(sessionId, { workspaceId, cwd: path || session.cwd });
  const { status, title, cwd, agentSlug } = session;
  emit(store, { type: 'session.status', payload: { sessionId, status, title, cwd, workspaceId, agentSlug } });
};

/** The list that follows from it is sent by the spawner's own notice. */
async function close(end: Promise<void>): Promise<void> {
  try {
    await end;
  } catch (error) {
    reportHandled(error);
    broadcast({ type: 'runner.error', payload: { message: messageOf(error) } });
  }
}

export const workspaceKill: ClientEventHandler<'workspace.kill'> = (_store, { workspaceId }) =>
  close(killWorkspace(workspaceId));

export const workspaceKillAll: ClientEventHandler<'workspace.kill-all'> = () => close(killAllWorkspaces());
