/**
 * Runs a messaging network's bridge: a program for each account, which signs in there, tells what arrives and sends
 * what it is given. Both sides speak in lines of JSON. What the networks differ in, each brings along.
 */
import type { ChildProcess } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { app } from '../../../platform';
import { keyedQueue } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
import type { ChannelBridgeState, ChannelBridgeStatus } from '../../../shared/types';
import { asPlainObject, type Fields } from '../../../shared/values';
import { pushToMainWindow } from '../../main-window';
import { enabledBridgeAccounts } from '../agent-store';
import { getSafeUserId } from '../auth';
import { inBackground } from '../background';
import { isChildRunning, readChildLines, startChildProgram, writeChildLine } from '../child-program';
import { terminatePid } from '../process-end';
import { isRecordedProgram, openProcessFile, type ProcessRecord } from '../process-file';
import { getScriptHostSpawnConfig, productScript } from '../script-host-runtime';
import { accountFolder, forgetSignIn, openAccountFolder } from './account-folder';
import { type InboundMessage, relayInboundMessage } from './relay';
import { keepMessage, waitingMessages } from './waiting-messages';

export type BridgeChannel = 'wechat' | 'whatsapp';

/** Before a bridge that has ended by itself comes back; the longer, the more often it does so at once. */
const PAUSES_MS = [2000, 10_000, 60_000, 300_000];
const STEADY_MS = 60_000;
/** For so long the people in its chats wait for an answer. */
const BACK_MS = 3 * 60_000;
const BACK_POLL_MS = 200;

export interface RunningBridge extends Omit<ChannelBridgeStatus, 'pid'> {
  process: ChildProcess;
  startedAt: number;
  /** Whose account it serves. */
  userId: string;
}

type Details = Pick<RunningBridge, 'error' | 'connectedJid' | 'connectedName'>;

export interface ChannelKind {
  channel: BridgeChannel;
  /** What its program is given besides the account; `folder` holds the account's sign-in. */
  start: (folder: string, accountId: string) => { args: string[]; env?: Record<string, string> };
  missing: (script: string) => string;
  /** Whether the account was paired on this computer, so that it can come back by itself. */
  isPaired: (folder: string, accountId: string) => boolean;
  /** Everything that the bridge tells but messages. */
  onLine: (line: Fields, bridge: RunningBridge) => void;
  toInbound: (message: Fields, accountId: string) => InboundMessage;
  /** Why a command was not answered. */
  failures: Record<'notRunning' | 'noInput' | 'exited' | 'failed' | 'shutDown', (accountId: string) => string>;
}

export interface BridgeCommand extends Fields {
  requestId: string;
}

interface PendingBridgeRequest {
  accountId: string;
  complete: (result: Fields) => void;
  fail: (error: Error) => void;
}

interface TrackedBridgeRecord extends ProcessRecord {
  accountId: string;
  startedAt: number;
}

async function signedInUser(): Promise<string> {
  const userId = await getSafeUserId();
  if (!userId) throw new Error('Sign in to use messaging accounts.');
  return userId;
}

export class ChannelBridges {
  private readonly running = new Map<string, RunningBridge>();
  /** Those that we end ourselves. */
  private readonly ending = new WeakSet<RunningBridge>();
  private readonly pending = new Map<string, PendingBridgeRequest>();
  private readonly inTurn = keyedQueue<string>();
  /** The accounts whose bridge has ended by itself, with how often in a row. */
  private readonly fallen = new Map<string, number>();
  private readonly offline = { at: 0 };
  private readonly tracked;
  private readonly name;
  /** Ends with the user: what was begun in an earlier one is no longer wanted. */
  private era = {};

  constructor(private readonly kind: ChannelKind) {
    this.name = `${kind.channel}-bridge`;
    this.tracked = openProcessFile<TrackedBridgeRecord>({
      name: `${this.name}s.json`,
      tag: `[${this.name}]`,
      key: 'accountId',
      isComplete: () => true,
    });
  }

  /** Starts and stops of one account take turns, so that it never has two bridges. */
  readonly start = (accountId: string): Promise<void> => {
    const { era } = this;
    return this.inTurn(accountId, () => this.startIn(era, accountId));
  };

  /** With a user, only theirs: the next one may have an account of the same name. */
  readonly stop = (accountId: string, userId?: string): Promise<void> =>
    this.inTurn(accountId, () => this.stopIn(accountId, userId));

  /** Whoever starts the user's account again has to pair it anew. */
  readonly logOut = (accountId: string, userId: string): Promise<void> =>
    this.inTurn(accountId, async () => {
      await this.stopIn(accountId, userId);
      await forgetSignIn(this.kind.channel, accountId, userId);
    });

  readonly stopAll = async (): Promise<void> => {
    console.log(`[${this.name}] Stopping all ${this.running.size} bridge(s)`);
    this.era = {};
    this.fallen.clear();
    this.failRequests('shutDown');
    await Promise.all([...this.running.values()].map((bridge) => this.end(bridge)));
  };

  readonly status = (accountId: string): ChannelBridgeStatus => {
    const bridge = this.running.get(accountId);
    if (!bridge) return { accountId, status: 'stopped' };
    const { process, userId, ...status } = bridge;
    return { ...status, pid: process.pid };
  };

  readonly isRunning = (accountId: string): boolean => this.running.has(accountId);
  readonly allStatuses = (): ChannelBridgeStatus[] => [...this.running.keys()].map(this.status);

  /** At the start: ends what an earlier run has left behind. */
  readonly cleanupOrphans = async (): Promise<void> => {
    const records = this.tracked.all();
    if (records.length === 0) return;
    const tag = `[${this.name}]`;
    console.log(`${tag} Checking ${records.length} tracked bridge(s) for orphans`);
    await Promise.all(
      records.map(async (record) => {
        const { pid, accountId } = record;
        if (!isRecordedProgram(record, this.name)) {
          return console.log(`${tag} Tracked PID ${pid} is no longer a bridge process`);
        }
        console.log(`${tag} Killing orphaned bridge ${pid} (account: ${accountId})`);
        await terminatePid(tag, pid, `orphaned bridge ${accountId}`);
      }),
    );
    this.tracked.clear();
  };

  /** The accounts that were paired here and are switched on. Never fails. */
  readonly autoStart = async (): Promise<void> => {
    const { era } = this;
    try {
      for (const accountId of await enabledBridgeAccounts(this.kind.channel)) {
        if (era !== this.era) return;
        await this.comeBack(accountId);
      }
    } catch (error) {
      reportHandled(error);
      console.error(`[${this.name}] Failed to scan for auto-start:`, error);
    }
  };

  /** Starts an account that is switched on, if it was paired here. Never fails. */
  readonly comeBack = async (accountId: string): Promise<void> => {
    const { era } = this;
    try {
      if (!this.kind.isPaired(accountFolder(this.kind.channel, accountId, await signedInUser()), accountId)) {
        return console.log(`[${this.name}] Skipping auto-start for ${accountId}: no prior session state`);
      }
      if (era !== this.era) return;
      console.log(`[${this.name}] Auto-starting bridge for account ${accountId}`);
      await this.start(accountId);
    } catch (error) {
      reportHandled(error);
      console.error(`[${this.name}] Failed to auto-start bridge for ${accountId}:`, error);
    }
  };

  /** Fails when the account has no bridge that reads. */
  write(accountId: string, command: unknown): Promise<void> {
    const child = this.running.get(accountId)?.process;
    if (!child) return Promise.reject(new Error(this.kind.failures.notRunning(accountId)));
    if (!child.stdin?.writable) return Promise.reject(new Error(this.kind.failures.noInput(accountId)));
    return writeChildLine(child, JSON.stringify(command));
  }

  /** Writes a command that nobody would repeat: it waits for a bridge that has ended by itself and comes back. */
  deliver(accountId: string, command: unknown): Promise<void> {
    const { era } = this;
    const start = performance.now();
    const isComing = () =>
      this.fallen.has(accountId) && ['stopped', 'connecting'].includes(this.status(accountId).status);
    return this.inTurn(`command ${accountId}`, async () => {
      for (;;) {
        // The next user may have an account of the same name.
        if (era !== this.era) throw new Error(this.kind.failures.shutDown(accountId));
        const isLate = performance.now() - start > BACK_MS;
        try {
          if (isLate || !isComing()) return await this.write(accountId, command);
        } catch (error) {
          // One that doesn't read any more is about to be gone, or has just gone.
          if (isLate || !(this.isRunning(accountId) || isComing())) throw error;
        }
        await pause(BACK_POLL_MS, undefined, { ref: false });
      }
    });
  }

  /** Writes a command and waits for the line that answers it. */
  request(accountId: string, command: BridgeCommand, timeoutMs: number, lateText: string): Promise<Fields> {
    const { requestId } = command;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => this.settle(requestId, new Error(lateText)), timeoutMs);
      const end =
        <Value>(act: (value: Value) => void) =>
        (value: Value) => {
          clearTimeout(timer);
          act(value);
        };
      this.pending.set(requestId, { accountId, complete: end(resolve), fail: end(reject) });
      this.write(accountId, command).catch((error) => this.settle(requestId, error));
    });
  }

  /** An answer that nobody waits for any more changes nothing. */
  settle(requestId: unknown, outcome: Fields | Error): void {
    const request = this.pending.get(String(requestId));
    this.pending.delete(String(requestId));
    if (outcome instanceof Error) request?.fail(outcome);
    else request?.complete(outcome);
  }

  /** Notes what the bridge says of itself, and tells the page. A detail without a value is forgotten. */
  report(bridge: RunningBridge, status: ChannelBridgeState, details: Details = {}): void {
    Object.assign(bridge, { status, ...details });
    this.tell(bridge.accountId, status, details);
  }

  private tell(accountId: string, status: ChannelBridgeState, details: Details = {}): void {
    pushToMainWindow(`${this.kind.channel}:status`, { accountId, status, ...details });
  }

  private async stopIn(accountId: string, userId?: string): Promise<void> {
    const bridge = this.running.get(accountId);
    if (userId !== undefined && bridge?.userId !== userId) return;
    this.fallen.delete(accountId);
    if (bridge) await this.end(bridge);
  }

  private async startIn(era: object, accountId: string): Promise<void> {
    const current = this.running.get(accountId);
    if (era !== this.era || (current && isChildRunning(current.process))) return;
    const userId = await signedInUser();
    if (era !== this.era) return;
    const script = productScript(app.isPackaged ? `${this.name}/dist/cli` : 'chat-bridge/dist/cli');
    if (!existsSync(script)) throw new Error(this.kind.missing(script));
    const folder = await openAccountFolder(this.kind.channel, accountId, userId);
    const { args, env } = this.kind.start(folder, accountId);
    const missing = `Bundled helper runtime or ${this.name} CLI not found at ${script}`;
    console.log(`[${this.name}] Spawning bridge for account ${accountId}\n  folder: ${folder}\n  cli: ${script}`);
    const child = await startChildProgram(getScriptHostSpawnConfig(script, args, env), { missing });
    const bridge: RunningBridge = { process: child, accountId, userId, status: 'connecting', startedAt: Date.now() };
    for (const { message, file } of waitingMessages(folder)) this.relay(message, accountId, era, file);
    this.follow(bridge, era, folder);
    // Its user has gone while it started.
    if (era !== this.era) return this.end(bridge);
    this.running.set(accountId, bridge);
    if (child.pid) this.tracked.set({ pid: child.pid, accountId, startedAt: bridge.startedAt, cliPath: script });
    this.tell(accountId, 'connecting');
  }

  private follow(bridge: RunningBridge, era: object, folder: string): void {
    const { process: child, accountId } = bridge;
    const tag = `[${this.name}:${accountId}]`;
    const isCurrent = () => this.running.get(accountId) === bridge;
    const isWanted = () => era === this.era;

    readChildLines(child.stdout, (text) => {
      const line = text.trim() && this.parse(text.trim(), tag);
      if (!line) return;
      // What has arrived goes on its way also when its bridge has just ended, but never in another user's name.
      if (line.type === 'message') {
        // One without an id could go out twice.
        this.relay(line, accountId, era, line.id === undefined ? undefined : keepMessage(folder, line));
      } else if (isCurrent()) this.kind.onLine(line, bridge);
    });
    readChildLines(child.stderr, (line) => line.trim() && console.log(`${tag} ${line.trim()}`));

    child.on('exit', (code, signal) => {
      console.log(`[${this.name}] Bridge ${accountId} exited (code: ${code}, signal: ${signal})`);
      if (!isCurrent()) return;
      this.failRequests('exited', accountId);
      this.running.delete(accountId);
      this.tracked.delete(accountId);
      this.tell(accountId, 'stopped');
      if (this.ending.has(bridge)) return;
      inBackground(this.recover(bridge, isWanted), `[${this.name}] Failed to recover the bridge of ${accountId}:`);
    });
    child.on('error', (error) => {
      reportHandled(error);
      console.error(`[${this.name}] Bridge ${accountId} error:`, error);
      if (!isCurrent()) return;
      this.failRequests('failed', accountId);
      this.running.delete(accountId);
      this.tell(accountId, 'error', { error: String(error) });
    });
  }

  /** Nobody would notice that an account is no longer served. One that was never paired waits for its user. */
  private async recover({ accountId, startedAt }: RunningBridge, isWanted: () => boolean): Promise<void> {
    const falls = Date.now() - startedAt > STEADY_MS ? 0 : (this.fallen.get(accountId) ?? -1) + 1;
    this.fallen.set(accountId, falls);
    await pause(PAUSES_MS[Math.min(falls, PAUSES_MS.length - 1)], undefined, { ref: false });
    const isLeftAlone = () => isWanted() && this.fallen.has(accountId);
    if (!isLeftAlone() || !(await enabledBridgeAccounts(this.kind.channel)).includes(accountId)) return;
    if (isLeftAlone()) await this.comeBack(accountId);
  }

  private parse(text: string, tag: string): Fields | null {
    try {
      return asPlainObject(JSON.parse(text));
    } catch (error) {
      reportHandled(error);
      console.error(`${tag} Invalid JSON from bridge: ${text.slice(0, 200)}`);
      return null;
    }
  }

  /** One message after the other, so that a picture isn't overtaken by the words about it. */
  private relay(message: Fields, accountId: string, era: object, file?: string): void {
    const isWanted = () => era === this.era;
    const { offline } = this;
    const source = { channel: this.kind.channel, accountId, isWanted, arrivedAt: performance.now(), offline };
    void this.inTurn(`message ${accountId}`, async () => {
      // A bridge that comes back finds those again that are on their way already.
      if (file && !existsSync(file)) return;
      const isDone = await relayInboundMessage(source, () => this.kind.toInbound(message, accountId));
      if (file && isDone) rmSync(file, { force: true });
    });
  }

  private failRequests(reason: keyof ChannelKind['failures'], accountId?: string): void {
    for (const [requestId, request] of this.pending) {
      if (accountId !== undefined && request.accountId !== accountId) continue;
      this.settle(requestId, new Error(this.kind.failures[reason](request.accountId)));
    }
  }

  /** One that hangs is still signed in to the account. What follows from the end is done at the program's exit. */
  private async end(bridge: RunningBridge): Promise<void> {
    const { process: child, accountId } = bridge;
    if (!isChildRunning(child) || child.pid === undefined) return;
    console.log(`[${this.name}] Stopping bridge for ${accountId}`);
    this.ending.add(bridge);
    if (await terminatePid(`[${this.name}]`, child.pid, `bridge ${accountId}`)) return;
    throw new Error(`The bridge of ${accountId} could not be ended.`);
  }
}
