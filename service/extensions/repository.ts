/** Fetches skills and plugins from Git repositories. They are read, never run. */
import { execFile } from 'node:child_process';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join, relative, resolve } from 'node:path';
import { promisify } from 'node:util';
import { refuse } from '../answers';
import { type Files, type Plugin, readPlugin, readSkill, type Skill } from './package';

/**
 * Given to `execFile` as its timeout: when it runs out, Git is killed and `download` reports that
 * it did not answer in time.
 */
const LIMIT_MS = 60_000;

export type Fetched = { kind: 'skill'; content: Skill } | { kind: 'plugin'; content: Plugin };

export async function fetchPackage(kind: Fetched['kind'], address: string, subfolder: string): Promise<Fetched> {
  // Comes before the temporary folder is made, so a text such as `--upload-pack=…` is refused with
  // nothing to clean up.
  if (!/^(https?|file):\/\//.test(address)) refuse(422, 'Give the address of a Git repository.');
  const clone = await mkdtemp(join(tmpdir(), 'kavu-install-'));
  try {
    await download(address, clone);
    // `resolve` works out the `..` parts first. `desk` stays `desk`, while `../..` still begins
    // with `..` afterwards and is refused.
    if (relative(clone, resolve(clone, subfolder)).startsWith('..')) {
      refuse(422, 'The subdirectory must lie in the repository.');
    }
    // Only a fallback for content that doesn't name itself. The subfolder `desk` gives `desk`;
    // without one, an address ending in `/tools.git/` gives `tools`.
    const name = basename(subfolder || address.replace(/\/+$/, '')).replace(/\.git$/, '');
    const missing = kind === 'skill' ? 'no SKILL.md' : 'no plugin';
    const content = await (kind === 'skill' ? readSkill : readPlugin)(filesIn(clone), subfolder, name);
    if (!content) refuse(422, `There is ${missing} in this folder of the repository.`);
    return { kind, content } as Fetched;
  } finally {
    // Runs after a refusal as well, so no clone is left behind.
    await rm(clone, { recursive: true, force: true });
  }
}

const filesIn = (folder: string): Files => ({
  async list(path) {
    const entries = await readdir(join(folder, path), { withFileTypes: true });
    return entries.map((entry) => ({ name: entry.name, type: entry.isDirectory() ? 'directory' : 'file' }));
  },
  read: async (path) => ({ bytes: await readFile(join(folder, path)) }),
});

async function download(address: string, folder: string): Promise<void> {
  // Links stay plain files, so that nothing outside the repository is read through them.
  const settings = ['-c', 'core.symlinks=false', '-c', 'core.hooksPath=/dev/null'];
  // With prompts off, Git fails at once when a repository wants a password, instead of waiting for
  // input until the timeout.
  const env = { ...process.env, GIT_TERMINAL_PROMPT: '0', GIT_ALLOW_PROTOCOL: 'https:http:file' };
  try {
    // `--` ends the options, so the address is taken as an address. A depth of 1 fetches just the
    // newest commit.
    await promisify(execFile)('git', [...settings, 'clone', '--quiet', '--depth', '1', '--', address, folder], {
      env,
      timeout: LIMIT_MS,
    });
  } catch (error) {
    // `killed` is asked first, because a Git that was stopped may have printed nothing useful.
    const { stderr = '', killed, code } = error as { stderr?: string; killed?: boolean; code?: unknown };
    const said = /^(?:fatal|error): (.*)$/m.exec(stderr)?.[1] ?? 'it could not be read';
    const reason = killed ? 'it did not answer in time' : code === 'ENOENT' ? 'Git is not installed here' : said;
    refuse(422, `The repository could not be fetched: ${reason}`);
  }
}

/** An address as it may be shown and kept: without a name and password that came in it. */
export function openAddress(address: string): string {
  if (!URL.canParse(address)) return address;
  const url = new URL(address);
  // Returns the text untouched, as `href` could spell the same address differently.
  if (!url.username && !url.password) return address;
  url.username = '';
  url.password = '';
  return url.href;
}
