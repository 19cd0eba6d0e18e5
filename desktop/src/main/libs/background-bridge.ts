/**
 * Background access through the command-line tool. The tool is not part of this version, so no background
 * bridge ever owns a runtime; the order of lifecycle work is kept all the same.
 */
import type { BackgroundBridgeControlRequest, BackgroundBridgeIssue, BackgroundBridgeStatus } from '../../shared/types';
import { unavailable } from './unavailable';

let lifecycle: Promise<unknown> = Promise.resolve();

/** Runs work after all lifecycle work queued before it has settled; an earlier failure is not this one's. */
export function withBackgroundBridgeLifecycle<Result>(work: () => Promise<Result> | Result): Promise<Result> {
  const result = lifecycle.then(work, work);
  lifecycle = result.catch(() => undefined);
  return result;
}

export async function runBackgroundBridge(
  action: BackgroundBridgeControlRequest['action'] | 'ensure' | 'logout',
  _userId: string,
  _options?: { accessToken?: string; autoStart?: boolean },
): Promise<BackgroundBridgeStatus> {
  if (action === 'logout' || action === 'status') return { enabled: false, running: false };
  return unavailable('Background access');
}

export async function ensureBackgroundBridge(_userId: string): Promise<boolean> {
  return false;
}

export async function getBackgroundBridgeIssue(_userId: string): Promise<BackgroundBridgeIssue | null> {
  return null;
}

export function setBackgroundBridgeIssueListener(_listener: (issue: BackgroundBridgeIssue | null) => void): void {}

export async function signalBackgroundBridgeReconnect(_userId: string): Promise<boolean> {
  return false;
}

/** Serves the page's controls of background access. */
export async function handleBridgeControl(request: BackgroundBridgeControlRequest): Promise<BackgroundBridgeStatus> {
  return withBackgroundBridgeLifecycle(() => runBackgroundBridge(request.action, '', { autoStart: request.autoStart }));
}
