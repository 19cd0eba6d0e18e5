/** The small project that the scripted agent reads and writes, so that the files it names can be opened. */
import type { Table } from '../data-file';
import { areaState, type Service } from '../service';

/**
 * The starting texts are the same for every user, and writing leaves them untouched. Folders have
 * no entries of their own; they exist only as the front part of these paths.
 */
const FIRST_FILES: Record<string, string> = {
  'notes/plan.md':
    '# Plan\n\n- Call the printer on Thursday\n- Ask for a second proof\n- Send the invitations\n- Book the room\n',
  'notes/guests.md': '# Invitation list\n\n| Name | Comes |\n|---|---|\n| Kim | yes |\n| Robin | perhaps |\n',
  'notes/summary.md': '# Summary\n\nStill to be written.\n',
  'notes/costs.csv': 'item,amount\nPrinter,120\nRoom,300\n',
  'page.html': '<!doctype html>\n<h1>A first page</h1>\n<p>Still to be written.</p>\n',
  'README.md': '# The party\n\nEverything for the summer party is in `notes`.\n',
};

class ProjectFiles {
  private readonly changed: Table<string>;

  constructor(service: Service) {
    this.changed = service.data.table('project-files');
  }

  read(userId: string, path: string): string | undefined {
    // A user's own text comes before the starting one. With ?? a file that was saved empty stays
    // empty instead of falling back.
    return this.changed.get(`${userId} ${path}`) ?? FIRST_FILES[path];
  }

  write(userId: string, path: string, content: string): void {
    this.changed.set(`${userId} ${path}`, content);
  }

  /** What lies directly in a folder. */
  list(folder: string): { name: string; type: 'directory' | 'file'; size?: number }[] {
    // Both 'notes' and 'notes/' become 'notes/'; the closing slash keeps a sibling such as
    // 'notes-old' from matching. The root becomes an empty prefix, which every path starts with.
    const start = folder === '.' || !folder ? '' : `${folder.replace(/\/$/, '')}/`;
    const below = Object.keys(FIRST_FILES).filter((path) => path.startsWith(start));
    // At the root, the four paths under 'notes/' all shorten to 'notes', and the set keeps one of
    // them beside 'page.html' and 'README.md'.
    const names = new Set(below.map((path) => path.slice(start.length).split('/')[0] ?? ''));
    return [...names].map((name) => {
      const content = FIRST_FILES[start + name];
      return content === undefined ? { name, type: 'directory' } : { name, type: 'file', size: content.length };
    });
  }
}

export const projectFilesOf = areaState((service) => new ProjectFiles(service));
