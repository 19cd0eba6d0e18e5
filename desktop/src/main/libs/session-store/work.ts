/**
 * Whether an agent is at work. Everybody reports what they learn as a fact; this file alone makes a status of it.
 *
 * Two kinds of word come from the service. An event tells what has just happened. A summary tells how things stood when
 * it was made, which may be a moment ago: where it denies an event that is as fresh as itself, the event counts, and
 * whoever asked has to ask again.
 */
import type { SessionStatus, SessionStatusReason } from '../../../shared/types';

export type Turn = 'running' | 'suspended' | 'over';

export type WorkFact =
  /** A prompt or an answer leaves for the service. */
  | { type: 'sent' }
  /** The service has it; `sentAt` is the moment at which it left. */
  | { type: 'taken'; sentAt: number }
  /** It was refused, or got no answer; `answeredAt` is the moment at which it left, where it answers a question. */
  | { type: 'refused'; error: string; answeredAt?: number }
  /** It was taken back, or nobody waits for it any more. */
  | { type: 'given up' }
  /** An event tells that a turn has begun. */
  | { type: 'began' }
  /** So does one that may come late, after the end of the turn. */
  | { type: 'perhaps began' }
  /** An event, or the answer to a stop, tells that the turn is over as of a moment (now without one), or waits for the user. */
  | { type: 'ended'; turn: 'suspended' | 'over'; asOf?: number }
  /** A summary that was asked for at that moment. */
  | { type: 'summary'; turn: Turn; asOf: number; reason?: SessionStatusReason }
  | { type: 'rebuilding'; isUnderWay: boolean }
  /** The service has no such thread. */
  | { type: 'gone' };

export interface Work {
  /** Prompts and answers that are on their way to the service. */
  readonly underWay: number;
  readonly turn: Turn;
  /** The moment of the newest word on the turn, and that of the newest event. */
  readonly asOf: number;
  readonly toldAt: number;
  /** When the last turn began that an event told of. */
  readonly beganAt: number;
  /** The transcript is being built anew. */
  readonly isRebuilding: boolean;
  /** Why the last prompt or answer got nowhere. */
  readonly error?: string;
  readonly reason?: SessionStatusReason;
}

/** The service's summaries may be this much older than its events. */
const SUMMARY_LAG_MS = 1500;

const IDLE: Work = {
  underWay: 0,
  turn: 'over',
  asOf: Number.NEGATIVE_INFINITY,
  toldAt: Number.NEGATIVE_INFINITY,
  beganAt: Number.NEGATIVE_INFINITY,
  isRebuilding: false,
};

/** What a stored status tells after a start; every word of the service is newer. */
export const storedWork = (status: SessionStatus): Work => ({
  ...IDLE,
  turn: status === 'running' || status === 'syncing' ? 'running' : 'over',
  ...(status === 'error' && { error: '' }),
});

export function workAfter(work: Work, fact: WorkFact, now: number): Work {
  switch (fact.type) {
    case 'sent': {
      // It may begin a turn before there is an answer, so that an end which was told before says little.
      const toldAt = work.turn === 'running' ? work.toldAt : Number.NEGATIVE_INFINITY;
      return { ...work, underWay: work.underWay + 1, toldAt, error: undefined };
    }
    case 'taken': {
      const answered = withoutOne(work);
      // All of its turn may have been heard of before the answer.
      return work.beganAt > fact.sentAt ? answered : told(answered, 'running', now);
    }
    case 'refused': {
      const { error, answeredAt } = fact;
      // A question may be here before the word that the agent waits for its answer.
      const isWaiting = work.turn === 'running' && answeredAt !== undefined && work.beganAt <= answeredAt;
      const answered: Work = {
        ...withoutOne(work),
        ...(isWaiting && { turn: 'suspended', toldAt: Number.NEGATIVE_INFINITY }),
      };
      // The prompt failed, not what the agent is at work on.
      return statusOf(answered) === 'idle' ? { ...answered, error } : answered;
    }
    case 'given up':
      return withoutOne(work);
    case 'began':
      return { ...told(work, 'running', now), beganAt: now, error: undefined };
    case 'perhaps began':
      return now - work.toldAt < SUMMARY_LAG_MS ? work : workAfter(work, { type: 'began' }, now);
    case 'ended': {
      const { turn, asOf = now } = fact;
      if (asOf < work.toldAt) return work;
      const reason = turn === 'suspended' ? 'execution_suspended' : 'execution_complete';
      return { ...told(work, turn, now), reason, error: undefined };
    }
    case 'summary': {
      const { turn, asOf, reason = 'execution_complete' } = fact;
      if (asOf < work.asOf) return work;
      if (turn === work.turn) return { ...work, asOf };
      if (asOf - work.toldAt < SUMMARY_LAG_MS) return work;
      if (turn === 'running') return { ...work, turn, asOf, reason: undefined, error: undefined };
      return { ...work, turn, asOf, reason: turn === 'suspended' ? 'execution_suspended' : reason };
    }
    case 'rebuilding':
      return { ...work, isRebuilding: fact.isUnderWay };
    case 'gone':
      return { ...told(work, 'over', now), error: undefined };
  }
}

const withoutOne = (work: Work): Work => ({ ...work, underWay: Math.max(0, work.underWay - 1) });

const told = (work: Work, turn: Turn, now: number): Work => ({
  ...work,
  turn,
  asOf: now,
  toldAt: now,
  reason: undefined,
});

export function statusOf({ underWay, turn, isRebuilding, error }: Work): SessionStatus {
  if (isRebuilding) return 'syncing';
  if (underWay > 0 || turn === 'running') return 'running';
  return error === undefined ? 'idle' : 'error';
}

/** Whether the page has to hear of a change. */
export const looksAlike = (before: Work, after: Work): boolean =>
  statusOf(before) === statusOf(after) &&
  before.error === after.error &&
  // A question that waits keeps its tool waiting; the end of the turn doesn't.
  (statusOf(after) !== 'idle' || (before.turn === 'suspended') === (after.turn === 'suspended'));
