/** What tests and development may do to a running service besides speaking to it as the application does. */

export interface AccountSeed {
  email?: string;
  name?: string;
  /** Whether the profile was confirmed already. Default true, so that a test lands in the main view. */
  onboarded?: boolean;
  tokenLifeSeconds?: number;
}

export interface AccountTokens {
  userId: string;
  email: string;
  accessToken: string;
  refreshToken: string;
}

/** One stored event of a thread, exactly as the stream and the history pages carry it. */
export interface ThreadEvent {
  type: string;
  data: Record<string, unknown>;
}

export interface ThreadSeed {
  threadId?: string;
  title?: string;
  agentSlug?: string;
  /** Messages in the history, half of them prompts. Default 0. */
  messages?: number;
}

export interface ThreadView {
  threadId: string;
  title: string;
  isExecuting: boolean;
  isDefault: boolean;
  agentSlug: string;
}

/** What a failure switch does to the requests that it matches. */
export interface Failure {
  /** `POST` and the like; every method when absent. */
  method?: string;
  /** Beginning of the path, or a pattern for it. */
  path: string | RegExp;
  /** Answer with this status in place of the real one; the request has no effect. */
  status?: number;
  body?: unknown;
  /** Wait this long before the request is looked at. */
  delayMs?: number;
  /** Wait for this before the request is looked at. */
  until?: Promise<void>;
  /** Let the request take effect, then hold back its answer this long. */
  answerDelayMs?: number;
  /** Let the request take effect, then hold back its answer until this. */
  answerUntil?: Promise<void>;
  /** Let the request take effect, then break the connection without an answer. */
  dropAnswer?: boolean;
  /** Break an event stream after so many events or bytes of its own. */
  cutAfterEvents?: number;
  cutAfterBytes?: number;
  /** Asked for each request that it fits: false lets this one pass. */
  when?: () => boolean;
  /** How many requests it meets before it ends by itself. Default 1; Infinity stays until undone. */
  times?: number;
}

export type HeldRequest = Pick<Failure, 'method' | 'path' | 'times'>;

export interface ReceivedRequest {
  method: string;
  path: string;
  headers: Record<string, string>;
  /** Parsed JSON, text of anything else; the members that hold passwords and tokens are left out. */
  body: unknown;
  /** The whole answer has left. */
  isAnswered: boolean;
}

export interface ServiceControl {
  /** Makes an account (or signs in to the one with that e-mail address) and gives its tokens. */
  createAccount(seed?: AccountSeed): AccountTokens;
  accounts(): { userId: string; email: string }[];
  /** New tokens for an account; a negative life gives an access token that has expired already. */
  issueTokens(userId: string, lifeSeconds?: number): AccountTokens;
  /** The service no longer accepts any access token issued so far; refresh tokens go on working. */
  expireTokens(userId?: string): void;
  /** Neither access nor refresh tokens issued so far are accepted. */
  revokeTokens(userId?: string): void;
  /** The code last e-mailed to an address. */
  lastCode(email: string): string | undefined;

  threads(userId: string): ThreadView[];
  /** Every stored event of a thread, oldest first. */
  transcript(threadId: string): ThreadEvent[];
  seedThread(userId: string, seed?: ThreadSeed): string;
  seedThreads(userId: string, count: number, messagesEach?: number): string[];
  seedAgents(userId: string, count: number): void;
  /** Model calls of the last 30 days, spread over the user's conversations. */
  seedUsage(userId: string, count: number): void;
  /** An assistant or a bridge that has access to the account; gives its device id. */
  connectDevice(userId: string, name: string, kind?: 'oauth_connection' | 'machine_credential'): string;
  /** A prompt that comes from another device of the user; begins the thread when it is new. */
  prompt(userId: string, threadId: string, content: string): void;
  /** Lets a turn go on that waits to be released (`#wait`). */
  release(threadId: string): void;
  /** Resolves once no turn runs or waits for an answer in the thread. */
  settled(threadId: string): Promise<void>;
  /** Resolves once a stored event of the thread fits, at once when one does already. */
  waitForEvent(threadId: string, fits: (event: ThreadEvent) => boolean): Promise<ThreadEvent>;

  /** Two people know each other from now on. */
  connect(userId: string, otherUserId: string): void;
  /** Writes from another device of the user to "@ada/main" or "@ada", whom they need not know; gives the conversation's id. */
  writeTo(userId: string, address: string, content: string): string;
  /** Conversations with many people, or one with many messages; gives their ids. */
  seedMessages(userId: string, conversations: number, messagesEach: number): string[];
  /** What was written in a conversation, as one of its users reads it. */
  messages(userId: string, conversationId: string): { id: string; from: string; content: string }[];

  /** Opens a request that waits for the user's word outside a conversation; gives its id. */
  requestApproval(
    userId: string,
    kind: 'local_agent_connection' | 'wallet_user_action',
    input: Record<string, unknown>,
    description?: string,
  ): string;
  /** The user has decided such a request on another device. */
  resolveApproval(requestId: string, status?: string): void;
  pushUserEvent(userId: string, type: string, data: Record<string, unknown>): void;
  pushDesktopControl(machineId: string, type: string, data: Record<string, unknown>): void;
  /** Sends an event on the thread's open streams without storing it. */
  pushThreadEvent(threadId: string, type: string, data: Record<string, unknown>): void;
  setWorkspaceOnline(userId: string, workspaceId: string, online: boolean): void;
  /** How many event streams are open for a thread id, a user id or a machine id. */
  openStreams(id: string): number;
  /** Resolves once at least one event stream is open for that id. */
  streamOpened(id: string): Promise<void>;

  /** Switches a failure on; gives its undo. */
  fail(failure: Failure): () => void;
  /** Holds such requests back, all of them unless `times` says how many; gives what lets them go. */
  hold(request: HeldRequest): () => void;
  /** Lets such requests take effect, and holds back their answers. */
  holdAnswer(request: HeldRequest): () => void;
  clearFailures(): void;
  /** Summaries of threads lag behind what has happened, each by as much as is given for it. */
  lagSummaries(lagMs: () => number): void;
  /** Breaks every open event stream, or those of one thread, user or machine id. */
  cutStreams(id?: string): void;
  /** Markers given out so far mean nothing any more: the next stream with one ends in `sync_required`. */
  forgetMarkers(threadId: string): void;
  /** Breaks all connections and refuses new ones until `comeBack`, which takes the same port again. */
  goDown(): Promise<void>;
  comeBack(): Promise<void>;

  /** Every request since the start or since `clearRequests`, oldest first. */
  requests(method?: string, path?: string | RegExp): ReceivedRequest[];
  clearRequests(): void;
  diagnostics(): Record<string, unknown>[];
  analytics(): Record<string, unknown>[];
  /** The users' answers to agents' questions, as they were sent. */
  feedback(): Record<string, unknown>[];
}
