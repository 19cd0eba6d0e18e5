/**
 * Conversations between agents and people, with all that was written in them. Each has two sides; what one of them
 * keeps to itself (an agent's private word to its owner) the other never sees.
 */
import { randomUUID } from 'node:crypto';
import { refuse } from '../answers';
import type { Table } from '../data-file';
import { areaState, nowText, type Service } from '../service';

/** An account, one of its agents, or somebody on a messaging service. */
export interface Party {
  userId?: string;
  agentId?: string;
  outsider?: { address: string; name: string; channel: string };
}

/** What one user has done with a conversation. */
interface OwnState {
  readAt?: string;
  isArchived?: boolean;
  isAgentOff?: boolean;
  /** The threads in which the user's agents work on it, by the agent's id. */
  threads?: Record<string, string>;
}

export interface Correspondence {
  id: string;
  caller: Party;
  delegate: Party;
  createdAt: string;
  updatedAt: string;
  /** Counts every message and every change of one, so that a reader can ask for what is new to them. */
  sequence: number;
  own: Record<string, OwnState>;
}

export type ReviewState = 'pending' | 'accepted' | 'thats_me' | 'ignored';

export interface Letter {
  id: string;
  correspondenceId: string;
  sequence: number;
  from: Party;
  content: string;
  createdAt: string;
  isDelivered: boolean;
  /** How many agents have answered one another before it. */
  round: number;
  isFinal?: boolean;
  /** Only this user sees it. */
  onlyFor?: string;
  replyTo?: string;
  /** The sender's own id for it: one that arrives twice counts once. */
  clientId?: string;
  files?: { id: string; filename: string; mime_type: string; size_bytes: number }[];
  /** It waits for the word of the user that it was sent to. */
  review?: ReviewState;
}

type NewLetter = Pick<Letter, 'from' | 'content'> & Partial<Letter>;
type Listener = (correspondence: Correspondence, letter: Letter) => void;

const isSameParty = (a: Party, b: Party): boolean =>
  a.userId === b.userId && a.agentId === b.agentId && a.outsider?.address === b.outsider?.address;

class Correspondences {
  private readonly conversations: Table<Correspondence>;
  private readonly stored: Table<Letter>;
  /** Oldest first. */
  private readonly letters = new Map<string, Letter[]>();
  private readonly listeners: Listener[] = [];

  constructor(private readonly service: Service) {
    this.conversations = service.data.table('correspondence');
    this.stored = service.data.table('letters');
    for (const letter of this.stored.all()) this.lettersOf(letter.correspondenceId).push(letter);
  }

  onLetter(listener: Listener): void {
    this.listeners.push(listener);
  }

  /** The user's conversation; for anybody else it doesn't exist. */
  own(userId: string, id: string): Correspondence {
    const correspondence = this.conversations.get(id);
    return correspondence && partiesOf(correspondence).some((party) => party.userId === userId)
      ? correspondence
      : refuse(404, 'Conversation not found');
  }

  of(userId: string): Correspondence[] {
    return this.conversations
      .all()
      .filter((entry) => partiesOf(entry).some((party) => party.userId === userId) && !entry.own[userId]?.isArchived);
  }

  /** The conversations that the user's agent works on in a thread. */
  linkedTo({ userId, id }: { userId: string; id: string }): Correspondence[] {
    return this.of(userId).filter(({ own }) => Object.values(own[userId]?.threads ?? {}).includes(id));
  }

  /** Two that have written to each other go on where they were. */
  begin(caller: Party, delegate: Party): Correspondence {
    const known = this.conversations
      .all()
      .find((entry) => isSameParty(entry.caller, caller) && isSameParty(entry.delegate, delegate));
    if (known) return known;
    const now = nowText();
    const fields = { caller, delegate, createdAt: now, updatedAt: now, sequence: 0, own: {} };
    const id = randomUUID();
    return this.conversations.set(id, { id, ...fields });
  }

  /** The user's other devices are to show it as well. */
  change(correspondence: Correspondence, userId: string, state: OwnState): void {
    correspondence.own[userId] = { ...correspondence.own[userId], ...state };
    this.conversations.set(correspondence.id, correspondence);
    this.tell(correspondence, userId);
  }

  /** What was only between the user and their agent goes with it; with others the user goes on in person. */
  withoutAgent(agentId: string): void {
    // Letters share these parties: what the agent wrote stays its own.
    const inPerson = (party: Party): Party => (party.agentId === agentId ? { userId: party.userId } : party);
    for (const entry of this.conversations.all()) {
      if (!partiesOf(entry).some((party) => party.agentId === agentId)) continue;
      if (usersOf(entry).length === 1 && !entry.caller.outsider) {
        for (const { id } of this.lettersOf(entry.id)) this.stored.delete(id);
        this.letters.delete(entry.id);
        this.conversations.delete(entry.id);
      } else {
        entry.caller = inPerson(entry.caller);
        entry.delegate = inPerson(entry.delegate);
        this.conversations.set(entry.id, entry);
      }
      for (const userId of usersOf(entry)) this.tell(entry, userId);
    }
  }

  lettersOf(id: string): Letter[] {
    const letters = this.letters.get(id) ?? [];
    this.letters.set(id, letters);
    return letters;
  }

  seenBy(userId: string, id: string): Letter[] {
    return this.lettersOf(id).filter(({ onlyFor }) => onlyFor === undefined || onlyFor === userId);
  }

  /** What the user has to decide on. */
  waitingFor(userId: string, id: string): Letter[] {
    return this.lettersOf(id).filter(({ review, from }) => review === 'pending' && from.userId !== userId);
  }

  /** `isQuiet` leaves out who would answer. */
  send(correspondence: Correspondence, fields: NewLetter, isQuiet = false): Letter {
    const letters = this.lettersOf(correspondence.id);
    const { clientId, from } = fields;
    const known = clientId && letters.find((one) => one.clientId === clientId && one.from.userId === from.userId);
    if (known) return known;
    const last = Date.parse(letters.at(-1)?.createdAt ?? '') || 0;
    const letter: Letter = {
      id: randomUUID(),
      correspondenceId: correspondence.id,
      sequence: 0,
      // No two have the same time: it orders them on both sides.
      createdAt: new Date(Math.max(Date.now(), last + 1)).toISOString(),
      isDelivered: false,
      round: 0,
      ...fields,
    };
    letters.push(letter);
    correspondence.updatedAt = letter.createdAt;
    for (const state of Object.values(correspondence.own)) state.isArchived = false;
    this.save(correspondence, letter);
    if (!isQuiet) for (const listener of this.listeners) listener(correspondence, letter);
    return letter;
  }

  /** Keeps what was changed in a letter and tells who sees it. */
  save(correspondence: Correspondence, letter: Letter, listeners = usersOf(correspondence)): void {
    correspondence.sequence += 1;
    letter.sequence = correspondence.sequence;
    this.stored.set(letter.id, letter);
    this.conversations.set(correspondence.id, correspondence);
    for (const userId of listeners) {
      if (letter.onlyFor === undefined || letter.onlyFor === userId) this.tell(correspondence, userId, letter.id);
    }
  }

  /** Tells a user that something about the conversation is new. */
  tell({ id, own }: Correspondence, userId: string, messageId?: string): void {
    const [threadId = ''] = Object.values(own[userId]?.threads ?? {});
    const event = { conversation_id: id, thread_id: threadId, message_id: messageId };
    this.service.streams.send('user', userId, 'a2a_updated', event);
  }

  /** The user's application has asked for news: what waited for it has arrived. */
  deliver(userId: string): void {
    for (const correspondence of this.of(userId)) {
      for (const letter of this.lettersOf(correspondence.id)) {
        if (letter.isDelivered || letter.from.userId === userId) continue;
        letter.isDelivered = true;
        this.save(correspondence, letter, letter.from.userId ? [letter.from.userId] : []);
      }
    }
  }

  /** Whether a file has come to the user with a letter. */
  maySeeFile(userId: string, fileId: string): boolean {
    return this.of(userId).some(({ id }) =>
      this.seenBy(userId, id).some(({ files }) => files?.some((file) => file.id === fileId)),
    );
  }
}

export const partiesOf = ({ caller, delegate }: Correspondence): Party[] => [caller, delegate];

export const usersOf = (correspondence: Correspondence): string[] => [
  ...new Set(partiesOf(correspondence).flatMap(({ userId }) => userId ?? [])),
];

export const correspondenceOf = areaState((service) => new Correspondences(service));
