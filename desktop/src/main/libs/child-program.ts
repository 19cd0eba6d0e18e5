/** Starting one of the product's own programs as a child, and speaking with it in lines. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { reportHandled } from '../../shared/report-handled';
import type { ScriptHostSpawnConfig } from './script-host-runtime';

export interface ChildProgramOptions {
  /** The text of the failure when the program to run does not exist. */
  missing: string;
  /** Opens a channel on which the child can send records. */
  messages?: boolean;
}

/** Resolves once the child runs. Whoever starts it listens to its `exit` and `error` in the same turn. */
export async function startChildProgram(
  { command, args, env }: ScriptHostSpawnConfig,
  { missing, messages }: ChildProgramOptions,
): Promise<ChildProcess> {
  const child = spawn(command, args, {
    env,
    stdio: messages ? ['pipe', 'pipe', 'pipe', 'ipc'] : ['pipe', 'pipe', 'pipe'],
    windowsHide: true,
  });
  // Each write tells its caller of a failure; without a listener a child that has gone would end us as well.
  child.stdin?.on('error', (error) => reportHandled(error));
  try {
    await once(child, 'spawn');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') throw new Error(missing, { cause: error });
    throw error;
  }
  return child;
}

/** One that was asked to end runs until it has. */
export const isChildRunning = ({ exitCode, signalCode }: ChildProcess): boolean =>
  exitCode === null && signalCode === null;

/** Fails when the child no longer reads. */
export function writeChildLine({ stdin }: ChildProcess, line: string): Promise<void> {
  return new Promise((resolve, reject) => {
    if (!stdin) return reject(new Error('The program has no standard input'));
    stdin.write(`${line}\n`, (error) => (error ? reject(error) : resolve()));
  });
}

/** Gives each line as soon as it is complete; what follows the last line break comes at the end, through `onRest`. */
export function readChildLines(
  stream: Readable | null,
  onLine: (line: string) => void,
  onRest?: (rest: string) => void,
): void {
  let rest = '';
  stream?.setEncoding('utf8').on('data', (text: string) => {
    const lines = (rest + text).split('\n');
    rest = lines.pop() ?? '';
    lines.forEach(onLine);
  });
  stream?.on('end', () => onRest?.(rest));
}
