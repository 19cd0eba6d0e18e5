/*
 * Sets up the update service from the environment or the package's own values; outside a package
 * it gets no feed. In a package it also registers the last work of a quit, which installs a
 * downloaded update and then starts the application again.
 */
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { appFolder, isPackaged, packageInfo, userDataFolder } from './folders';
import { quit, setLastWork } from './life';
import type { UpdateService } from './types';
import { updateService } from './updates';

const service = updateService({
  feed: isPackaged ? process.env.KAVU_UPDATE_FEED || packageInfo.updateFeed : undefined,
  key: process.env.KAVU_UPDATE_KEY || packageInfo.updateKey,
  version: packageInfo.version,
  appFolder,
  downloadFolder: () => join(userDataFolder(), 'updates'),
  quit,
});

// The new start waits for this process to end, as any second start does.
if (isPackaged) {
  setLastWork(async () => {
    // Without an installed update the quit stays a quit.
    if (!(await service.installDownloaded())) return;
    spawn(process.execPath, process.argv.slice(1, 2), { detached: true, stdio: 'ignore' }).unref();
  });
}

export const updates: UpdateService = service;
