/**
 * Who answers in a conversation. An agent takes a message as a prompt of its own thread, and what it says last in that
 * turn is its answer; a neighbour answers in person. Two agents answer each other only a few times.
 */
import type { ThreadEvent } from './control';
import { describeParty, readerOf, sidesFor } from './correspondence-view';
import { areaState, type Service } from './service';
import { accountsOf } from './state/accounts';
import { type Agent, agentsOf } from './state/agents';
import { type Correspondence, correspondenceOf, type Letter, type Party } from './state/correspondence';
import { peopleOf } from './state/people';
import { type Thread, threadsOf } from './state/threads';
import { turnsOf } from './turns';

const LAST_ROUND = 2;
const TYPING_MS = 1200;
const REPLIES = [
  'Good to hear from you! What are you working on?',
  'That sounds right to me.',
  'Let me sleep on it, I will write tomorrow.',
];

/** What an agent works on that somebody has sent. */
export interface Task {
  correspondence: Correspondence;
  letter: Letter;
  agent: Party;
  answer: string;
}

class Correspondents {
  /** By the prompt that the letter became. */
  private readonly waiting = new Map<string, Task>();
  /** By thread. */
  private readonly current = new Map<string, Task>();

  constructor(private readonly service: Service) {
    correspondenceOf(service).onLetter((correspondence, letter) => this.pass(correspondence, letter));
    turnsOf(service).onEvent((threadId, event) => this.follow(threadId, event));
  }

  /** What the agent of a thread is answering at this moment. */
  taskOf(threadId: string): Task | undefined {
    return this.current.get(threadId);
  }

  /** Hands a letter to whoever is to answer it. An agent that is switched off does so only if its owner asks it to. */
  pass(correspondence: Correspondence, letter: Letter, instructions = ''): void {
    if (letter.review && letter.review !== 'accepted') return;
    const reader = readerOf(this.service, correspondence, letter);
    const account = accountsOf(this.service).byId(reader.userId ?? '');
    if (!account) return;
    const isNeighbour = peopleOf(this.service).isNeighbour(account);
    if (!letter.isDelivered && (reader.agentId || isNeighbour)) {
      letter.isDelivered = true;
      correspondenceOf(this.service).save(correspondence, letter);
    }
    if (reader.agentId) {
      const isOff = correspondence.own[account.id]?.isAgentOff && !letter.onlyFor && !instructions;
      const content = [letter.content, instructions].filter(Boolean).join('\n\n');
      if (!isOff && letter.round < LAST_ROUND) this.prompt(correspondence, { ...letter, content }, reader);
    } else if (isNeighbour && letter.round === 0) {
      this.later(() => {
        const content = REPLIES[correspondenceOf(this.service).lettersOf(correspondence.id).length % REPLIES.length]!;
        correspondenceOf(this.service).send(correspondence, { from: reader, content, round: 1 });
      });
    }
  }

  private prompt(correspondence: Correspondence, letter: Letter, agent: Party): void {
    const thread = this.threadFor(correspondence, agent);
    if (!thread) return;
    const sender = describeParty(this.service, letter.from);
    this.waiting.set(letter.id, { correspondence, letter, agent, answer: '' });
    turnsOf(this.service).post(thread, {
      id: letter.id,
      content: letter.content,
      resources: (letter.files ?? []).map(({ id, filename, mime_type, size_bytes }) => ({
        uri: `/api/a2a/attachments/${id}`,
        title: filename,
        type: mime_type,
        size: size_bytes,
      })),
      author: { sender_name: sender.name, channel: 'a2a', author_role: 'external' },
      isByAgent: letter.from.agentId !== undefined,
    });
  }

  /** The agent decides where it talks with others: in its main thread, or in one for each conversation or contact. */
  private threadFor(correspondence: Correspondence, { userId = '', agentId = '' }: Party): Thread | undefined {
    const agents = agentsOf(this.service);
    const agent = agents.find(userId, agentId);
    if (!agent) return undefined;
    const threads = correspondence.own[userId]?.threads ?? {};
    const known = threadsOf(this.service).get(threads[agentId] ?? '');
    if (known) return known;
    const { other } = sidesFor(userId, correspondence);
    const title = `With ${describeParty(this.service, other).name}`;
    const thread =
      agent.config.thread_mode === 'main'
        ? agents.defaultThread(agent)
        : (agent.config.thread_mode === 'per_contact' && this.threadWith(other, agent)) ||
          threadsOf(this.service).create({ userId, agentSlug: agent.slug, title });
    correspondenceOf(this.service).change(correspondence, userId, { threads: { ...threads, [agentId]: thread.id } });
    return thread;
  }

  /** Of an earlier conversation with the same person. */
  private threadWith(contact: Party, { id, userId }: Agent): Thread | undefined {
    return correspondenceOf(this.service)
      .of(userId)
      .filter((entry) => sidesFor(userId, entry).other.userId === contact.userId)
      .map(({ own }) => threadsOf(this.service).get(own[userId]?.threads?.[id] ?? ''))
      .find((thread) => thread && !thread.isDefault);
  }

  private follow(threadId: string, { type, data }: ThreadEvent): void {
    const task = this.current.get(threadId);
    if (type === 'assistant_message' && task && data.finish_reason === 'stop') task.answer = String(data.content ?? '');
    if (type !== 'user_message' && type !== 'execution_complete') return;
    this.current.delete(threadId);
    if (task?.answer) this.answer(task);
    const promptId = String(data.queue_item_id ?? '');
    const next = this.waiting.get(promptId);
    if (type !== 'user_message' || !next) return;
    this.waiting.delete(promptId);
    this.current.set(threadId, next);
  }

  private answer({ correspondence, letter, agent, answer }: Task): void {
    const round = letter.round + 1;
    const isFinal = letter.from.agentId !== undefined && round >= LAST_ROUND;
    const { onlyFor } = letter;
    correspondenceOf(this.service).send(correspondence, { from: agent, content: answer, round, isFinal, onlyFor });
  }

  private later(run: () => void): void {
    setTimeout(run, TYPING_MS * this.service.settings.pace).unref();
  }
}

export const correspondentsOf = areaState((service) => new Correspondents(service));
