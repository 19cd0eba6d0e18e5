/** What the service may do in the folder. Every path is followed to its real place, which has to lie inside. */
import { isUtf8 } from 'node:buffer';
import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { chmod, lstat, mkdir, readdir, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path';
import { promisify } from 'node:util';

/** More than anybody looks at, and than one answer can carry. */
const LARGEST_FILE = 50 * 1024 * 1024;

/** Sizes are asked for one by one; in a folder of more files nobody waits for them. */
const MOST_SIZED = 5000;

const KNOWN_COMMAND = 'node -p process.cwd()';

/** A failure that the user can do something about, in words for them. */
class FolderError extends Error {}

const missing = (path: string): FolderError => new FolderError(`There is no "${path}" in this folder.`);

const hasCode = (error: unknown, ...codes: string[]): boolean =>
  codes.includes((error as NodeJS.ErrnoException | null)?.code ?? '');

export interface Listed {
  name: string;
  type: 'directory' | 'file';
  size?: number;
}

export class Folder {
  /** Changes take turns: one that began with an older text would undo the other. */
  private lastChange: Promise<unknown> = Promise.resolve();

  constructor(private readonly root: string) {}

  async list(path: string): Promise<Listed[]> {
    const place = await this.find(path);
    const entries = await readdir(place, { withFileTypes: true }).catch((error) => {
      throw hasCode(error, 'ENOTDIR') ? new FolderError(`"${path}" is a file.`) : error;
    });
    const listed = await Promise.all(
      entries.map(async (known): Promise<Listed | null> => {
        const { name } = known;
        if (entries.length > MOST_SIZED && !known.isSymbolicLink()) {
          return { name, type: known.isDirectory() ? 'directory' : 'file' };
        }
        const entry = join(place, name);
        // A link that leads nowhere is listed with its own size; what has gone meanwhile is not.
        const about = await stat(entry).catch(() => lstat(entry).catch(() => null));
        if (!about) return null;
        return about.isDirectory() ? { name, type: 'directory' } : { name, type: 'file', size: about.size };
      }),
    );
    return listed.filter((entry) => entry !== null);
  }

  async read(path: string): Promise<{ base64: string; place: string }> {
    const place = await this.find(path);
    const about = await stat(place);
    if (!about.isFile()) throw new FolderError(`"${path}" is not a file.`);
    if (about.size > LARGEST_FILE) throw new FolderError(`"${path}" is too large to be shown.`);
    return { base64: (await readFile(place)).toString('base64'), place };
  }

  /** The file is always the old or the new one, whole. With `parents` the folders to it are made. */
  write(path: string, base64: string, parents = false): Promise<void> {
    return this.inTurn(() => this.put(path, Buffer.from(base64, 'base64'), parents));
  }

  private inTurn<Result>(change: () => Promise<Result>): Promise<Result> {
    const result = this.lastChange.then(change);
    this.lastChange = result.catch(() => undefined);
    return result;
  }

  private async put(path: string, bytes: Buffer, parents = false): Promise<void> {
    const place = await this.findForWriting(path, parents);
    const mode = await stat(place).then(
      (about) => about.mode,
      () => undefined,
    );
    const temporary = join(dirname(place), `.${randomUUID()}.tmp`);
    try {
      await writeFile(temporary, bytes, { flag: 'wx', mode });
      // A new file never gets the rights that the user's own mask takes away.
      if (mode !== undefined) await chmod(temporary, mode & 0o777);
      await rename(temporary, place);
    } catch (error) {
      await rm(temporary, { force: true });
      throw hasCode(error, 'EISDIR', 'ENOTEMPTY', 'EEXIST') ? new FolderError(`"${path}" is a folder.`) : error;
    }
  }

  /** Puts one text in the place of another, which has to stand in the file exactly once. */
  edit(path: string, before: string, after: string): Promise<{ old: string; new: string }> {
    return this.inTurn(async () => {
      const bytes = Buffer.from((await this.read(path)).base64, 'base64');
      // Letters of another encoding would be lost, also where nothing is changed.
      if (!isUtf8(bytes)) throw new FolderError(`"${path}" is not a text in UTF-8.`);
      const text = bytes.toString('utf8');
      const parts = before ? text.split(before) : [];
      if (parts.length !== 2) {
        throw new FolderError(
          `The text to change stands in "${path}" ${parts.length < 2 ? 'no longer' : 'more than once'}.`,
        );
      }
      const changed = parts.join(after);
      await this.put(path, Buffer.from(changed));
      return { old: text, new: changed };
    });
  }

  /** A file or a folder with all that is in it; of a link only the link. Never the folder itself that is served. */
  async remove(path: string): Promise<void> {
    const target = resolve(this.root, path);
    // The top of a disk is its own parent, which would lie inside.
    if (target === dirname(target)) throw missing(path);
    const parent = await realpath(dirname(target)).catch(() => null);
    if (!parent) return;
    await this.assertInside(path, parent);
    await rm(join(parent, basename(target)), { recursive: true, force: true });
  }

  /** The one command that this client knows; it says where it runs. It has the rights of the user. */
  async run(command: string): Promise<string> {
    if (command !== KNOWN_COMMAND) throw new FolderError(`This client does not run "${command}".`);
    const options = { cwd: this.root, timeout: 10_000 };
    const { stdout } = await promisify(execFile)(process.execPath, command.split(' ').slice(1), options);
    return stdout.trimEnd();
  }

  private async find(path: string): Promise<string> {
    const place = await realpath(resolve(this.root, path)).catch((error) => {
      throw hasCode(error, 'ENOENT', 'ENOTDIR', 'ELOOP') ? missing(path) : error;
    });
    await this.assertInside(path, place);
    return place;
  }

  private async assertInside(path: string, place: string): Promise<void> {
    const inside = relative(await realpath(this.root), place);
    if (inside.split(/[\\/]/)[0] === '..' || isAbsolute(inside)) throw missing(path);
  }

  private async findForWriting(path: string, parents: boolean): Promise<string> {
    const target = resolve(this.root, path);
    const isThere = await lstat(target).then(
      () => true,
      () => false,
    );
    // A link is written through only to a place that exists, and inside.
    if (isThere) return this.find(path);
    if (parents) {
      let nearest = dirname(target);
      while (!(await lstat(nearest).catch(() => null))) nearest = dirname(nearest);
      await this.assertInside(path, await realpath(nearest));
      await mkdir(dirname(target), { recursive: true });
    }
    const folder = await realpath(dirname(target)).catch(() => {
      throw missing(dirname(path));
    });
    await this.assertInside(path, folder);
    return join(folder, basename(target));
  }
}
