/*
 * Follows one settings file through changes, reopening and damage, checking what is on disk after
 * each call.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { openSettingsFile } from './settings-file';

it('keeps values on disk at once, and takes a damaged file for an empty one', () => {
  const folder = mkdtempSync(join(tmpdir(), 'kavu-settings-'));
  const file = openSettingsFile('startup-ui', folder);
  const list = ['a'];
  file.set('list', list);
  // Altered after `set`, so the file and later reads show whether a copy was taken.
  list.push('changed later');
  file.set('gone', 1);
  file.delete('gone');
  expect(JSON.parse(readFileSync(file.path, 'utf8'))).toEqual({ list: ['a'] });
  expect(openSettingsFile('startup-ui', folder).get('list')).toEqual(['a']);
  // The temporary file of each write must be gone.
  expect(readdirSync(folder)).toEqual(['startup-ui.json']);

  // JSON that breaks off midway, as after an interrupted write.
  writeFileSync(file.path, '{"list": [');
  const damaged = openSettingsFile('startup-ui', folder);
  expect(damaged.get('list')).toBeUndefined();
  damaged.set('next', true);
  expect(openSettingsFile('startup-ui', folder).get('next')).toBe(true);
  rmSync(folder, { recursive: true });
});
