/*
 * Exercises the copying of extras and the retiring of skills on real folders, since links, renames
 * and digests are what matters here. Each test gets a fresh template and agent folder, fills them
 * through `put`, and then calls `seedTemplateExtras`, which retires skills before it copies
 * anything.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, readlinkSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { hasStarterTemplateExtras, seedTemplateExtras, skillFingerprint } from './seed-template-extras';

let template: string;
let agent: string;
/**
 * Joining '..' to the path gives the file's parent folder, so nested files need no setup.
 */
const put = (base: string, path: string, text: string) => {
  mkdirSync(join(base, path, '..'), { recursive: true });
  writeFileSync(join(base, path), text);
};

beforeEach(() => {
  const root = mkdtempSync(join(tmpdir(), 'kavu-extras-'));
  [template, agent] = [join(root, 'template'), join(root, 'agent')];
  mkdirSync(template);
  mkdirSync(agent);
});

test('extras are copied once, whole, and persona files never', () => {
  put(template, 'SOUL.md', 'soul');
  put(template, 'guide.md', 'guide');
  put(template, 'skills/one/SKILL.md', 'abc');
  expect(hasStarterTemplateExtras(template, agent)).toBe(false);
  seedTemplateExtras(template, agent);
  expect(hasStarterTemplateExtras(template, agent)).toBe(true);
  expect(existsSync(join(agent, 'SOUL.md'))).toBe(false);
  put(agent, 'guide.md', 'mine');
  // Extras are compared by their top-level name: the agent has a `skills` folder already, so a
  // skill added to the template later is not copied into it.
  put(template, 'skills/two/SKILL.md', 'new');
  seedTemplateExtras(template, agent);
  expect(readFileSync(join(agent, 'guide.md'), 'utf8')).toBe('mine');
  expect(existsSync(join(agent, 'skills/two'))).toBe(false);
});

test('a link whose target is away is there all the same', () => {
  put(template, 'guide.md', 'guide');
  symlinkSync('/away/guide.md', join(agent, 'guide.md'));
  expect(hasStarterTemplateExtras(template, agent)).toBe(true);
  seedTemplateExtras(template, agent);
  expect(readlinkSync(join(agent, 'guide.md'))).toBe('/away/guide.md');
});

test('only skills that the user left as they came are retired, once a version', () => {
  put(agent, 'skills/plain/SKILL.md', 'abc');
  put(agent, 'skills/edited/SKILL.md', 'abc and mine');
  put(agent, 'skills/linked/SKILL.md', 'abc');
  // A link inside the folder leaves it without a fingerprint, so the skill counts as changed
  // although its SKILL.md is the same.
  symlinkSync('SKILL.md', join(agent, 'skills/linked/again'));
  const known = skillFingerprint(join(agent, 'skills/plain'))!;
  expect(known).toBe('84446b9076fb4dfd0f8ffa766c7e2f311e705654a81759fa84609f994b47d710');
  const skills = { plain: [known], edited: [known], linked: [known], gone: [known] };
  // A version needs three numbers. With "1.2" the manifest is refused, the error is caught, and no
  // skill is moved.
  put(template, 'skill-retirements.json', JSON.stringify({ version: '1.2', skills }));
  seedTemplateExtras(template, agent);
  expect(existsSync(join(agent, 'skills/plain'))).toBe(true);

  put(template, 'skill-retirements.json', JSON.stringify({ version: '1.2.0', skills }));
  seedTemplateExtras(template, agent);
  const backup = join(agent, '.starter-skill-backups/1.2.0');
  expect(JSON.parse(readFileSync(join(backup, 'completed.json'), 'utf8'))).toEqual({
    plain: 'archived',
    edited: 'preserved',
    linked: 'preserved',
    gone: 'absent',
  });
  expect(existsSync(join(backup, 'plain/SKILL.md'))).toBe(true);
  // The skill matches its known fingerprint again, but completed.json exists for 1.2.0, so the
  // second run stops before it looks at any skill.
  put(agent, 'skills/plain/SKILL.md', 'abc');
  seedTemplateExtras(template, agent);
  expect(existsSync(join(agent, 'skills/plain'))).toBe(true);
});
