import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { writeFileAtomically, writeFileAtomicallySync } from './files';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kavu-files-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test('writers of one file take turns, and what a killed run left behind is no hindrance', async () => {
  const target = join(folder, 'state.json');
  writeFileSync(`${target}.tmp`, 'half');
  const texts = Array.from({ length: 20 }, (_, index) => `${index}`.repeat(1000));
  await Promise.all(texts.map((text) => writeFileAtomically(target, text)));
  expect(readFileSync(target, 'utf8')).toBe(texts.at(-1));
  expect(readdirSync(folder)).toEqual(['state.json']);
});

test('a failed write leaves nothing beside the target', async () => {
  // A folder cannot be replaced by a file.
  const target = join(folder, 'new', 'state.json');
  writeFileAtomicallySync(join(target, 'inside'), 'kept');
  await expect(writeFileAtomically(target, 'text')).rejects.toThrow();
  expect(() => writeFileAtomicallySync(target, 'text')).toThrow();
  expect(readdirSync(join(folder, 'new'))).toEqual(['state.json']);
  expect(readFileSync(join(target, 'inside'), 'utf8')).toBe('kept');
});
