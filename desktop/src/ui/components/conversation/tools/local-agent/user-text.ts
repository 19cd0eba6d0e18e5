/**
 * What the user wrote, without what a local agent's own program wraps around it: reminders, outputs of commands, notes
 * of the editor, whole instructions of skills.
 */

/** In the order in which they are removed. */
export const TRANSCRIPT_SYSTEM_TAGS = [
  'system-reminder',
  'local-command-caveat',
  'local-command-stdout',
  'local-command-stderr',
  'command-name',
  'command-message',
  'user-prompt-submit-hook',
  'ide_selection',
  'ide_context',
  'ide_opened_file',
  'cursor_context',
  'attached_files',
  'repo_context',
  'task-notification',
] as const;

const SKILL_PROMPT_MARKERS = [
  'Base directory for this skill:',
  '<HARD-GATE>',
  '## Checklist',
  '## Process Flow',
  '## Key Principles',
  'digraph brainstorming',
  'You MUST create a task for each',
];

const blockOf = (tag: string): RegExp => new RegExp(`<${tag}>([\\s\\S]*?)</${tag}>`, 'g');
const textIn = (text: string, tag: string): string => blockOf(tag).exec(text)?.[1]?.trim() ?? '';
const without = (text: string, tag: string): string => text.replace(blockOf(tag), '');

/** The text beside the tags, followed by the arguments of a command. */
export function stripTranscriptTags(text: string): string {
  const commandArguments = textIn(text, 'command-args');
  const rest = ['command-args', ...TRANSCRIPT_SYSTEM_TAGS].reduce(without, text).trim();
  if (!rest) return commandArguments;
  return commandArguments && commandArguments !== rest ? `${rest}\n${commandArguments}` : rest;
}

export const isSkillPrompt = (text: string): boolean =>
  SKILL_PROMPT_MARKERS.some((marker) => text.includes(marker)) || (text.length > 2000 && text.split('## ').length > 3);

export function isTranscriptNoise(text: string): boolean {
  const words = stripTranscriptTags(text);
  return (
    /^(ready\.?)?$/i.test(words) ||
    words.includes('Tell your human partner that this command is deprecated') ||
    words.startsWith('Read the output file to retrieve the result:') ||
    /^(opus|sonnet|haiku|claude)(\[.*\])?$/i.test(words)
  );
}

/** Empty where the message is not to be shown. */
export function cleanTranscriptUserText(text: string): string {
  if (isSkillPrompt(text)) return '';
  // A switch of the model alone leaves no line.
  const own = textIn(text, 'command-name') === '/model' ? without(text, 'command-args') : text;
  return isTranscriptNoise(own) ? '' : stripTranscriptTags(own);
}
