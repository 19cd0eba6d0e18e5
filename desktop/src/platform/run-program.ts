import { execFileSync, spawn } from 'node:child_process';

/** A program of the operating system with its arguments as they are: no shell reads them. */
export interface Command {
  program: string;
  args: string[];
  environment?: Record<string, string>;
}

export interface ProgramResult {
  /** Null when the program could not be started. */
  code: number | null;
  output: string;
  errorText: string;
}

/** Runs a program to its end, or until `limit` has passed: then it goes on by itself and counts as successful. */
export function runCommand({ program, args, environment }: Command, limit?: number): Promise<ProgramResult> {
  return new Promise((resolve) => {
    const env = { ...process.env, ...environment };
    const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], env, detached: limit !== undefined });
    let output = '';
    let errorText = '';
    child.stdout.setEncoding('utf8').on('data', (text) => {
      output += text;
    });
    child.stderr.setEncoding('utf8').on('data', (text) => {
      errorText += text;
    });
    const finish = (code: number | null, text = errorText) => {
      clearTimeout(timer);
      resolve({ code, output: output.replace(/\r?\n$/, ''), errorText: text.trim() });
    };
    const timer = limit === undefined ? undefined : setTimeout(letGo, limit);
    function letGo(): void {
      child.unref();
      child.stdout.destroy();
      child.stderr.destroy();
      finish(0);
    }
    child.once('error', (error) => finish(null, error.message));
    child.once('close', (code) => finish(code ?? 1));
  });
}

/** A short question whose answer is needed at once; empty text when it cannot be had. */
export function askProgram(program: string, args: string[]): string {
  try {
    return execFileSync(program, args, { encoding: 'utf8', timeout: 1000, stdio: ['ignore', 'pipe', 'ignore'] }).trim();
  } catch {
    // Many systems simply lack the program or the setting.
    return '';
  }
}
