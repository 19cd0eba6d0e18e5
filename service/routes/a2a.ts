/*
 * Serves conversations between users and agents: listing them, paging through their messages,
 * settling requests, replying and starting new ones. The handlers take the signed-in user from
 * `c.var`, look the conversation up for that user and turn stored letters into their wire form on
 * the way out. A letter that needs the consent of an agent's owner is sent with a pending review;
 * `settle` later records the owner's decision, after which the letter can be passed on.
 * Conversations live in the state that `correspondenceOf` gives for the service, so these routes
 * keep nothing themselves.
 */
import type { Context } from 'hono';
import { type Body, readBody, refuse, required, textOf, wholeNumber } from '../answers';
import { conversationFor, messageFor, sidesFor } from '../correspondence-view';
import { correspondentsOf } from '../correspondents';
import type { App, Env, Service } from '../service';
import { isListed } from '../state/address-list';
import { agentsOf } from '../state/agents';
import { connectionsOf } from '../state/connections';
import {
  type Correspondence,
  correspondenceOf,
  type Letter,
  type Party,
  type ReviewState,
} from '../state/correspondence';
import { filesOf } from '../state/files';
import { peopleOf } from '../state/people';

const LARGEST_PAGE = 200;
const DECISIONS: Record<string, ReviewState> = { accept: 'accepted', thats_me: 'thats_me', ignore: 'ignored' };

export function register(app: App, service: Service): void {
  const correspondence = correspondenceOf(service);
  const correspondents = correspondentsOf(service);

  // The general context type doesn't know the parameters of a route, hence the fallback to an
  // empty id.
  const own = (c: Context<Env>): Correspondence => correspondence.own(c.var.userId, c.req.param('id') ?? '');
  const wire = (userId: string, entries: Correspondence[]) =>
    entries.map((entry) => conversationFor(service, userId, entry));

  app.get('/api/a2a/conversations', (c) => {
    const { userId } = c.var;
    // Comes before the conversations are read, so that whatever it changes is in this same answer.
    correspondence.deliver(userId);
    const threadId = c.req.query('thread_id');
    const entries = threadId ? correspondence.linkedTo({ userId, id: threadId }) : correspondence.of(userId);
    return c.json({ conversations: wire(userId, entries) });
  });

  app.get('/api/a2a/pending-count', (c) => {
    const { userId } = c.var;
    // Counts conversations, not messages: three requests waiting in one conversation add 1.
    const waiting = correspondence.of(userId).filter(({ id }) => correspondence.waitingFor(userId, id).length);
    return c.json({ count: waiting.length });
  });

  app.get('/api/a2a/conversations/:id/messages', (c) => {
    const entry = own(c);
    const { userId } = c.var;
    // Without a limit a page has 50 messages; asking for 500 gives 200.
    const limit = Math.min(wholeNumber(c.req.query('limit'), 'limit') ?? 50, LARGEST_PAGE);
    const after = wholeNumber(c.req.query('after_sequence'), 'after_sequence');
    const letters = correspondence.seenBy(userId, entry.id);
    const answer = (page: Letter[], fields: Record<string, unknown>) =>
      c.json({ messages: page.map((letter) => messageFor(service, userId, letter)), commerce: null, ...fields });

    // Two ways of paging: forward from a sequence number, to catch up, or backward from a known
    // message, to read history. Zero is a valid starting point, so only undefined means that no
    // sequence was given.
    if (after !== undefined) {
      // The page must hold the lowest sequences after the cursor, or the next call would skip
      // some. Hence the sorting before the cut.
      const news = letters.filter(({ sequence }) => sequence > after).sort((a, b) => a.sequence - b.sequence);
      const page = news.slice(0, limit);
      const isMore = news.length > page.length;
      // While more is left, the cursor stops at the last message given; otherwise it moves to the
      // conversation's own sequence. With news 11, 14 and 17 and a limit of 2, the page is 11 and
      // 14 and the cursor 14, and the next call brings 17.
      const reached = isMore ? page.at(-1)!.sequence : entry.sequence;
      return answer(page, { has_more: false, next_before: null, has_more_after: isMore, sync_cursor: reached });
    }
    const time = c.req.query('before_created_at');
    const id = c.req.query('before_id');
    // The message named is the exclusive end of the page, and both its time and its id have to
    // match. Of 120 messages with a limit of 50, the first call gives positions 70 to 119 and
    // names 70; the next gives 20 to 69, the last 0 to 19 with `has_more` false.
    const end = time ? letters.findIndex((letter) => letter.createdAt === time && letter.id === id) : letters.length;
    if (end < 0) refuse(422, 'There is no such message.');
    const start = Math.max(0, end - limit);
    const first = letters[start];
    return answer(letters.slice(start, end), {
      has_more: start > 0,
      next_before: start > 0 && first ? { created_at: first.createdAt, id: first.id } : null,
      has_more_after: false,
      sync_cursor: entry.sequence,
    });
  });

  app.post('/api/a2a/conversations/:id/read', async (c) => {
    const entry = own(c);
    const time = required(await readBody(c), 'last_read_message_at');
    // The mark only moves forward, so a late call from another device doesn't make messages unread
    // again. The times are compared as text, which follows their order as long as they share one
    // ISO format.
    const isLater = time > (entry.own[c.var.userId]?.readAt ?? '');
    if (isLater) correspondence.change(entry, c.var.userId, { readAt: time });
    return c.json({ conversation: conversationFor(service, c.var.userId, entry) });
  });

  app.post('/api/a2a/conversations/:id/archive', (c) => {
    correspondence.change(own(c), c.var.userId, { isArchived: true });
    return c.json({ archived: true });
  });

  app.put('/api/a2a/conversations/:id/agent-processing', async (c) => {
    const { enabled } = await readBody(c);
    if (typeof enabled !== 'boolean') refuse(422, 'Say whether the agent is to answer.');
    // Stored the other way round: `enabled: false` becomes `isAgentOff: true`.
    correspondence.change(own(c), c.var.userId, { isAgentOff: !enabled });
    return c.json({ enabled });
  });

  /** Settles a message that waits for the user; the newest one where none is named. */
  function settle(c: Context<Env>, body: Body, decision: ReviewState): { entry: Correspondence; letter: Letter } {
    const entry = own(c);
    const open = correspondence.waitingFor(c.var.userId, entry.id);
    const id = textOf(body.message_id);
    // A named message that isn't among the waiting ones is refused instead of being replaced by
    // the newest, so a decision can't land on a different message.
    const letter = id ? open.find((waiting) => waiting.id === id) : open.at(-1);
    if (!letter) refuse(409, 'This request is no longer open.');
    // The letter is changed in place and then saved, so callers that pass the returned letter on
    // hand over one that carries the decision.
    letter.review = decision;
    correspondence.save(entry, letter);
    return { entry, letter };
  }

  app.post('/api/a2a/conversations/:id/accept', async (c) => {
    const body = await readBody(c);
    const { entry, letter } = settle(c, body, 'accepted');
    correspondents.pass(entry, letter, textOf(body.instructions).trim());
    return c.json({ status: 'working' });
  });

  app.post('/api/a2a/conversations/:id/reject', async (c) => {
    // The review is stored as `ignored`, while the client reads `rejected`. Nothing is passed on.
    settle(c, await readBody(c), 'ignored');
    return c.json({ status: 'rejected' });
  });

  app.post('/api/a2a/conversations/:id/resolve', async (c) => {
    const body = await readBody(c);
    const decision = DECISIONS[textOf(body.action)] ?? refuse(422, 'Unknown action.');
    const { entry, letter } = settle(c, body, decision);
    const reply = textOf(body.reply_text).trim();
    // A text from the user is sent as their own letter and takes the place of passing the request
    // on. Without one, the letter goes to `pass` whichever decision was made, with its new review
    // already set.
    if (reply) correspondence.send(entry, { from: { userId: c.var.userId }, content: reply, round: 1 });
    else correspondents.pass(entry, letter);
    return c.json({ status: decision });
  });

  // Turns upload ids into the file details that a letter carries. An unknown id and somebody
  // else's file get the same refusal, and one bad entry refuses the whole list. Anything but a
  // list counts as no attachments.
  function uploadsOf(userId: string, body: Body): Letter['files'] {
    const entries = Array.isArray(body.attachments) ? (body.attachments as Body[]) : [];
    return entries.map((entry) => {
      const file = filesOf(service).get(textOf(entry.upload_id));
      if (file?.userId !== userId) refuse(422, 'An attached file is no longer there. Attach it again.');
      return { id: file.id, filename: file.name, mime_type: file.type, size_bytes: file.size };
    });
  }

  app.post('/api/a2a/conversations/:id/reply', async (c) => {
    const entry = own(c);
    const { userId } = c.var;
    const body = await readBody(c);
    const replyTo = textOf(body.reply_to_message_id) || undefined;
    const answered = correspondence.seenBy(userId, entry.id).find(({ id }) => id === replyTo);
    if (replyTo && !answered) refuse(422, 'The message that you answer is no longer there.');
    // The check for undefined below matters: where a person wrote the message and the user's side
    // has no agent, both ids are undefined and would count as equal.
    const { mine, other } = sidesFor(userId, entry);
    // Whoever answers their own agent, in a conversation with somebody else, gives it an instruction.
    const isInstruction = answered?.from.agentId !== undefined && answered.from.agentId === mine.agentId;
    // An instruction is visible to the user alone and skips the review; any other letter may have
    // to wait for one. The uploads are checked while this argument is built, so a refusal there
    // leaves nothing sent.
    const letter = correspondence.send(entry, {
      from: { userId },
      content: required(body, 'content'),
      isFinal: body.final === true,
      replyTo,
      clientId: textOf(body.client_message_id) || undefined,
      files: uploadsOf(userId, body),
      ...(isInstruction && other.userId !== userId ? { onlyFor: userId } : reviewOf(userId, entry, other)),
    });
    return c.json({ message_id: letter.id });
  });

  /** Whom an address means, as far as the user may write to them. */
  function addressee(userId: string, address: string): Party {
    const [username = '', slug] = address.trim().replace(/^@/, '').split('/');
    const account = peopleOf(service).find(username) ?? refuse(404, 'User not found');
    // The user's own account needs no connection, which lets them write to their own agents.
    if (account.id !== userId && connectionsOf(service).status(userId, account.id) !== 'connected') {
      refuse(403, `Connect with @${account.username} first.`, { code: 'connection_required' });
    }
    if (!slug) return { userId: account.id };
    const agents = peopleOf(service).agentsFor(userId, account);
    const agent = agents.find((one) => one.slug === slug) ?? refuse(404, 'Agent not found');
    return { userId: account.id, agentId: agent.id };
  }

  app.post('/api/a2a/conversations/initiate', async (c) => {
    const { userId } = c.var;
    const body = await readBody(c);
    const content = required(body, 'message');
    const delegate = addressee(userId, required(body, 'to'));
    const slug = textOf(body.source_agent_slug);
    const helper = slug ? (agentsOf(service).find(userId, slug) ?? refuse(404, 'Agent not found')) : undefined;
    if (helper && helper.id === delegate.agentId) refuse(422, 'An agent cannot write to itself.');
    // Only a person writing directly to themselves is refused. The user may write to an agent of
    // theirs, and an agent of theirs may write to them.
    if (!helper && delegate.userId === userId && !delegate.agentId) refuse(422, 'You cannot write to yourself.');
    // Resolved before the conversation begins, so that a missing file doesn't leave an empty
    // conversation behind.
    const files = uploadsOf(userId, body);
    const entry = correspondence.begin({ userId, agentId: helper?.id }, delegate);
    correspondence.send(entry, { from: { userId }, content, files, ...reviewOf(userId, entry, delegate) });
    const { thread_id, agent_slug } = conversationFor(service, userId, entry);
    return c.json({ context_id: entry.id, thread_id, agent_slug });
  });

  /** Nothing reaches an agent before its owner has agreed, however much a stranger writes. */
  function reviewOf(userId: string, entry: Correspondence, reader: Party): { review?: 'pending' } {
    // One letter from another user, or one accepted earlier, lets the writer in from then on.
    // Three letters in a row without an answer can all be pending; once one is accepted, the
    // fourth goes without a review. The decisions `thats_me` and `ignored` don't count as letting
    // in.
    const isLetIn = correspondence
      .lettersOf(entry.id)
      .some(({ from, review }) => from.userId !== userId || review === 'accepted');
    return !isLetIn && mustAsk(sidesFor(userId, entry).mine, reader) ? { review: 'pending' } : {};
  }

  /** An agent answers strangers only once its owner has agreed, unless its settings let them in. */
  function mustAsk({ userId = '', agentId = '' }: Party, reader: Party): boolean {
    // No consent is needed where no agent is found for the reader or where the agent belongs to
    // the writer.
    const agent = agentsOf(service).find(reader.userId ?? '', reader.agentId ?? '');
    if (!agent || agent.userId === userId) return false;
    const helper = agentsOf(service).find(userId, agentId);
    // The owner's list is asked about the writer and, where they write through an agent, about
    // that agent's handle as well.
    return !isListed(agent.config.auto_approve_receive, peopleOf(service).byId(userId), helper?.slug);
  }

  app.get('/api/a2a/work', (c) => c.json({ items: [], next_cursor: null, total: 0 }));
  // A fixed document, in which only `ref` comes from the request.
  app.get('/api/a2a/conversations/:id/contract', (c) =>
    c.json({
      ref: c.req.query('ref') ?? '',
      filename: 'contract.md',
      content: '# Contract\n\nTwelve icons, light and dark, by the end of June.\n\n**Price:** EUR 480.00',
    }),
  );
}
