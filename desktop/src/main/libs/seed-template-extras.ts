/**
 * Extras of a starter agent: skills and other files that ship with its template. They are copied once and
 * never overwrite what is there. Skills that a newer template no longer ships are moved into a backup folder,
 * but only where the user has not changed them.
 */
import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { reportHandled } from '../../shared/report-handled';

const MANIFEST = 'skill-retirements.json';
const BACKUPS = '.starter-skill-backups';

/** Entries of a template that are never copied and never counted as extras. */
const SEED_SKIP = new Set([
  MANIFEST,
  'agent.json',
  'config.json',
  'project.json',
  'SOUL.md',
  'IDENTITY.md',
  'HEARTBEAT.md',
  ...['svg', 'png', 'jpg', 'jpeg', 'webp', 'gif'].map((type) => `avatar.${type}`),
]);

interface SkillRetirementManifest {
  version: string;
  skills: Record<string, string[]>;
}

const extrasOf = (templateDir: string): string[] => readdirSync(templateDir).filter((name) => !SEED_SKIP.has(name));

/** Whether the agent folder holds every extra of an existing template, by name. */
export function hasStarterTemplateExtras(templateDir: string, destDir: string): boolean {
  if (!existsSync(templateDir)) return false;
  try {
    return extrasOf(templateDir).every((name) => exists(join(destDir, name)));
  } catch (error) {
    reportHandled(error);
    return false;
  }
}

export function seedTemplateExtras(templateDir: string, destDir: string): void {
  if (!existsSync(templateDir)) return;
  retireUnmodifiedSkills(templateDir, destDir);
  try {
    for (const name of extrasOf(templateDir)) {
      if (!exists(join(destDir, name))) copyWhole(join(templateDir, name), destDir, name);
    }
  } catch (error) {
    reportHandled(error);
  }
}

/** Copies beside the target and renames, so that half a copy never counts as the whole one. */
function copyWhole(source: string, destDir: string, name: string): void {
  const temporary = join(destDir, `.${name}.seeding`);
  try {
    rmSync(temporary, { recursive: true, force: true });
    cpSync(source, temporary, { recursive: true });
    renameSync(temporary, join(destDir, name));
  } catch (error) {
    reportHandled(error);
    rmSync(temporary, { recursive: true, force: true });
  }
}

export function retireUnmodifiedSkills(templateDir: string, destDir: string): void {
  const manifestPath = join(templateDir, MANIFEST);
  if (!existsSync(manifestPath) || !existsSync(destDir)) return;
  try {
    const manifest = readManifest(manifestPath);
    const versionDir = join(destDir, BACKUPS, manifest.version);
    ensureRealFolder(join(destDir, BACKUPS));
    ensureRealFolder(versionDir);
    const record = join(versionDir, 'completed.json');
    if (existsSync(record)) return;
    const skills = join(destDir, 'skills');
    if (exists(skills) && !isRealFolder(skills)) return;
    const results = Object.fromEntries(
      Object.entries(manifest.skills).map(([name, fingerprints]) => [
        name,
        retireSkill(join(skills, name), join(versionDir, name), join(templateDir, 'skills', name), fingerprints),
      ]),
    );
    writeFileSync(`${record}.tmp`, `${JSON.stringify(results, null, 2)}\n`);
    renameSync(`${record}.tmp`, record);
  } catch (error) {
    reportHandled(error);
    console.warn('[agents] Skill cleanup deferred:', error);
  }
}

function retireSkill(source: string, backup: string, shipped: string, fingerprints: string[]) {
  if (!exists(source)) return exists(backup) ? 'archived' : 'absent';
  const known = !exists(backup) && !existsSync(shipped) && fingerprints.includes(skillFingerprint(source) ?? '');
  if (!known) return 'preserved';
  renameSync(source, backup);
  return 'archived';
}

function readManifest(path: string): SkillRetirementManifest {
  const manifest = JSON.parse(readFileSync(path, 'utf8')) as Partial<SkillRetirementManifest> | null;
  const skills = manifest?.skills;
  const valid =
    typeof manifest?.version === 'string' &&
    /^\d+\.\d+\.\d+$/.test(manifest.version) &&
    skills !== null &&
    typeof skills === 'object' &&
    !Array.isArray(skills) &&
    Object.entries(skills).every(
      ([name, prints]) =>
        /^[a-z0-9]+(?:-[a-z0-9]+)*$/.test(name) &&
        Array.isArray(prints) &&
        prints.length > 0 &&
        prints.every((print) => typeof print === 'string' && /^[a-f0-9]{64}$/.test(print)),
    );
  if (!valid) throw new Error('Invalid skill retirement manifest');
  return manifest as SkillRetirementManifest;
}

/** Also true for a link whose target is away, on a drive that is not connected for instance. */
const exists = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false }) !== undefined;
const isRealFolder = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false })?.isDirectory() === true;

function ensureRealFolder(path: string): void {
  if (!exists(path)) mkdirSync(path);
  if (!isRealFolder(path)) throw new Error('Skill backup path is not a local directory');
}

const sha256 = (data: string | Buffer): string => createHash('sha256').update(data).digest('hex');

/** A digest of a folder tree; none when it holds anything but folders and plain files. */
export function skillFingerprint(folder: string): string | null {
  if (!isRealFolder(folder)) return null;
  const triples: [string, string, string][] = [];
  for (const name of readdirSync(folder).sort()) {
    const path = join(folder, name);
    const stat = lstatSync(path);
    if (stat.isDirectory()) {
      const inner = skillFingerprint(path);
      if (!inner) return null;
      triples.push([name, 'directory', inner]);
    } else if (stat.isFile()) triples.push([name, 'file', sha256(readFileSync(path))]);
    else return null;
  }
  return sha256(JSON.stringify(triples));
}
