/**
 * Workers of the page read files without asking the page's own guard. Each one waits at its start until it is kept to
 * the application's own folder, and so do the workers that it starts itself.
 */
import { pathToFileURL } from 'node:url';
import { reportHandled } from '../shared/report-handled';
import type { DevtoolsConnection, DevtoolsSession } from './devtools';

export async function guardWorkers(
  connection: DevtoolsConnection,
  owner: DevtoolsSession,
  folder: () => string | null,
): Promise<void> {
  owner.on('Target.attachedToTarget', ({ sessionId }) => {
    const worker = connection.session(sessionId);
    // One that can't be guarded never starts; one that has ended meanwhile needs no guard.
    guard(worker)
      .then(() => worker.send('Runtime.runIfWaitingForDebugger'))
      .catch((error: unknown) => reportHandled(error));
  });
  await owner.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'worker' }, { exclude: true }],
  });

  async function guard(worker: DevtoolsSession): Promise<void> {
    await Promise.all([
      guardWorkers(connection, worker, folder),
      worker.send('Network.enable'),
      worker.send('Network.setBlockedURLs', { urls: ['file://*'] }),
    ]);
    const own = folder();
    if (!own) return;
    const urlPatterns = [
      { urlPattern: `${pathToFileURL(own)}/*`, block: false },
      { urlPattern: 'file:///*', block: true },
    ];
    // Browsers that know no exceptions go on refusing all.
    await worker.send('Network.setBlockedURLs', { urlPatterns }).catch((error: unknown) => reportHandled(error));
  }
}
