/** The switches and views of a running service. */
import { randomUUID } from 'node:crypto';
import type { Failure, ServiceControl, ThreadEvent, ThreadSeed } from './control';
import { messageFor } from './correspondence-view';
import { failuresOf, pathFits } from './failures';
import { randomNumbers } from './random-numbers';
import { receivedOf } from './received';
import type { Service } from './service';
import { type Account, accountsOf, type Tokens } from './state/accounts';
import { agentsOf } from './state/agents';
import { approvalsOf } from './state/approvals';
import { connectionsOf } from './state/connections';
import { correspondenceOf } from './state/correspondence';
import { CONNECTION_PREFIXES, devicesOf } from './state/devices';
import { peopleOf } from './state/people';
import { type Thread, threadsOf } from './state/threads';
import { usageOf } from './state/usage';
import { workspacesOf } from './state/workspaces';
import { turnsOf } from './turns';

/**
 * Builds the object through which tests and the control route steer a running service. Its methods
 * work on the same state that the routes use, so a seeded thread or a revoked token counts for the
 * next request. goDown and comeBack are handed in as door.
 */
export function createControl(service: Service, door: Pick<ServiceControl, 'goDown' | 'comeBack'>): ServiceControl {
  const accounts = accountsOf(service);
  const agents = agentsOf(service);
  const threads = threadsOf(service);
  const turns = turnsOf(service);
  const failures = failuresOf(service);
  const received = receivedOf(service);
  const workspaces = workspacesOf(service);
  const correspondence = correspondenceOf(service);

  // Turns a missing value into an error that names it, so that a wrong id fails at the call. Only
  // undefined counts as missing; null, 0 and '' pass.
  const known = <Value>(value: Value | undefined, what: string): Value => {
    if (value === undefined) throw new Error(`There is no such ${what}`);
    return value;
  };
  const threadOf = (id: string): Thread => known(threads.get(id), 'thread');
  const tokensOf = (account: Account, tokens: Tokens) => ({
    userId: account.id,
    email: account.email,
    accessToken: tokens.access_token,
    refreshToken: tokens.refresh_token,
  });

  // Odd messages are prompts and even ones answers, and each prompt begins a run. With messages =
  // 3 the log gets Prompt 1, Answer 2 and Prompt 3, so an odd number ends on a prompt without an
  // answer. Without agentSlug the thread goes to the user's first agent, and a user who has none
  // is an error.
  const seedThread = (userId: string, { messages = 0, threadId, title, agentSlug }: ThreadSeed = {}): string => {
    const slug = agentSlug ?? known(agents.of(userId)[0], 'agent').slug;
    const thread = threads.create({ userId, agentSlug: slug, id: threadId ?? randomUUID(), title: title ?? 'Notes' });
    const log = threads.log(thread);
    for (let count = 1; count <= messages; count++) {
      if (count % 2) {
        log.beginRun();
        log.append('user_message', { content: `Prompt ${count}`, resources: [], author_role: 'self' });
      } else log.append('assistant_message', { content: `Answer ${count}`, finish_reason: 'stop' });
    }
    return thread.id;
  };

  return {
    ...door,

    createAccount({ email, name, onboarded = true, tokenLifeSeconds } = {}) {
      const address = email ?? `${randomUUID().slice(0, 8)}@example.com`;
      const preferences = onboarded ? { onboarded: true } : {};
      // An address that already has an account gets that account with fresh tokens; name and
      // onboarded then have no effect.
      const account =
        accounts.byEmail(address) ?? accounts.create(address, { displayName: name ?? 'Sam', preferences });
      return tokensOf(account, accounts.signIn(account, {}, tokenLifeSeconds));
    },
    accounts: () => accounts.all().map(({ id, email }) => ({ userId: id, email })),
    issueTokens(userId, lifeSeconds) {
      const account = known(accounts.byId(userId), 'account');
      return tokensOf(account, accounts.signIn(account, {}, lifeSeconds));
    },
    expireTokens: (userId) => accounts.expireAccess(userId),
    revokeTokens: (userId) => accounts.signOut(userId),
    lastCode: (email) => accounts.lastCode(email),

    threads: (userId) =>
      threads.of(userId).map(({ id, title, state, isDefault, agentSlug }) => ({
        threadId: id,
        title,
        isExecuting: state === 'running',
        isDefault,
        agentSlug,
      })),
    // An unknown thread throws here, while waitForEvent accepts one.
    transcript: (threadId) => threads.log(threadOf(threadId)).since(undefined) ?? [],
    seedThread,
    seedThreads: (userId, count, messagesEach = 2) =>
      Array.from({ length: count }, (_, index) =>
        seedThread(userId, { title: `Conversation ${index + 1}`, messages: messagesEach }),
      ),
    seedAgents(userId, count) {
      for (let index = 1; index <= count; index++) {
        agents.create(userId, { slug: `helper-${index}`, name: `Helper ${index}` });
      }
    },
    seedUsage: (userId, count) => {
      const below = randomNumbers(count);
      const own = threads.of(userId);
      const start = Date.now() - 30 * 86_400_000;
      // Spreads the entries evenly over the last 30 days, oldest first. With a count of 60 they
      // lie half a day apart: index 0 falls 30 days back, index 30 falls 15 days back and index 59
      // half a day back.
      for (let index = 0; index < count; index++) {
        const time = new Date(start + (index / count) * 30 * 86_400_000).toISOString();
        const input_tokens = 500 + below(20_000);
        // input_tokens is drawn beforehand because it is the bound for the cached part.
        const usage = { input_tokens, cache_read_tokens: below(input_tokens), output_tokens: 20 + below(2000) };
        // Each entry goes to one of the user's threads, so with a count above 0 the user must have
        // a thread; otherwise known throws.
        usageOf(service).add(known(own[below(own.length)], 'thread'), { ...usage, duration_ms: below(30_000) }, time);
      }
    },
    connectDevice: (userId, name, kind = 'oauth_connection') =>
      `${CONNECTION_PREFIXES[kind]}:${devicesOf(service).connect(userId, { kind, name }).key}`,
    // Posts as the user and makes the thread if the id is new. The first agent is looked up in
    // either case, so a user without agents fails even when the thread exists.
    prompt: (userId, threadId, content) => {
      const agentSlug = known(agents.of(userId)[0], 'agent').slug;
      const thread = threads.get(threadId) ?? threads.create({ id: threadId, userId, agentSlug });
      turns.post(thread, { id: randomUUID(), content, resources: [] });
    },
    release: (threadId) => turns.release(threadId),
    settled: (threadId) => turns.settled(threadId),
    // The thread need not exist yet. Events already in the log are tried first, then each new one;
    // no await lies between the look and the listener, so no event can slip past in the gap.
    // Without a fitting event the promise stays open.
    waitForEvent(threadId, fits) {
      const past = (threads.get(threadId) && threads.log(threadOf(threadId)).since(undefined))?.find(fits);
      if (past) return Promise.resolve(past);
      return new Promise<ThreadEvent>((resolve) => {
        const stop = turns.onEvent((id, event) => {
          if (id !== threadId || !fits(event)) return;
          // Unsubscribes before resolving, so later events no longer reach this listener.
          stop();
          resolve(event);
        });
      });
    },

    connect: (userId, otherUserId) => connectionsOf(service).connect(userId, otherUserId),
    writeTo(userId, address, content) {
      const [username = '', slug = ''] = address.replace(/^@/, '').split('/');
      const other = known(peopleOf(service).find(username), 'person');
      const agentId = slug ? known(agents.find(other.id, slug), 'agent').id : undefined;
      const entry = correspondence.begin({ userId }, { userId: other.id, agentId });
      correspondence.send(entry, { from: { userId }, content });
      return entry.id;
    },
    // Each conversation is between an outside guest and the user's first agent. Odd messages come
    // from the guest and even ones from the agent. Addresses count from 0 and names from 1, so
    // telegram:0 is Guest 1.
    seedMessages: (userId, conversations, messagesEach) =>
      Array.from({ length: conversations }, (_, index) => {
        const outsider = { address: `telegram:${index}`, name: `Guest ${index + 1}`, channel: 'telegram' };
        const agentId = known(agents.of(userId)[0], 'agent').id;
        const entry = correspondence.begin({ outsider }, { userId, agentId });
        for (let count = 1; count <= messagesEach; count++) {
          const from = count % 2 ? { outsider } : { userId, agentId };
          correspondence.send(entry, { from, content: `Message ${count}` }, true);
        }
        return entry.id;
      }),
    messages: (userId, id) => correspondence.seenBy(userId, id).map((letter) => messageFor(service, userId, letter)),

    requestApproval: (userId, kind, input, description) =>
      approvalsOf(service).request(userId, { kind, description, tool_input: input }),
    resolveApproval: (requestId, status = 'approved') => {
      const approvals = approvalsOf(service);
      approvals.resolve(known(approvals.byId(requestId), 'request'), status);
    },
    // Kind and id must match those under which a route opened the stream: /api/user/events uses
    // 'user' with the user's id, and the desktop control route uses 'machine' with the machine's
    // id.
    pushUserEvent: (userId, type, data) => service.streams.send('user', userId, type, data),
    pushDesktopControl: (machineId, type, data) => service.streams.send('machine', machineId, type, data),
    pushThreadEvent: (threadId, type, data) => service.streams.send('thread', threadId, type, data),
    // Sets the state without a stream. If a program is connected too, the end of its last stream
    // sets the workspace offline again.
    setWorkspaceOnline: (userId, workspaceId, online) => workspaces.setOnline(userId, workspaceId, online),
    // Streams are found by id alone, without the kind that the push methods name.
    openStreams: (id) => service.streams.withId(id).length,
    streamOpened: (id) => service.streams.opened(id),

    fail: (failure: Failure) => failures.add(failure),
    hold: (request) => failures.hold('until', request),
    holdAnswer: (request) => failures.hold('answerUntil', request),
    clearFailures: () => failures.clear(),
    lagSummaries: (lagMs) => {
      service.settings.summaryLagMs = lagMs;
    },
    cutStreams: (id) => {
      for (const stream of service.streams.withId(id)) stream.cut();
    },
    forgetMarkers: (threadId) => threads.forgetMarkers(threadOf(threadId)),

    // Without a method, each request is compared with its own method and so fits.
    requests: (method, path = '') =>
      received.requests.filter(
        (request) => (method ?? request.method) === request.method && pathFits(request.path, path),
      ),
    clearRequests: () => {
      // Puts a new array in place. Lists that requests gave out earlier are filtered copies and
      // keep their entries.
      received.requests = [];
    },
    // This and analytics give the live arrays that the user routes push to, so a list held by a
    // caller grows with later reports.
    diagnostics: () => received.diagnostics,
    analytics: () => received.analytics,
    feedback: () => received.feedback,
  };
}
