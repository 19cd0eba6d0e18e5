/** Updates are found by themselves, fetched on request, and installed when the application quits. */
import { updates } from '../../platform';
import { reportHandled } from '../../shared/report-handled';
import type { UpdaterStatus } from '../../shared/types';
import { registerBridgeHandler } from '../bridge-handler';
import { messageOf } from '../failure-text';
import { pushToMainWindow } from '../main-window';

const FIRST_CHECK_MS = 5000;
const CHECK_EVERY_MS = 3_600_000;

let status: UpdaterStatus = { state: 'idle' };

function publish(next: UpdaterStatus): void {
  status = next;
  pushToMainWindow('updater:status', next);
}

/** Runs a check or a download; its failure is a state that the page shows, not an error of the call. */
async function attempt(work: () => Promise<void>): Promise<void> {
  try {
    await work();
  } catch (error) {
    reportHandled(error);
    publish({ state: 'error', message: messageOf(error) });
  }
}

export function initAutoUpdater({ enabled = true }: { enabled?: boolean } = {}): void {
  const check = () => attempt(() => updates.check());
  registerBridgeHandler('updater:get-status', () => status);
  registerBridgeHandler('updater:check', async () => (enabled ? check() : undefined));
  registerBridgeHandler('updater:download', async () => (enabled ? attempt(() => updates.download()) : undefined));
  registerBridgeHandler('updater:install', () => (enabled ? updates.quitAndInstall() : undefined));
  if (!enabled) return;

  updates.on('checking', () => publish({ state: 'checking' }));
  updates.on('available', ({ version, notes }) =>
    publish({ state: 'available', version, ...(typeof notes === 'string' ? { releaseNotes: notes } : {}) }),
  );
  updates.on('none', () => publish({ state: 'not-available' }));
  updates.on('progress', ({ percent }) => publish({ state: 'downloading', percent: Math.round(percent) }));
  updates.on('downloaded', ({ version }) => publish({ state: 'downloaded', version }));
  updates.on('error', (error) => publish({ state: 'error', message: error.message || String(error) }));
  const failure = updates.takeInstallFailure();
  // Found again at once, the same update would take the place of what the user has to know.
  if (failure) publish({ state: 'error', message: failure });
  else setTimeout(check, FIRST_CHECK_MS).unref();
  setInterval(check, CHECK_EVERY_MS).unref();
}
