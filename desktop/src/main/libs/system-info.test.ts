/*
 * Checks the machine's identity and hardware facts against real files in a throwaway home folder.
 * Each test starts with an empty home, set through HOME and USERPROFILE, and with a fresh module
 * registry, because the module under test remembers its result in a variable. It is therefore
 * imported inside the tests, after the environment is in place. The hardware test hands in its own
 * reader and model table instead.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

vi.mock('../../platform', () => ({ app: {} }));

let home: string;
const record = () => join(home, '.kavu', 'machine.json');

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'kavu-home-'));
  vi.stubEnv('HOME', home);
  vi.stubEnv('USERPROFILE', home);
  vi.resetModules();
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

test('the machine keeps its id, and its record is written only when something changed', async () => {
  const first = (await import('./system-info')).getOrCreateSystemInfo();
  expect(first.machine_name).toBe(`${hostname()}-${first.machine_id.slice(0, 6)}`);
  expect(readdirSync(join(home, '.kavu'))).toEqual(['machine.json']);

  const written = statSync(record()).mtimeMs;
  // A fresh module has to read the record from disk again, as a new run would, instead of giving
  // back the remembered object.
  vi.resetModules();
  expect((await import('./system-info')).getOrCreateSystemInfo()).toEqual(first);
  expect(statSync(record()).mtimeMs).toBe(written);

  // The foreign field has to survive the update, while the outdated hostname gives way to the
  // current one.
  writeFileSync(record(), JSON.stringify({ other: 'kept', ...first, hostname: 'old-name' }));
  vi.resetModules();
  (await import('./system-info')).getMachineId();
  expect(JSON.parse(readFileSync(record(), 'utf8'))).toEqual({ other: 'kept', ...first });
});

test.each([
  ['a record that is no JSON', () => writeFileSync(record(), '{"machine_id'), 'KAVU_MACHINE_IDENTITY_INVALID'],
  ['a record without an id', () => writeFileSync(record(), '{"machine_id":" "}'), 'KAVU_MACHINE_IDENTITY_INVALID'],
  ['a record that cannot be read', () => mkdirSync(record()), 'KAVU_MACHINE_IDENTITY_READ_FAILED'],
])('%s is never replaced by a new identity', async (_, damage, code) => {
  // The folder must exist first, since the damage functions write straight into it.
  mkdirSync(join(home, '.kavu'));
  damage();
  const { getMachineId } = await import('./system-info');
  expect(getMachineId).toThrow(expect.objectContaining({ code }));
});

test('a home that takes no file is told as such', async () => {
  // A plain file stands where the folder should be, so no record can be stored beneath it.
  writeFileSync(join(home, '.kavu'), '');
  const { getMachineId } = await import('./system-info');
  expect(getMachineId).toThrow(expect.objectContaining({ code: 'KAVU_MACHINE_IDENTITY_WRITE_FAILED' }));
});

test('a Mac is told by its model, asked of the system only once', async () => {
  const { collectSafeHardwareInfo } = await import('./system-info');
  const models = { 'Mac14,2': { model: 'MacBook Air', size: '13-inch', year: '2022' } };
  const read = vi.fn((name: string) => (name === 'hw.model' ? 'Mac14,2' : 'Apple M2'));
  const info = collectSafeHardwareInfo({}, 'desk-1a2b3c', read, models);
  expect(info).toEqual({
    model_identifier: 'Mac14,2',
    device_chip: 'Apple M2',
    device_model: 'MacBook Air',
    device_size: '13-inch',
    device_year: '2022',
    device_display_name: 'MacBook Air (13-inch, 2022, desk-1a2b3c)',
  });
  // Forgets the calls of the first round, so that the last check counts the second alone.
  read.mockClear();
  // With an empty table the model fields are missing although the stored record holds them: they
  // are looked up anew, not copied.
  expect(collectSafeHardwareInfo(info, 'desk-1a2b3c', read, {})).toEqual({
    model_identifier: 'Mac14,2',
    device_chip: 'Apple M2',
  });
  expect(read).not.toHaveBeenCalled();
});
