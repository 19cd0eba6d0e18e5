/** What a tool call is about, in a few words beside its name. */
import { reportHandled } from '../../../../shared/report-handled';
import { type Fields, recordsOf } from '../../../../shared/values';
import { redactSecrets, redactUrlPassword } from '../../../lib/redact';
import { formatQuotedField, onOneLine, truncateText } from './text';
import { asRecord, textMember, trimmedMember } from './values';

type Summary = string | undefined;
/**
 * The display data matters to ChannelMessaging alone; the other summaries read just the input.
 */
type Summarize = (input: Fields, display?: Fields) => Summary;

/**
 * Missing and empty parts leave no stray separator, and nothing at all gives undefined rather than
 * an empty string.
 */
const joined = (separator: string, ...parts: Summary[]): Summary => parts.filter(Boolean).join(separator) || undefined;

const member =
  (name: string, length = Number.POSITIVE_INFINITY): Summarize =>
  (input) => {
    const text = textMember(input, name);
    return text && truncateText(text, length);
  };

const pair =
  (separator: string, first: string, second: string): Summarize =>
  (input) =>
    joined(separator, textMember(input, first), textMember(input, second));

const summarizeChannelMessagingInput: Summarize = (input, display) => {
  const channel = trimmedMember(input, 'channel');
  if (!channel) return undefined;
  const action = trimmedMember(input, 'action');
  // Only sending names a recipient; reading from slack gives 'read:slack' even when 'to' is set.
  if (action && action !== 'send') return `${action}:${channel}`;
  // A readable label goes before the raw id, and the account is named only if there is neither.
  const recipient =
    trimmedMember(display, 'recipient_label') ?? trimmedMember(input, 'to') ?? trimmedMember(input, 'account_id');
  return joined(':', channel, recipient);
};

const summarizeBashCommand: Summarize = (input) => {
  const command = onOneLine(textMember(input, 'command') ?? '');
  const words = command.split(' ');
  // Up to two words are shown as they are, cut at 72 characters. 'npm run build && npm test' has
  // more and becomes 'npm run *', which leaves the rest out.
  return words.length > 2 ? `${words[0]} ${words[1]} *` : truncateText(command, 72) || undefined;
};

/**
 * Which fields each action shows, and how much of each. A Map finds nothing for an action called
 * 'constructor', where a plain object would hand out an inherited member.
 */
const LOCAL_AGENT_FIELDS = new Map<string, [name: string, length: number][]>([
  [
    'start',
    [
      ['agent', 32],
      ['task', 72],
    ],
  ],
  ['send', [['message', 72]]],
  ['respond_permission', [['option_id', 48]]],
]);

const summarizeLocalAgentInput: Summarize = (input) => {
  const action = trimmedMember(input, 'action');
  if (!action) return undefined;
  const fields: [string, number][] = [['action', 32], ...(LOCAL_AGENT_FIELDS.get(action) ?? [])];
  // Fields without text drop out here, which the non-null assertion in the next step relies on. A
  // message given with 'start' is not listed for it and stays out.
  return fields
    .filter(([name]) => trimmedMember(input, name))
    .map(([name, length]) => formatQuotedField(name, textMember(input, name)!, length))
    .join(', ');
};

const summarizePattern: Summarize = (input) => {
  const pattern = textMember(input, 'pattern');
  const path = textMember(input, 'path');
  // A path without a pattern gives no summary.
  return pattern && `pattern: "${pattern}"${path ? `, path: "${path}"` : ''}`;
};

export function summarizeTodoItems(items: unknown): Summary {
  const records = recordsOf(items);
  const count = { pending: 0, 'in progress': 0, completed: 0 };
  for (const { status } of records) {
    // Every status but these two counts as pending, also a missing or unknown one, so the counts
    // add up to the number of records.
    count[status === 'completed' ? 'completed' : status === 'in_progress' ? 'in progress' : 'pending'] += 1;
  }
  const counts = Object.entries(count).map(([label, number]) => (number ? `${number} ${label}` : undefined));
  const subjects = records.map((record) => textMember(record, 'subject')).filter((subject) => subject !== undefined);
  const first = subjects.slice(0, 2).map((subject) => truncateText(subject, 36));
  return joined(' · ', joined(', ', ...counts), joined('; ', ...first));
}

const summarizeSchedulerInput: Summarize = (input) => {
  const action = textMember(input, 'action');
  return joined(':', action, action === 'add' ? textMember(asRecord(input.args), 'agent_id') : undefined);
};

const summarizeSkill: Summarize = (input) => {
  const skill = textMember(input, 'skill');
  const prompt = textMember(input, 'prompt');
  // Beside a skill's name the prompt gets 30 characters, alone 50.
  return joined(': ', skill, prompt && truncateText(prompt, skill ? 30 : 50));
};

const summarizeWebFetchInput: Summarize = (input) => {
  const url = textMember(input, 'url');
  if (!url) return undefined;
  try {
    return `domain:${new URL(url).hostname}`;
  } catch (error) {
    reportHandled(error);
    return url;
  }
};

/**
 * How many words from the start name the action and its target: 'UPDATE guests' needs two, 'insert
 * into guests' three.
 */
const KEPT_SQL_WORDS: Record<string, number> = {
  INSERT: 3,
  DELETE: 3,
  UPDATE: 2,
  CREATE: 4,
  ALTER: 4,
  DROP: 4,
  TRUNCATE: 4,
  GRANT: 4,
  REVOKE: 4,
};

/** What a statement does and to what; its values stay out. */
export function shortenSqlStatement(query: string): string {
  const statement = onOneLine(query);
  const words = statement.split(' ');
  // Splitting an empty text still gives one empty word, so words[0] exists.
  const kept = KEPT_SQL_WORDS[words[0]!.toUpperCase()];
  return kept ? words.slice(0, kept).join(' ') : truncateText(statement, 48);
}

const summarizeSqlInput: Summarize = (input) => {
  const statement = shortenSqlStatement(textMember(input, 'query') ?? '');
  if (!statement) return undefined;
  const uri = textMember(input, 'uri');
  // The password goes before the cut, as the cut could take away the '@' that marks where it ends.
  return joined(' · ', uri ? truncateText(redactUrlPassword(uri), 36) : textMember(input, 'workspace'), statement);
};

const summarizeMcpInput: Summarize = (input) => {
  const target = pair(' / ', 'server', 'tool')(input);
  return target && joined(' · ', target, textMember(input, 'workspace'));
};

/** What is looked up in files' and conversations' past. */
const summarizeHistoryToolInput =
  (name: string): Summarize =>
  (input) =>
    truncateText(onOneLine(textMember(input, name) ?? ''), 72) || undefined;

const summarizeMembers: Summarize = (input) => {
  const members = Object.entries(input).map(([name, value]) => {
    // The name is handed over with the value, and hiding comes before the cut, so it works on the
    // whole value.
    const shown = redactSecrets(value, name);
    // JSON.stringify gives undefined for an undefined value, which String turns into text that can
    // be cut.
    return `${name}: ${truncateText(typeof shown === 'string' ? shown : String(JSON.stringify(shown)), 60)}`;
  });
  return truncateText(members.join(', '), 200) || undefined;
};

const SUMMARIES = new Map<string, Summarize>(
  Object.entries({
    // An entry that gives nothing keeps the call from falling through to summarizeMembers, which
    // would list its input.
    AskUserQuestion: () => undefined,
    ChannelMessaging: summarizeChannelMessagingInput,
    AgentMessaging: pair(':', 'to', 'action'),
    Bash: summarizeBashCommand,
    LocalAgent: summarizeLocalAgentInput,
    Read: member('path'),
    Edit: member('path'),
    Glob: summarizePattern,
    Grep: summarizePattern,
    Grag: (input) => {
      const query = textMember(input, 'query');
      return query && `query: "${truncateText(query, 50)}"`;
    },
    Task: member('description'),
    TodoWrite: (input) => summarizeTodoItems(input.items),
    SetDefaultWorkspace: member('workspace'),
    Scheduler: summarizeSchedulerInput,
    Skill: summarizeSkill,
    WebFetch: summarizeWebFetchInput,
    WebSearch: member('query', 80),
    SQL: summarizeSqlInput,
    KillShell: member('task_id'),
    TaskOutput: (input) => {
      const id = textMember(input, 'task_id');
      return id && input.block === false ? `${id} · non-blocking` : id;
    },
    CompressContext: (input) => truncateText(textMember(input, 'preserve') ?? 'preserve key context', 72),
    MCP: summarizeMcpInput,
    UIControl: pair(' · ', 'action', 'scope'),
    UIPanel: pair(' · ', 'action', 'tab_name'),
    Git: summarizeHistoryToolInput('query'),
    GetChangeContext: summarizeHistoryToolInput('commit'),
    GetMessage: summarizeHistoryToolInput('message_id'),
    GrepMessages: summarizeHistoryToolInput('pattern'),
    Sqlite: summarizeHistoryToolInput('query'),
  } satisfies Record<string, Summarize>),
);

export function summarizeToolInput(toolName: string, input: unknown, display?: unknown): Summary {
  const record = asRecord(input);
  // CompressContext has a text even without input; for other tools no record means no summary.
  if (!record && toolName !== 'CompressContext') return undefined;
  return (SUMMARIES.get(toolName) ?? summarizeMembers)(record ?? {}, asRecord(display));
}
