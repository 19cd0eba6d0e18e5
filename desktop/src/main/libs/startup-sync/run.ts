import type { StartupSyncResult } from './full-sync';

export async function runStartupSyncWithRetry(_attempts = 10, _delayMs = 2000): Promise<void> {}
export async function applyStartupSyncResult(_result: StartupSyncResult): Promise<void> {}
/** Never fails. */
export async function reconcileSessionsWithServer(_label: string): Promise<void> {}
