/**
 * What starts once somebody is signed in: at start with a stored session, and after each sign-in.
 *
 * A start whose expired session cannot be refreshed, because the network isn't up yet, is made up for after the
 * first refresh that succeeds.
 */
import { reportHandled } from '../../../shared/report-handled';
import { getToken, initAuth } from '../auth';
import { inBackground } from '../background';
import { markSecureStorageWelcomeSeen } from '../secure-storage-welcome';
import { startUserWork } from '../user-work';
import { runAuthenticatedDesktopBootstrap } from './agent-bootstrap';
import { registerCurrentDesktopDevice } from './device-registration';

const STARTUP = '[startup]';

let startupBootstrap: Promise<void> | null = null;
let isStartupOwed = false;

/** Runs once in a process; later calls share its outcome. Never fails. */
export function ensureStartupAuthenticatedBootstrap(reason: string): Promise<void> {
  startupBootstrap ??= ensureAuthenticatedDesktopBootstrap(STARTUP).catch((error) => {
    reportHandled(error);
    console.error(`${STARTUP} Authenticated bootstrap failed (${reason}):`, error);
  });
  return startupBootstrap;
}

export async function ensureAuthenticatedDesktopBootstrap(prefix: string): Promise<void> {
  const token = await readSession();
  if (!token) {
    console.info(`${prefix} No auth token; skipping startup sync and desktop-control until sign-in.`);
    return;
  }
  inBackground(registerCurrentDesktopDevice(token), `${prefix} Device registration failed:`);
  await startForStoredSession(prefix);
}

async function readSession(): Promise<string | null> {
  try {
    await initAuth();
    return await getToken();
  } catch (error) {
    isStartupOwed = true;
    throw error;
  }
}

/** A user who was signed in before has nothing to learn from the welcome. */
async function startForStoredSession(prefix: string): Promise<void> {
  markSecureStorageWelcomeSeen();
  startUserWork(prefix);
  await runAuthenticatedDesktopBootstrap(prefix);
}

/** The session that could not be refreshed at the start is valid again. The refresh itself registers the device. */
export function resumeOwedStartup(): void {
  if (!isStartupOwed) return;
  isStartupOwed = false;
  inBackground(startForStoredSession(STARTUP), `${STARTUP} Authenticated bootstrap failed:`);
}

export function startPostAuthDesktopSetup(prefix: string): void {
  isStartupOwed = false;
  startUserWork(prefix);
  inBackground(runAuthenticatedDesktopBootstrap(prefix), `${prefix} Authenticated bootstrap failed:`);
}
