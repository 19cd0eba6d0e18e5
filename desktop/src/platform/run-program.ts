import { execFileSync, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { closeSync, openSync, readSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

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

/** Runs a program to its end. */
export function runCommand({ program, args, environment }: Command): Promise<ProgramResult> {
  return new Promise((resolve) => {
    const env = { ...process.env, ...environment };
    const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], env });
    let output = '';
    let errorText = '';
    child.stdout.setEncoding('utf8').on('data', (text) => {
      output += text;
    });
    child.stderr.setEncoding('utf8').on('data', (text) => {
      errorText += text;
    });
    const finish = (code: number | null, text = errorText) =>
      resolve({ code, output: output.replace(/\r?\n$/, ''), errorText: text.trim() });
    child.once('error', (error) => finish(null, error.message));
    child.once('close', (code) => finish(code ?? 1));
  });
}

const LONGEST_ERROR = 4096;

/**
 * Runs a program that opens another one. Some go on as long as that one does: after `limit` they count as successful.
 * What was opened inherits the place for error texts and outlives us. A pipe that nobody reads any more would end it
 * at its next warning, so that place is a file, which has no name and goes with the last program that holds it.
 */
export function runOpener(command: Command, limit: number): Promise<Omit<ProgramResult, 'output'>> {
  const path = join(tmpdir(), `kavu-${randomUUID()}`);
  const errors = openSync(path, 'wx+', 0o600);
  rmSync(path, { force: true });
  return new Promise((resolve) => {
    const env = { ...process.env, ...command.environment };
    const child = spawn(command.program, command.args, { stdio: ['ignore', 'ignore', errors], env, detached: true });
    const finish = (code: number | null, text?: string) => {
      clearTimeout(timer);
      resolve({ code, errorText: (text ?? readStart(errors)).trim() });
      closeSync(errors);
    };
    const timer = setTimeout(() => {
      child.removeAllListeners().unref();
      finish(0);
    }, limit);
    child.once('error', (error) => finish(null, error.message));
    child.once('exit', (code) => finish(code ?? 1));
  });
}

function readStart(file: number): string {
  const start = Buffer.alloc(LONGEST_ERROR);
  return start.toString('utf8', 0, readSync(file, start, 0, LONGEST_ERROR, 0));
}

/** A short question whose answer is needed at once; empty text when it cannot be had. */
export function askProgram(program: string, args: string[], timeout = 1000): string {
  try {
    return execFileSync(program, args, { encoding: 'utf8', timeout, stdio: ['ignore', 'pipe', 'ignore'] }).trim();
  } catch {
    // Many systems simply lack the program or the setting.
    return '';
  }
}
