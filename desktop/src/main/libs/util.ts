/** Session titles, and the environment in which local command-line tools are found. */
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import { removeReminderTags } from '../../shared/format';

const NEW_SESSION = 'New Session';
const MAX_TITLE = 50;
const OPENERS = ['please ', 'can you ', 'i want to ', 'help me ', 'i need to '];

/** A short title from what the user asked: usually the request stands in the last sentence. */
export async function generateSessionTitle(prompt?: string | null): Promise<string> {
  const text = removeReminderTags(prompt ?? '')
    .replace(/^Received [\s\S]+? from your previous AgentMessaging [\s\S]+?\.\s*/, '')
    .replace(/^\[[^\]\n]*\]\s*/gm, '')
    .trim();
  const sentences = text
    .split(/(?<=[.!?])\s+|[\r\n]+/)
    .map((sentence) => sentence.trim())
    .filter(Boolean);
  let title = sentences.at(-1) ?? text;
  const opener = OPENERS.find((words) => title.toLowerCase().startsWith(words));
  if (opener) title = title.slice(opener.length);
  title = title.charAt(0).toUpperCase() + title.slice(1);
  return shorten(title) || NEW_SESSION;
}

function shorten(title: string): string {
  if (title.length <= MAX_TITLE) return title;
  const start = title.slice(0, MAX_TITLE);
  const lastSpace = start.lastIndexOf(' ');
  const cut = lastSpace > 20 ? start.slice(0, lastSpace) : start;
  // Half of a character that takes two units would show as a blot.
  return `${cut.replace(/[\uD800-\uDBFF]$/, '')}...`;
}

/** A copy of our environment in which the usual tool folders come first on the path. */
export function getEnhancedEnv(): NodeJS.ProcessEnv {
  const home = homedir();
  const folders = [
    join(home, '.kavu/bin'),
    '/usr/local/bin',
    '/opt/homebrew/bin',
    join(home, '.bun/bin'),
    join(home, '.nvm/versions/node/v20.0.0/bin'),
    join(home, '.nvm/versions/node/v22.0.0/bin'),
    join(home, '.nvm/versions/node/v18.0.0/bin'),
    join(home, '.volta/bin'),
    join(home, '.fnm/aliases/default/bin'),
    '/usr/bin',
    '/bin',
  ];
  // Windows writes "Path"; a second spelling beside it would hide one of the two.
  const name = Object.keys(process.env).find((key) => key.toUpperCase() === 'PATH') ?? 'PATH';
  const inherited = process.env[name];
  return { ...process.env, [name]: [...folders, ...(inherited ? [inherited] : [])].join(delimiter) };
}
