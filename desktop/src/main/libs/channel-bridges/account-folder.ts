/** Where a messaging account's sign-in lies on this computer. */
import { existsSync, readFileSync } from 'node:fs';
import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { app } from '../../../platform';
import { writeFileAtomicallySync } from '../files';

/** Names the user who has paired the account. */
const OWNER_FILE = 'kavu-user';
/** Holds the folders of the computer's other users. */
const OTHERS = 'users';

/**
 * The account's name comes from outside and must stay one folder. Another user of this computer may have an account of
 * the same name, and must not get into this one's chats.
 */
export function accountFolder(channel: string, accountId: string, userId: string): string {
  if (!accountId || accountId === '.' || accountId === '..' || /[/\\\0]/.test(accountId)) {
    throw new Error(`Invalid account id: ${accountId}`);
  }
  const folder = join(app.userDataFolder, channel, accountId);
  const owner = join(folder, OWNER_FILE);
  return !existsSync(owner) || readFileSync(owner, 'utf8') === userId ? folder : join(folder, OTHERS, userId);
}

export async function openAccountFolder(channel: string, accountId: string, userId: string): Promise<string> {
  const folder = accountFolder(channel, accountId, userId);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  writeFileAtomicallySync(join(folder, OWNER_FILE), userId);
  return folder;
}

/** Nothing is left by which a program could get into the account's chats. Other users keep theirs. */
export async function forgetSignIn(channel: string, accountId: string, userId: string): Promise<void> {
  const folder = accountFolder(channel, accountId, userId);
  const names = existsSync(folder) ? await readdir(folder) : [];
  for (const name of names) {
    if (![OWNER_FILE, OTHERS].includes(name)) await rm(join(folder, name), { recursive: true, force: true });
  }
}
