/** The templates that ship beside the program: generic persona documents and starter agents. */
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { app } from '../../../platform';

export interface GenericTemplates {
  soul: string;
  identity: string;
  user: string;
}

let cachedTemplates: GenericTemplates | null = null;

export function resolveTemplatesBase(): string | null {
  const candidates = [
    ...(app.isPackaged ? [app.appFolder, app.resourcesFolder] : []),
    process.env.CORVESSA_REMOTE_CLIENT_CWD,
    process.cwd(),
    dirname(process.cwd()),
    // A link starts the application from wherever the desktop happens to be.
    app.appFolder,
  ];
  const found = candidates.find((folder) => folder && existsSync(join(folder, 'templates', 'agent')));
  return found ? join(found, 'templates') : null;
}

const readTemplateFile = (path: string): string => readFileSync(path, 'utf8').trim();

export function getTemplates(): GenericTemplates {
  if (cachedTemplates) return cachedTemplates;
  const base = resolveTemplatesBase();
  if (!base) throw new Error('[agents] Template directory not found');
  const read = (name: string) => readTemplateFile(join(base, 'agent', name));
  cachedTemplates = { soul: read('SOUL.md'), identity: read('IDENTITY.md'), user: read('USER.md') };
  return cachedTemplates;
}

/** The folder of the starter agent with this slug; it need not exist. */
export function starterTemplateDir(slug: string): string | null {
  const base = resolveTemplatesBase();
  return base ? join(base, 'starter-agents', slug) : null;
}

export function resolveStarterTemplate(slug: string, fileName: string): string | null {
  const folder = starterTemplateDir(slug);
  const path = folder && join(folder, fileName);
  return path && existsSync(path) ? readTemplateFile(path) : null;
}
