/**
 * The background bridge: a program that goes on when the application is closed and then runs the user's own folder.
 * The command-line tool starts and ends it. While the user wants it, it owns that runtime, and no other one starts.
 */
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type {
  BackgroundBridgeControlRequest,
  BackgroundBridgeIssue,
  BackgroundBridgeStatus,
} from '../../../shared/types';
import { getToken, parseTokenPayload } from '../auth';
import { inBackground } from '../background';
import { getMachineId } from '../system-info';
import { buildUserRootWorkspaceId } from '../user-root-workspace';
import { ensureUserRootWorkspaceSpawned, killWorkspace, withUserRootRuntimeHandover } from '../workspace-spawner';
import { probeOwnedBroker, STOPPED, wantedBridge } from './records';
import { type BackgroundBridgeAction, invokeTool } from './tool';

export { signalBackgroundBridgeReconnect, wasBridgeWanted } from './records';

const UNAVAILABLE = 'Background connection is unavailable.';

/** Work that waits for all that was queued before it; an earlier failure is not its own. */
function queue() {
  let last: Promise<unknown> = Promise.resolve();
  return <Result>(work: () => Promise<Result> | Result): Promise<Result> => {
    const result = last.then(work, work);
    last = result.catch(() => undefined);
    return result;
  };
}

/** Changes of user, of background access and of the computer's sleep never overlap. */
export const withBackgroundBridgeLifecycle = queue();
const inTurn = queue();

/** Rises with every change of the bridge: what was found out before no longer counts. */
let generation = 0;
let inFlight: { key: string; result: Promise<boolean> } | null = null;
let issue: BackgroundBridgeIssue | null = null;
let issueListener: (issue: BackgroundBridgeIssue | null) => void = () => {};

export function setBackgroundBridgeIssueListener(listener: typeof issueListener): void {
  issueListener = listener;
}

function reportIssue(next: BackgroundBridgeIssue | null): void {
  if (next?.userId === issue?.userId && next?.message === issue?.message) return;
  issue = next;
  issueListener(next);
}

const issueOf = (userId: string): BackgroundBridgeIssue | null => (issue?.userId === userId ? issue : null);

/** What keeps the user's agents from reaching this computer in the background, looked at afresh. */
export async function getBackgroundBridgeIssue(userId: string): Promise<BackgroundBridgeIssue | null> {
  const noted = generation;
  try {
    const before = wantedBridge(userId);
    const isHealthy = before !== null && (await probeOwnedBroker(userId));
    if (generation !== noted) return issueOf(userId);
    const after = wantedBridge(userId);
    if (after === null || (after === before && isHealthy)) reportIssue(null);
    else if (!issueOf(userId)) {
      reportIssue({ userId, message: `${UNAVAILABLE} Check Settings > Devices to start or update it.` });
    }
  } catch (error) {
    reportHandled(error);
    if (generation === noted) reportIssue({ userId, message: errorText(error, UNAVAILABLE) });
  }
  return issueOf(userId);
}

/** Whether the bridge runs the user's own folder; fails when it should but doesn't. */
export async function ensureBackgroundBridge(userId: string): Promise<boolean> {
  let wanted: string | null;
  try {
    wanted = wantedBridge(userId);
  } catch (error) {
    reportIssue({ userId, message: errorText(error) });
    throw error;
  }
  if (wanted === null) {
    reportIssue(null);
    return false;
  }
  const key = `${userId}:${wanted}:${generation}`;
  if (inFlight?.key === key) return inFlight.result;
  const flight = { key, result: bringUp(userId, wanted) };
  inFlight = flight;
  try {
    return await flight.result;
  } finally {
    if (inFlight === flight) inFlight = null;
  }
}

async function bringUp(userId: string, wanted: string): Promise<true> {
  const noted = generation;
  try {
    if (!(await probeOwnedBroker(userId))) {
      const { running, owner, status, error } = await runBackgroundBridge('ensure', userId);
      const isUp = running === true && owner === 'cli' && status !== 'incompatible' && (await probeOwnedBroker(userId));
      if (!isUp) throw new Error(error || 'Background bridge is not ready. Check Settings > Devices.');
    }
    if (generation !== noted || wantedBridge(userId) !== wanted) {
      throw new Error('Background connection changed. Please retry.');
    }
    reportIssue(null);
    return true;
  } catch (error) {
    if (generation === noted) reportIssue({ userId, message: errorText(error, UNAVAILABLE) });
    throw error;
  }
}

export function runBackgroundBridge(
  action: BackgroundBridgeAction,
  userId: string,
  options: { accessToken?: string; autoStart?: boolean } = {},
): Promise<BackgroundBridgeStatus> {
  if (action !== 'status' && action !== 'ensure') {
    generation += 1;
    inFlight = null;
  }
  return inTurn(async () => {
    try {
      const status = await invokeTool({ action, userId, ...options });
      await noteStatus(action, userId, status);
      return status;
    } catch (error) {
      reportIssue({ userId, message: errorText(error, UNAVAILABLE) });
      throw error;
    }
  });
}

async function noteStatus(action: BackgroundBridgeAction, userId: string, status: BackgroundBridgeStatus) {
  if (action === 'ensure') return;
  if (action === 'logout') return reportIssue(null);
  const { enabled, paused, running, error } = status;
  if (enabled && (paused || !running || error)) {
    const message = error || (paused ? STOPPED : `${UNAVAILABLE} Check Settings > Devices.`);
    return reportIssue({ userId, message });
  }
  await getBackgroundBridgeIssue(userId);
}

const CONTROLS = ['status', 'enable', 'start', 'stop', 'disable'];

/** Serves the page's controls of background access. */
export const handleBridgeControl = ({
  action,
  autoStart,
}: BackgroundBridgeControlRequest): Promise<BackgroundBridgeStatus> =>
  withBackgroundBridgeLifecycle(async () => {
    if (!CONTROLS.includes(action)) throw new Error('Unsupported background bridge action.');
    const token = await getToken();
    const userId = token && parseTokenPayload(token)?.sub;
    if (!userId) throw new Error('Sign in to manage background access.');
    const run = () =>
      runBackgroundBridge(action, userId, {
        ...(autoStart === undefined ? {} : { autoStart }),
        ...(action === 'enable' ? { accessToken: token } : {}),
      });
    try {
      if (action !== 'enable') return await run();
      // Two runtimes must never own the user's folder: ours ends before the bridge begins.
      return await withUserRootRuntimeHandover(async () => {
        await killWorkspace(buildUserRootWorkspaceId(userId, getMachineId()));
        return run();
      });
    } finally {
      if (action === 'enable' || action === 'disable') {
        inBackground(ensureUserRootWorkspaceSpawned(), '[bridge] User-root runtime unavailable:');
      }
    }
  });
