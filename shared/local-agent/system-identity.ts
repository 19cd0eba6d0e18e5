/**
 * The persistent identity of this computer, kept in the user's ".kavu" folder and shared by every Kavu
 * program. Its id registers the device and names local workspaces, so a damaged record is never replaced
 * by a new one: that would cut the user off from both.
 */
import { randomUUID } from 'node:crypto';
import { chmodSync, linkSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

export type MachineRecord = { machine_id: string } & Record<string, unknown>;

export type MachineIdentityErrorCode =
  'KAVU_MACHINE_IDENTITY_READ_FAILED' | 'KAVU_MACHINE_IDENTITY_INVALID' | 'KAVU_MACHINE_IDENTITY_WRITE_FAILED';

export class MachineIdentityError extends Error {
  override readonly name = 'MachineIdentityError';

  constructor(
    readonly code: MachineIdentityErrorCode,
    cause?: unknown,
  ) {
    super(`The machine identity could not be used (${code})`, { cause });
  }
}

export const isMachineIdentityError = (value: unknown): value is MachineIdentityError =>
  value instanceof MachineIdentityError;

const recordPath = (): string => join(homedir(), '.kavu', 'machine.json');

/** The stored record; the first program that asks makes it. */
export function readMachineRecord(): MachineRecord {
  closeFolder();
  return readStored() ?? createRecord();
}

/** Agents' memories and this computer's secrets lie there: nobody else may look in. */
function closeFolder(): void {
  const folder = dirname(recordPath());
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    if (process.platform !== 'win32' && statSync(folder).mode & 0o077) chmodSync(folder, 0o700);
  } catch {
    // What then can't be read or written says so itself.
  }
}

/** Stores a new version of the record. The id is already safe, so a failure here is an ordinary error. */
export function storeMachineRecord(record: MachineRecord): void {
  withTemporary(record, (temporary, path) => renameSync(temporary, path));
}

function readStored(): MachineRecord | null {
  let text: string;
  try {
    text = readFileSync(recordPath(), 'utf8');
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')) return null;
    throw new MachineIdentityError('KAVU_MACHINE_IDENTITY_READ_FAILED', error);
  }
  try {
    const record = JSON.parse(text) as Partial<MachineRecord> | null;
    if (typeof record?.machine_id === 'string' && record.machine_id.trim()) return record as MachineRecord;
  } catch (error) {
    throw new MachineIdentityError('KAVU_MACHINE_IDENTITY_INVALID', error);
  }
  throw new MachineIdentityError('KAVU_MACHINE_IDENTITY_INVALID');
}

/** Two programs may start together: the link lets only one record through, and both then use that one. */
function createRecord(): MachineRecord {
  const record = { machine_id: randomUUID() };
  try {
    withTemporary(record, (temporary, path) => {
      try {
        linkSync(temporary, path);
      } catch (error) {
        const { code } = error as NodeJS.ErrnoException;
        // Some file systems know no links.
        if (code !== 'EEXIST') renameSync(temporary, path);
      }
    });
  } catch (error) {
    throw new MachineIdentityError('KAVU_MACHINE_IDENTITY_WRITE_FAILED', error);
  }
  return readStored() ?? record;
}

function withTemporary(record: MachineRecord, place: (temporary: string, path: string) => void): void {
  const path = recordPath();
  const temporary = `${path}.${randomUUID()}.tmp`;
  mkdirSync(dirname(path), { recursive: true });
  try {
    writeFileSync(temporary, `${JSON.stringify(record, null, 2)}\n`, { flag: 'wx', flush: true, mode: 0o600 });
    place(temporary, path);
  } finally {
    rmSync(temporary, { force: true });
  }
}
