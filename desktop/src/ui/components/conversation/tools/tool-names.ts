/**
 * Gives some tools a plainer label, matched by exact name; others, such as `Bash`, keep their own.
 * Three tools share `Search`, so a label can't be traced back to one tool.
 */
const DISPLAY_NAMES = new Map([
  ['Glob', 'Search'],
  ['Grep', 'Search'],
  ['Grag', 'Search'],
  ['AskUserQuestion', 'Question for you'],
  ['TodoWrite', 'Update to-do list'],
  ['SetDefaultWorkspace', 'Switch project'],
  ['Scheduler', 'Schedule task'],
  ['SQL', 'Run SQL'],
  ['UIControl', 'Control UI'],
  ['UIPanel', 'Update panel'],
  ['GetChangeContext', 'Load change context'],
  ['GetMessage', 'Open message'],
  ['GrepMessages', 'Search messages'],
  ['Sqlite', 'Query local history'],
]);

/** A tool's name in plain words. */
export const toolDisplayName = (toolName: string): string => DISPLAY_NAMES.get(toolName) ?? toolName;
