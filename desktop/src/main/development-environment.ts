import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { isDev } from './run-mode';

/** Adds the settings of a ".env" file beside the checkout; what the environment already has stays. */
export function readDevelopmentEnvironment(): void {
  const file = resolve(process.cwd(), '..', '.env');
  if (isDev && existsSync(file)) process.loadEnvFile(file);
}
