/** Plays a messaging account for the application that has started it. The README tells how. */
import { randomUUID } from 'node:crypto';
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { parseArgs } from 'node:util';

type Fields = Record<string, unknown>;

const PHONE_POLL_MS = 50;

const text = { type: 'string' } as const;
/**
 * parseArgs throws on an option that isn't listed, so a new flag of the starting program has to be
 * added here.
 */
const { values } = parseArgs({
  options: {
    'account-id': text,
    'auth-dir': text,
    'state-dir': text,
    provider: text,
    login: { type: 'boolean' },
  },
});
const accountId = values['account-id'] ?? '';
const folder = values['auth-dir'] ?? values['state-dir'] ?? '';
/**
 * Which folder option was given decides the kind of account, and with it the name of the
 * credentials file and whether an open status carries a jid and a name.
 */
const isWhatsApp = values['auth-dir'] !== undefined;
if (!accountId || !folder) {
  console.error('Error: --account-id and --auth-dir or --state-dir are needed');
  process.exit(1);
}
mkdirSync(folder, { recursive: true });

const credentials = join(folder, isWhatsApp ? 'creds.json' : 'session-state.json');
/**
 * The phone is played from outside: whoever does so appends one action a line here. The two files
 * below are written by this process, sent with every command received and chats with the messages
 * that history looks up.
 */
const phone = join(folder, 'phone.jsonl');
const sent = join(folder, 'sent.jsonl');
const chats = join(folder, 'chats.jsonl');

const tell = (line: Fields): void => void process.stdout.write(`${JSON.stringify(line)}\n`);
const note = (file: string, entry: Fields): void => appendFileSync(file, `${JSON.stringify(entry)}\n`);
/**
 * What follows the last line break is dropped. That is an empty string after a complete line, or
 * the beginning of a line still being written, which a later reading then finds whole.
 */
const entriesOf = (file: string): Fields[] =>
  existsSync(file)
    ? readFileSync(file, 'utf8')
        .split('\n')
        .slice(0, -1)
        .map((line) => JSON.parse(line) as Fields)
    : [];

/**
 * The file itself is the pairing, so an account stays paired when the process is started again on
 * the same folder.
 */
const isPaired = (): boolean => existsSync(credentials);
const tellOpen = (): void =>
  tell({
    type: 'status',
    status: 'open',
    ...(isWhatsApp ? { connectedJid: `${accountId}@chat.example`, connectedName: `Account ${accountId}` } : {}),
  });

/** Answers the next command, if it isn't to be carried out. */
let refusal: string | null = null;

const phoneActions: Record<string, (action: Fields) => void> = {
  // Writes the credentials first, so that the account is already paired when the open status goes
  // out.
  scan: () => {
    const state = { accountId, sdkAccountId: `sdk-${accountId}`, baseUrl: 'https://chat.example' };
    writeFileSync(credentials, JSON.stringify(state), { mode: 0o600 });
    tellOpen();
  },
  // Fields of the action come last and so replace the made-up id and timestamp. The message is
  // noted before it is told, so a history command sent in answer to it finds it.
  message: ({ do: _, ...message }) => {
    const line = { type: 'message', id: randomUUID(), timestamp: Date.now(), ...message };
    note(chats, line);
    tell(line);
  },
  refuse: ({ error }) => {
    refusal = String(error);
  },
  disconnect: ({ reason }) => tell({ type: 'status', status: 'close', reason }),
  connect: tellOpen,
  // This signal can't be caught: no handler runs and no closing status is sent, as in a real
  // crash.
  crash: () => process.kill(process.pid, 'SIGKILL'),
};

const commands: Record<string, (command: Fields) => Fields | null> = {
  reply: ({ conversationId }) => ({ type: 'reply_ok', conversationId, messageId: randomUUID() }),
  send_media: ({ conversationId }) => ({ type: 'reply_ok', conversationId, messageId: randomUUID() }),
  // Gives the newest messages of the chat, oldest first: of five with a limit of 2, the fourth and
  // the fifth.
  history: ({ chatId, limit }) => {
    const said = entriesOf(chats).filter(({ conversationId }) => conversationId === chatId);
    return { type: 'history_response', messages: said.slice(-Number(limit)) };
  },
};

createInterface({ input: process.stdin })
  .on('line', (line) => {
    const command = JSON.parse(line) as Fields;
    // Noted before anything is decided, so refused and unknown commands are in the file, too.
    note(sent, command);
    const { requestId } = command;
    // A refusal is good for one command. Cleared here, it lets the next one through.
    if (refusal !== null) {
      tell({ type: 'command_error', requestId, code: 'REFUSED', error: refusal });
      refusal = null;
      return;
    }
    // Looking for own properties keeps a type such as "toString" from finding an inherited
    // function. An unknown type gets no answer.
    const answer = Object.hasOwn(commands, String(command.type)) ? commands[String(command.type)]!(command) : null;
    if (answer) tell({ ...answer, requestId });
  })
  // Whoever has started it is gone.
  .on('close', () => process.exit(0));

// What happened on the phone while no bridge ran is over.
let seen = entriesOf(phone).length;
// Rereads the whole file each time and skips the lines already handled, so the file may only grow.
// The count goes up before the action runs, and an unknown action is counted and passed over.
setInterval(() => {
  for (const action of entriesOf(phone).slice(seen)) {
    seen += 1;
    phoneActions[String(action.do)]?.(action);
  }
}, PHONE_POLL_MS);

// A paired account is open at once. Otherwise a code with a fresh random part goes out, and the
// status stays unsaid until the phone scans or connects.
if (isPaired()) tellOpen();
else tell({ type: 'qr', data: `pair:${accountId}:${randomUUID()}` });
