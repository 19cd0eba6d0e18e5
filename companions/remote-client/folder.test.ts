/*
 * Tries `Folder` on a real directory tree: what it refuses, what it writes, lists and removes, and
 * what happens when calls overlap. The tree is built once and shared by the tests, which run in
 * order: the listing expects links that the removal test later deletes. A further file in the
 * root, or another order, changes what these two find.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { Folder } from './folder';

const base = mkdtempSync(join(tmpdir(), 'kavu-folder-'));
afterAll(() => rmSync(base, { recursive: true }));
const root = join(base, 'party');
const at = (...path: string[]) => join(root, ...path);
const bytes = (text: string) => Buffer.from(text).toString('base64');
const folder = new Folder(root);

mkdirSync(at('notes'), { recursive: true });
// Its path begins with the text of the root's path, so a check by plain prefix would take
// `../party-secret/x` for something inside.
mkdirSync(join(base, 'party-secret'));
writeFileSync(join(base, 'secret.txt'), 'secret');
writeFileSync(at('run.sh'), 'old');
// Set by chmod, since the umask can strip bits from a mode given at creation.
chmodSync(at('run.sh'), 0o775);
symlinkSync(join(base, 'secret.txt'), at('out.txt'));
symlinkSync(join(base, 'party-secret'), at('out'));
symlinkSync(join(base, 'nowhere.txt'), at('dangling'));
symlinkSync(at('notes'), at('same'));

/**
 * Two of these lead out by a path and the others by links. Writing through `dangling` could create
 * `nowhere.txt` outside, though reading it finds nothing.
 */
const OUTSIDE = [
  '../secret.txt',
  join(base, 'secret.txt'),
  'out.txt',
  'out/new.txt',
  'out/a/b.txt',
  'dangling',
  '../party-secret/x',
];

/**
 * Compares names as well as text, since a stray new file outside would leave `secret.txt` as it
 * was.
 */
function expectOutsideUntouched(): void {
  expect(readFileSync(join(base, 'secret.txt'), 'utf8')).toBe('secret');
  expect([readdirSync(join(base, 'party-secret')), readdirSync(base)]).toEqual([
    [],
    ['party', 'party-secret', 'secret.txt'],
  ]);
}

test.each(OUTSIDE)('nothing outside is read or written: %s', async (path) => {
  const acts = [folder.read(path), folder.write(path, bytes('x'), true), folder.edit(path, 'secret', 'x')];
  for (const outcome of await Promise.allSettled(acts)) expect(outcome.status).toBe('rejected');
  expectOutsideUntouched();
});

test('files are written whole and keep their rights; links that stay inside work', async () => {
  await folder.write('run.sh', bytes('new'));
  expect([readFileSync(at('run.sh'), 'utf8'), statSync(at('run.sh')).mode & 0o777]).toEqual(['new', 0o775]);
  await folder.write('same/deep/plan.md', bytes('Call Ana\nCall Kim\n'), true);
  expect(readFileSync(at('notes/deep/plan.md'), 'utf8')).toBe('Call Ana\nCall Kim\n');
  await folder.edit(at('notes/deep/plan.md'), 'Ana', 'Mia');
  expect((await folder.read('notes/deep/plan.md')).place).toBe(at('notes/deep/plan.md'));
  expect(readFileSync(at('notes/deep/plan.md'), 'utf8')).toBe('Call Mia\nCall Kim\n');
  // `Call` begins both lines, so the edit could mean either and is refused.
  await expect(folder.edit('notes/deep/plan.md', 'Call', 'x')).rejects.toThrow('more than once');
  await expect(folder.write('notes', bytes('x'))).rejects.toThrow('"notes" is a folder');
  await expect(folder.run('rm -r .')).rejects.toThrow('does not run');
  const listed = await folder.list('.');
  expect(listed.map(({ name, type }) => `${name} ${type}`).sort()).toEqual([
    'dangling file',
    'notes directory',
    'out directory',
    'out.txt file',
    'run.sh file',
    'same directory',
  ]);
});

test('what is removed is gone with all that is in it, but nothing outside, nor what a link leads to', async () => {
  mkdirSync(at('skills/lists'), { recursive: true });
  writeFileSync(at('skills/lists/SKILL.md'), '');
  for (const path of [...OUTSIDE, '.', '..', 'skills/..', 'skills/lists', 'same', 'gone/file']) {
    // Refusals are swallowed because the tree afterwards is what counts. `out.txt`, `dangling` and
    // `same` go as links, while `out` stays because just paths below it were tried.
    await folder.remove(path).catch(() => undefined);
  }
  expectOutsideUntouched();
  expect(readdirSync(root).sort()).toEqual(['notes', 'out', 'run.sh', 'skills']);
  expect(readdirSync(at('skills'))).toEqual([]);
});

test('changes to one file that come at the same time all stand in it, and each writes it whole', async () => {
  writeFileSync(at('list.txt'), 'Ana, Kim, Mia');
  // Three spellings of one file. Edits that overlapped would start from the same old text, and the
  // last to write would wipe out the others.
  await Promise.all([
    folder.edit('list.txt', 'Ana', '1'),
    folder.edit(at('list.txt'), 'Kim', '2'),
    folder.edit('notes/../list.txt', 'Mia', '3'),
  ]);
  expect(readFileSync(at('list.txt'), 'utf8')).toBe('1, 2, 3');
  // File systems commonly allow names of 255 bytes, so 250 leaves little room for a suffix on a
  // temporary name.
  const long = 'n'.repeat(250);
  await Promise.all([folder.write(long, bytes('x'.repeat(1_000_000))), folder.write(long, bytes('last'))]);
  expect(readFileSync(at(long), 'utf8')).toBe('last');
});

test('a file in another encoding is not changed, since its other letters would be lost', async () => {
  // In Latin-1 `é` is the single byte E9, which is not valid UTF-8 before a comma. Decoding and
  // writing back would replace it, though the edit touches just the `3`.
  const latin = Buffer.from('Café, 3 Euro', 'latin1');
  writeFileSync(at('menu.txt'), latin);
  await expect(folder.edit('menu.txt', '3', '4')).rejects.toThrow('"menu.txt" is not a text in UTF-8.');
  expect(readFileSync(at('menu.txt'))).toEqual(latin);
});

test('a folder is listed also while files in it come and go', async () => {
  const write = (index: number) => folder.write(`notes/${index}.txt`, bytes('x'));
  const list = async () => {
    for (let count = 0; count < 50; count++) await folder.list('notes');
  };
  await Promise.all([list(), list(), ...Array.from({ length: 200 }, (_, index) => write(index))]);
  // The pattern leaves out `deep`, the folder that an earlier test made in `notes`.
  expect((await folder.list('notes')).filter(({ name }) => /^\d+\.txt$/.test(name))).toHaveLength(200);
});
