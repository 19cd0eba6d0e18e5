/**
 * One running application for each user-data folder. The lock is a lock on a file, which the operating system
 * takes away from a process that has died in whatever way. Beside it stands the address at which the holder
 * takes the command lines of later starts; its token shows that such a start may read the user's own files.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import { reportHandled } from '../shared/report-handled';
import type { Undo } from './types';

/** Long enough for a holder that is quitting to be gone, so that a quick restart takes its place. */
const PATIENCE_MS = 15_000;
const ANSWER_LIMIT_MS = 2000;
const LARGEST_MESSAGE = 1024 * 1024;

interface Address {
  port: number;
  token: string;
}

export interface InstanceLock {
  /** Command lines that came before the first listener are kept for it. */
  onSecondInstance(listener: (argv: string[]) => void): Undo;
  /** Takes no further command lines; a later start then waits for this process to end and takes its place. */
  closeDoor(): void;
  release(): void;
}

/** Null when another process holds the lock and has been handed `argv`. `onHeld` is called before the door opens. */
export async function acquireInstanceLock(
  folder: string,
  argv: readonly string[],
  onHeld: () => void,
): Promise<InstanceLock | null> {
  const addressFile = join(folder, 'instance.json');
  const deadline = Date.now() + PATIENCE_MS;
  while (Date.now() < deadline) {
    const lock = await tryLock(join(folder, 'instance.lock'));
    if (lock) {
      onHeld();
      return hold(lock, addressFile);
    }
    if (await handOver(addressFile, argv)) return null;
    await delay(50);
  }
  return null;
}

async function tryLock(path: string): Promise<Database | null> {
  const { default: SqliteDatabase } = await import('better-sqlite3');
  const file = new SqliteDatabase(path, { timeout: 0 });
  try {
    // Nothing is ever written, so there need be no journal beside the file.
    file.pragma('journal_mode = MEMORY');
    file.exec('BEGIN EXCLUSIVE');
    return file;
  } catch (error) {
    file.close();
    const { code } = error as { code?: string };
    // Something else has written into the file: nobody can hold it.
    if (code === 'SQLITE_NOTADB') rmSync(path, { force: true });
    else if (code !== 'SQLITE_BUSY') throw error;
    return null;
  }
}

async function hold(lock: Database, addressFile: string): Promise<InstanceLock> {
  rmSync(addressFile, { force: true });
  const token = randomBytes(32).toString('hex');
  const listeners = new Set<(argv: string[]) => void>();
  const early: string[][] = [];

  const server = createServer((socket) => {
    void readMessage(socket).then((text) => {
      const message = parseMessage(text, token);
      if (!message) return socket.destroy();
      socket.end('ok');
      if (!listeners.size) early.push(message);
      for (const listener of listeners) listener(message);
    });
  });
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
  server.unref();
  try {
    writeFileSync(addressFile, JSON.stringify({ port: (server.address() as AddressInfo).port, token }), {
      mode: 0o600,
    });
  } catch (error) {
    // On a full disk later starts find nobody to hand over to; this one works.
    reportHandled(error);
  }

  const closeDoor = () => {
    if (!server.listening) return;
    server.close();
    rmSync(addressFile, { force: true });
  };
  return {
    onSecondInstance(listener) {
      listeners.add(listener);
      for (const argv of early.splice(0)) listener(argv);
      return () => {
        listeners.delete(listener);
      };
    },
    closeDoor,
    release() {
      closeDoor();
      lock.close();
    },
  };
}

/** The whole message, or what came of it before the connection failed. */
function readMessage(socket: Socket): Promise<string> {
  return new Promise((resolve) => {
    let text = '';
    socket.setTimeout(ANSWER_LIMIT_MS, () => socket.destroy());
    socket.setEncoding('utf8').on('data', (part) => {
      text += part;
      if (text.length > LARGEST_MESSAGE) socket.destroy();
      if (text.endsWith('\n')) resolve(text);
    });
    socket.on('error', () => resolve(''));
    socket.on('close', () => resolve(''));
  });
}

function parseMessage(text: string, token: string): string[] | null {
  if (!text) return null;
  try {
    const message = JSON.parse(text) as { token?: unknown; argv?: unknown };
    const given = Buffer.from(String(message.token));
    const isOwner = given.length === token.length && timingSafeEqual(given, Buffer.from(token));
    return isOwner && Array.isArray(message.argv) ? message.argv.map(String) : null;
  } catch (error) {
    reportHandled(error);
    return null;
  }
}

async function handOver(addressFile: string, argv: readonly string[]): Promise<boolean> {
  let address: Address;
  try {
    address = JSON.parse(readFileSync(addressFile, 'utf8')) as Address;
  } catch {
    // The holder is still starting or already quitting.
    return false;
  }
  return new Promise((resolve) => {
    const socket = connect(address.port, '127.0.0.1');
    socket.setTimeout(ANSWER_LIMIT_MS, () => socket.destroy());
    socket.on('data', () => resolve(true));
    socket.on('error', () => resolve(false));
    socket.on('close', () => resolve(false));
    socket.write(`${JSON.stringify({ token: address.token, argv })}\n`);
  });
}
