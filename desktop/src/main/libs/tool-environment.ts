import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

/** A copy of our environment in which the usual tool folders come first on the path. */
export function getEnhancedEnv(): NodeJS.ProcessEnv {
  const home = homedir();
  const folders = [
    join(home, '.kavu/bin'),
    '/usr/local/bin',
    '/opt/homebrew/bin',
    join(home, '.bun/bin'),
    join(home, '.nvm/versions/node/v20.0.0/bin'),
    join(home, '.nvm/versions/node/v22.0.0/bin'),
    join(home, '.nvm/versions/node/v18.0.0/bin'),
    join(home, '.volta/bin'),
    join(home, '.fnm/aliases/default/bin'),
    '/usr/bin',
    '/bin',
  ];
  // Windows writes "Path"; a second spelling beside it would hide one of the two.
  const name = Object.keys(process.env).find((key) => key.toUpperCase() === 'PATH') ?? 'PATH';
  const inherited = process.env[name];
  return { ...process.env, [name]: [...folders, ...(inherited ? [inherited] : [])].join(delimiter) };
}
