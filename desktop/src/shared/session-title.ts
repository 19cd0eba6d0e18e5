import { removeReminderTags } from './format';

const MAX_TITLE = 50;
const OPENERS = ['please ', 'can you ', 'i want to ', 'help me ', 'i need to '];

/** A short title from what the user asked: usually the request stands in the last sentence. Empty without words. */
export function sessionTitle(prompt: string): string {
  const text = removeReminderTags(prompt)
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
  return shorten(title.charAt(0).toUpperCase() + title.slice(1));
}

function shorten(title: string): string {
  if (title.length <= MAX_TITLE) return title;
  const start = title.slice(0, MAX_TITLE);
  const lastSpace = start.lastIndexOf(' ');
  const cut = lastSpace > 20 ? start.slice(0, lastSpace) : start;
  // Half of a character that takes two units would show as a blot.
  return `${cut.replace(/[\uD800-\uDBFF]$/, '')}...`;
}
