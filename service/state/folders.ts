/** Folders on users' computers. The service sees into one only through the program that is connected for it. */
import { randomUUID } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import { refuse } from '../answers';
import { eventFrame } from '../event-streams';
import { areaState, type Service } from '../service';
import { workspacesOf } from './workspaces';

/**
 * For one question, counted from the moment it is asked.
 */
const ANSWER_LIMIT_MS = 60_000;
/** An application that has just started opens its stream of commands within this time. */
const STREAM_LIMIT_MS = 2000;
/**
 * From the request to open a folder until its workspace is online.
 */
const WAKE_LIMIT_MS = 20_000;

/** The computer is off or not connected, or its folder is. */
export class FolderAway extends Error {
  constructor(text = 'The computer with this folder is not connected. Open Kavu there and try again.') {
    super(text);
  }
}

export interface FolderEntry {
  name: string;
  type: 'directory' | 'file';
  size?: number;
}

export interface Folder {
  list(path: string): Promise<FolderEntry[]>;
  read(path: string): Promise<{ bytes: Buffer; place: string }>;
  /** With `parents` also makes the folders that lead there. */
  write(path: string, content: string, parents?: boolean): Promise<void>;
  edit(path: string, before: string, after: string): Promise<{ old: string; new: string }>;
  remove(path: string): Promise<void>;
  run(command: string): Promise<string>;
}

interface Question {
  /**
   * Only this workspace may answer the question, and its disconnection ends it.
   */
  workspaceId: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/**
 * Questions go out on a workspace's stream and their answers come back through `answer`, matched
 * by id. A folder that is offline is first woken through the stream of its machine. `wakes` and
 * `refusals` are kept by workspace id and last only as long as the waking.
 */
class Folders {
  private readonly questions = new Map<string, Question>();
  private readonly wakes = new Map<string, Promise<void>>();
  private readonly refusals = new Map<string, (text: string) => void>();

  constructor(private readonly service: Service) {}

  /** The folder as it is connected now. */
  connected(workspaceId: string): Folder {
    // The result is cast to the expected type, not checked: it is whatever the connected program
    // sent.
    const ask = <Result>(operation: string, ...args: unknown[]) =>
      this.ask(workspaceId, operation, args) as Promise<Result>;
    return {
      list: (path) => ask('list', path),
      async read(path) {
        // Contents travel as base64 in both directions, so bytes that aren't valid text survive
        // the way.
        const { base64, place } = await ask<{ base64: string; place: string }>('read', path);
        return { bytes: Buffer.from(base64, 'base64'), place };
      },
      write: (path, content, parents) => ask('write', path, Buffer.from(content).toString('base64'), parents),
      edit: (path, before, after) => ask('edit', path, before, after),
      remove: (path) => ask('remove', path),
      run: (command) => ask('run', command),
    };
  }

  /** The same, once its computer has connected it. */
  async open(userId: string, workspaceId: string): Promise<Folder> {
    if (!workspacesOf(this.service).isOnline(workspaceId)) {
      // Requests that come while a folder is being woken wait for the same attempt instead of
      // sending the computer another wish. The entry goes when the attempt ends, also after a
      // failure, so the next request can try afresh.
      const wake = this.wakes.get(workspaceId) ?? this.wake(userId, workspaceId);
      this.wakes.set(workspaceId, wake);
      await wake.finally(() => this.wakes.delete(workspaceId));
    }
    return this.connected(workspaceId);
  }

  /** The computer could not connect it. */
  refused(workspaceId: string, text: string): void {
    // Does nothing when no one is waiting for this workspace.
    this.refusals.get(workspaceId)?.(text);
  }

  /** What a connected program answers to one of the questions that it was sent. */
  answer(workspaceId: string, id: string, { result, error }: { result?: unknown; error?: unknown }): void {
    const question = this.questions.get(id);
    // Also covers an id that isn't known, such as a second answer to a question already settled.
    if (question?.workspaceId !== workspaceId) return;
    if (error === undefined) question.resolve(result);
    else question.reject(new Error(String(error)));
  }

  /** Nobody answers for it any more. */
  disconnected(workspaceId: string): void {
    // Rejecting removes the question from the map during the loop, which a Map allows.
    for (const question of this.questions.values()) {
      if (question.workspaceId === workspaceId) question.reject(new FolderAway());
    }
  }

  private async wake(userId: string, workspaceId: string): Promise<void> {
    // The middle part of the id: "u1/this-computer/user-root" gives "this-computer".
    const machineId = workspaceId.split('/')[1] ?? '';
    // A function, because the streams must be looked up afresh after the wait below. The filter
    // keeps the wish from a machine stream of another user.
    const streams = () =>
      this.service.streams.to('machine', machineId).filter(({ address }) => address.userId === userId);
    if (!streams().length) await Promise.race([this.service.streams.opened(machineId), delay(STREAM_LIMIT_MS)]);
    if (!streams().length) throw new FolderAway();
    const workspaces = workspacesOf(this.service);
    const path = workspaces.of(userId).find((workspace) => workspace.workspaceId === workspaceId)?.path;
    // This promise can only fail. It is set up before the wish is sent, so that a quick refusal
    // finds somebody to tell.
    const refusal = new Promise<never>((_, reject) => {
      this.refusals.set(workspaceId, (text) => reject(new FolderAway(text)));
    });
    const wish = { workspace_id: workspaceId, path, machine_id: machineId, request_id: randomUUID() };
    for (const stream of streams()) stream.send(eventFrame('spawn_workspace', wish));
    try {
      // The first to come decides: the workspace is online, the time is over, or the computer
      // refuses with a text of its own.
      const isOnline = await Promise.race([workspaces.waitFor(workspaceId, WAKE_LIMIT_MS), refusal]);
      if (!isOnline) throw new FolderAway('The folder could not be reached in time.');
    } finally {
      this.refusals.delete(workspaceId);
    }
  }

  private ask(workspaceId: string, operation: string, args: unknown[]): Promise<unknown> {
    const stream = this.service.streams.to('workspace', workspaceId).at(-1);
    // A rejected promise rather than a throw, so callers meet this failure in the same way as a
    // late one.
    if (!stream) return Promise.reject(new FolderAway());
    const id = randomUUID();
    const answer = new Promise((resolve, reject) => {
      const timer = setTimeout(() => reject(new FolderAway('The folder did not answer in time.')), ANSWER_LIMIT_MS);
      // Wraps both ends of the promise: an answer, an error or a disconnection stops the timer and
      // forgets the question before the caller hears of it.
      const settle =
        <Value>(end: (value: Value) => void) =>
        (value: Value) => {
          clearTimeout(timer);
          this.questions.delete(id);
          end(value);
        };
      this.questions.set(id, { workspaceId, resolve: settle(resolve), reject: settle(reject) });
    });
    // The function given to the promise has already run, so the question is in the map before the
    // program can answer it.
    stream.send(eventFrame('request', { id, operation, args }));
    return answer;
  }
}

export const foldersOf = areaState((service) => new Folders(service));

/** Gives a request what the folder answers; the application can show why there is nothing. */
export async function fromFolder<Result>(answer: Promise<Result>): Promise<Result> {
  try {
    return await answer;
  } catch (error) {
    // 409 says that the folder is away and may work once it is connected; 422 is for an error that
    // the folder itself reported or that came up on the way.
    return refuse(error instanceof FolderAway ? 409 : 422, (error as Error).message);
  }
}
