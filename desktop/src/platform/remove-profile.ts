import { rm } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';

const ATTEMPTS = 20;

/** Deletes a folder that a browser has used: helpers that outlive it for a moment may still write new files there. */
export async function removeProfile(folder: string): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await rm(folder, { recursive: true, force: true });
    } catch (error) {
      if (attempt === ATTEMPTS) throw error;
      await pause(attempt * 25);
    }
  }
}
