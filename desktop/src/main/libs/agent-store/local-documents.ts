/** The files of an agent's local folder. Seeding only ever adds what is missing. */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { seedTemplateExtras } from '../seed-template-extras';
import { agentDirIn, ensureWorkspaceIn } from './folders';
import { openLocalWriteWindow } from './local-writes';
import { getTemplates, resolveStarterTemplate, starterTemplateDir } from './templates';

export const PERSONA_FILES = ['SOUL.md', 'IDENTITY.md'] as const;

/** Text ends with exactly one line feed; a blank text is no file. */
export function writeMdFile(path: string, content: string): void {
  const text = content.trim();
  if (text) writeFileSync(path, `${text}\n`);
  else rmSync(path, { force: true });
}

function ensureUserDocsIn(userRoot: string): void {
  mkdirSync(userRoot, { recursive: true });
  const path = join(userRoot, 'USER.md');
  if (!existsSync(path)) writeMdFile(path, getTemplates().user);
}

export function ensureAgentMemory(agentFolder: string): void {
  for (const folder of ['topics', 'daily']) mkdirSync(join(agentFolder, 'memory', folder), { recursive: true });
  const path = join(agentFolder, 'memory', 'MEMORY.md');
  if (!existsSync(path)) writeFileSync(path, '# Memory\n\n');
}

/** Completes an agent folder that exists: the documents of its starter template come before the generic ones. */
export function ensureAgentDocsIn(userRoot: string, slug: string): void {
  ensureUserDocsIn(userRoot);
  const folder = agentDirIn(userRoot, slug);
  const generic = getTemplates();
  for (const name of PERSONA_FILES) {
    const path = join(folder, name);
    if (existsSync(path)) continue;
    writeMdFile(path, resolveStarterTemplate(slug, name) ?? (name === 'SOUL.md' ? generic.soul : generic.identity));
  }
  const extras = starterTemplateDir(slug);
  if (extras) seedTemplateExtras(extras, folder);
  ensureAgentMemory(folder);
}

/** Writes a new agent's files; a document that is not given comes from the generic template. */
export function writeAgentIn(userRoot: string, slug: string, soulMd?: string, identityMd?: string): void {
  openLocalWriteWindow(slug, 1000);
  mkdirSync(agentDirIn(userRoot, slug), { recursive: true });
  ensureUserDocsIn(userRoot);
  ensureWorkspaceIn(userRoot, slug);
  const generic = getTemplates();
  writeMdFile(join(agentDirIn(userRoot, slug), 'SOUL.md'), soulMd ?? generic.soul);
  writeMdFile(join(agentDirIn(userRoot, slug), 'IDENTITY.md'), identityMd ?? generic.identity);
  ensureAgentDocsIn(userRoot, slug);
  openLocalWriteWindow(slug, 500);
}
