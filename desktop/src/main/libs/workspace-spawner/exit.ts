/** What follows when a remote client has ended: nothing, a word to the service, or a recovery. */
import { reportHandled } from '../../../shared/report-handled';
import { isUserRootWorkspaceId } from '../../../shared/workspace-id';
import { notifySpawnFailed } from '../backend-client';
import { inBackground } from '../background';
import { readChildLines } from '../child-program';
import { reportDiagnostic } from '../diagnostics';
import { forgetClient, isShuttingDown, type SpawnedClient, suspendedUserRoots } from './clients';
import { AUTH_EXPIRED_MESSAGE, recordUnexpectedExit, recoverWorkspace, type WorkspaceExitReason } from './recovery';
import { TAG } from './tracking';
import { emitChange } from './workspace-list';

/**
 * Exit codes by which the client tells why it ended; any code not listed counts as a crash.
 */
const EXIT_REASONS = new Map<number | null, WorkspaceExitReason>([
  [0, 'clean'],
  [78, 'auth_expired'],
  [79, 'parent_lost'],
  [80, 'client_incompatible'],
]);

/**
 * The signal is looked at first, because Node gives a null code when a signal ended the process.
 */
export const classifyWorkspaceExit = (code: number | null, signal: NodeJS.Signals | null): WorkspaceExitReason =>
  signal ? 'signal' : (EXIT_REASONS.get(code) ?? 'crash');

const WORKSPACE_UNAVAILABLE_MESSAGE = 'This workspace is unavailable. Try again or restart the app.';
const UPDATE_NEEDED_MESSAGE = 'Kavu needs to be updated before this workspace can reconnect.';

/** `respawn` starts the workspace again as it was. */
export function followClient(client: SpawnedClient, respawn: () => Promise<void>): void {
  const { workspaceId, process } = client;
  // Reading starts at once, so that the telling line is already known when the exit is handled.
  const errorLine = logOutput(client);
  process.on('exit', (code, signal) => {
    console.log(`${TAG} Remote client ${workspaceId} exited (code: ${code}, signal: ${signal})`);
    // Comes before any return, so that a client we stopped ourselves is taken off the list too.
    // The answer is false when another client has taken its place.
    const wasListed = forgetClient(client);
    if (wasListed) emitChange();
    // One that has been replaced is no loss.
    if (client.isStopping || !wasListed) return;
    const reason = classifyWorkspaceExit(code, signal);
    if (reason !== 'clean' && !isShuttingDown()) {
      const exitCode = code === null ? {} : { exit_code: code };
      reportDiagnostic('workspace_helper_exited', { reason: signal ? 'killed' : 'abnormal-exit', ...exitCode });
    }
    if (reason === 'client_incompatible') return suspend(client);
    // Expired sign-in goes to recovery even during a shutdown, the other reasons only outside of
    // one.
    if (reason === 'auth_expired' || (reason !== 'clean' && !isShuttingDown())) return recover(client, reason, respawn);
    // What is left is a clean exit or an end during shutdown. Code 0 and a signal, whose code is
    // null, finish quietly; code 1 during shutdown is still logged and told to the service.
    if (!code) return;
    console.error(`${TAG} Unrecoverable exit for ${workspaceId}:`, errorLine() || `Process exited with code ${code}`);
    reportFailure(workspaceId, WORKSPACE_UNAVAILABLE_MESSAGE);
  });
  process.on('error', (error) => {
    reportHandled(error);
    // A message or signal that could not be sent. The process itself goes on, and its exit tells when it ends.
    console.error(`${TAG} Remote client ${workspaceId} error:`, error);
  });
}

/** Gives the line that tells best why the client failed. */
function logOutput({ workspaceId, process }: SpawnedClient): () => string {
  const print = (line: string) => line.trim() && console.log(`[workspace:${workspaceId}] ${line.trim()}`);
  let telling = '';
  const noteError = (line: string) => {
    print(line);
    // The latest line that isn't blank is kept until one names an error; that one then stays.
    // After 'starting', 'TypeError: x' and 'at run', the result is 'TypeError: x', not the stack
    // line that followed.
    if (line.trim() && !/Error:|Exception:/.test(telling)) telling = line.trim();
  };
  readChildLines(process.stdout, print, print);
  readChildLines(process.stderr, noteError, noteError);
  // A function and not the text itself, because the lines arrive long after `logOutput` has
  // returned.
  return () => telling;
}

/** An old client stays old however often it is started. */
function suspend(client: SpawnedClient): void {
  const { workspaceId } = client;
  // Only user-root workspaces are put on this list, which keeps them from being started by
  // themselves; for others the exit is just recorded and reported.
  if (isUserRootWorkspaceId(workspaceId)) suspendedUserRoots.add(workspaceId);
  recordUnexpectedExit(client, 'client_incompatible');
  console.error(`${TAG} ${UPDATE_NEEDED_MESSAGE} (${workspaceId})`);
  reportFailure(workspaceId, UPDATE_NEEDED_MESSAGE);
}

/**
 * Records the exit, then lets the recovery run without waiting for it. The service hears of a
 * failure only when the recovery itself has failed.
 */
function recover(client: SpawnedClient, reason: WorkspaceExitReason, respawn: () => Promise<void>): void {
  const { workspaceId } = client;
  const isAuth = reason === 'auth_expired';
  recordUnexpectedExit(client, reason);
  if (isAuth) console.log(`${TAG} Auth expired for ${workspaceId}, attempting re-spawn with fresh tokens`);
  else console.warn(`${TAG} Workspace ${workspaceId} exited (${reason}); attempting background recovery`);
  // The exit handler doesn't await this promise, so the `catch` here is what keeps a failed
  // recovery from becoming an unhandled rejection.
  recoverWorkspace(workspaceId, reason, respawn).catch((error) => {
    reportHandled(error);
    const failure = isAuth ? `re-spawn ${workspaceId} after auth expiry` : `recover ${workspaceId} after ${reason}`;
    console.error(`${TAG} Failed to ${failure}:`, error);
    reportFailure(workspaceId, isAuth ? AUTH_EXPIRED_MESSAGE : WORKSPACE_UNAVAILABLE_MESSAGE);
  });
}

/** The service shows the text where the workspace is used. */
const reportFailure = (workspaceId: string, message: string): void =>
  inBackground(notifySpawnFailed(workspaceId, message), `${TAG} Failed to report the failure of ${workspaceId}:`);
