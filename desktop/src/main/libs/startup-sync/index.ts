/** Keeps the session store in line with the conversations that the service holds. */
export { performStartupSync, type StartupSyncResult } from './full-sync';
export {
  applyStartupSyncResult,
  hurryStartupSync,
  listThread,
  lookForMissedChanges,
  reconcileSessionsWithServer,
  runStartupSyncWithRetry,
  sessionListError,
} from './run';
