/** The end of a process that is known by its number alone. */
import { setTimeout as delay } from 'node:timers/promises';
import { reportHandled } from '../../shared/report-handled';

export const PROCESS_EXIT_WAIT_MS = 3000;
const PROCESS_EXIT_POLL_MS = 100;
/** After SIGKILL only the system itself is still at work. */
const KILL_WAIT_MS = 1000;

/** Whether the process can be signalled; one that ended without being collected by its parent still counts. */
export function isPidAlive(pid: unknown): pid is number {
  if (!Number.isInteger(pid) || (pid as number) < 1) return false;
  try {
    return process.kill(pid as number, 0);
  } catch {
    return false;
  }
}

export async function waitForPidExit(pid: number, timeout = PROCESS_EXIT_WAIT_MS): Promise<boolean> {
  const start = performance.now();
  while (performance.now() - start < timeout) {
    if (!isPidAlive(pid)) return true;
    await delay(PROCESS_EXIT_POLL_MS);
  }
  return !isPidAlive(pid);
}

/** Asks a process to end and, when it doesn't in time, ends it. True when it is gone. `tag` begins the log lines. */
export async function terminatePid(
  tag: string,
  pid: number,
  label: string,
  timeout = PROCESS_EXIT_WAIT_MS,
): Promise<boolean> {
  if (!isPidAlive(pid)) return true;
  const signal = (name: NodeJS.Signals): boolean => {
    try {
      return process.kill(pid, name);
    } catch (error) {
      reportHandled(error);
      // It may have ended by itself a moment ago.
      if (isPidAlive(pid)) console.error(`${tag} Failed to ${name} ${label} (${pid}):`, error);
      return false;
    }
  };
  if (!signal('SIGTERM')) return !isPidAlive(pid);
  if (await waitForPidExit(pid, timeout)) return true;
  console.warn(`${tag} ${label} (${pid}) did not exit after SIGTERM, escalating to SIGKILL`);
  signal('SIGKILL');
  return waitForPidExit(pid, KILL_WAIT_MS);
}
