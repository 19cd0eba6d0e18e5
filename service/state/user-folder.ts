/**
 * The user's own folder on this computer, with the homes of the agents in it. The hosted service reaches it through
 * the computer's connected workspace; this one runs on the same computer and reads it directly, never beyond it.
 */
import { createHash } from 'node:crypto';
import { lstatSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, isAbsolute, join, relative, resolve } from 'node:path';
import type { Service } from '../service';

export class UserFolder {
  private readonly root: string;

  constructor(service: Service, userId: string) {
    const name = createHash('sha256').update(userId).digest('hex').slice(0, 24);
    this.root = join(service.settings.usersFolder, name);
  }

  /** The file's real place; none when it is missing or lies elsewhere. */
  find(path: string): string | undefined {
    try {
      const place = realpathSync(resolve(this.root, path));
      const inside = relative(realpathSync(this.root), place);
      return inside.startsWith('..') || isAbsolute(inside) ? undefined : place;
    } catch {
      return undefined;
    }
  }

  persona(slug: string, name: string): string | undefined {
    const place = this.find(join('agents', slug, name));
    return place && readFileSync(place, 'utf8').trim();
  }

  /** Only into an agent's home that the application has made. */
  writePersona(slug: string, name: string, content: string): void {
    const path = join('agents', slug, name);
    const place = this.find(path);
    if (content.trim()) this.write(path, `${content.trim()}\n`);
    else if (place) rmSync(place);
  }

  /** False when the place is missing or lies elsewhere, also when a link leads there. */
  write(path: string, content: string): boolean {
    const target = resolve(this.root, path);
    const known = this.find(path);
    if (!known && (!this.find(dirname(target)) || lstatSync(target, { throwIfNoEntry: false }))) return false;
    writeFileSync(known ?? target, content, { flag: known ? 'w' : 'wx' });
    return true;
  }
}
