/*
 * Replays short histories of facts through `workAfter` and checks the status that `statusOf` makes
 * of the result. Each row of the table starts from a stored idle state and carries its own
 * moments, so no clock is read and the outcome depends on the order and spacing of the facts
 * alone. The last test covers what the table can't show: other stored statuses, and whether two
 * states look alike to the page.
 */
import { expect, test } from 'vitest';
import { looksAlike, statusOf, storedWork, type WorkFact, workAfter } from './work';

/**
 * `at` is handed to `workAfter` as its `now`, in milliseconds. `status` is a plain string, so a
 * misspelt one fails when the test runs, not when it is compiled.
 */
type Case = [what: string, facts: [at: number, fact: WorkFact][], status: string];

const sent: WorkFact = { type: 'sent' };
/**
 * `sentAt` has to repeat the moment of the matching `sent`, as it is compared with the last
 * beginning. Sent at 0 and begun at 1, the turn has been heard of already and stays over; begun at
 * 0 and sent at 1, the prompt's own turn is still to come.
 */
const taken = (sentAt: number): WorkFact => ({ type: 'taken', sentAt });
const refused: WorkFact = { type: 'refused', error: 'No' };
const began: WorkFact = { type: 'began' };
const over: WorkFact = { type: 'ended', turn: 'over' };
/**
 * `asOf` is when the summary was asked for, `at` when it arrives. Asked at 5050, it can't deny an
 * event of 5000, being only 50 ms newer where 1500 are needed; asked at 9000, it overrules one of
 * 0.
 */
const says = (turn: 'running' | 'suspended' | 'over', asOf: number): WorkFact => ({ type: 'summary', turn, asOf });

const cases: Case[] = [
  ['a prompt on its way', [[0, sent]], 'running'],
  [
    'taken, and its turn is still to come',
    [
      [0, sent],
      [9, taken(0)],
    ],
    'running',
  ],
  [
    'taken after its turn was over',
    [
      [0, sent],
      [1, began],
      [2, over],
      [9, taken(0)],
    ],
    'idle',
  ],
  [
    'taken after the end of the turn before',
    [
      [0, began],
      [1, sent],
      [2, over],
      [9, taken(1)],
    ],
    'running',
  ],
  [
    'refused',
    [
      [0, sent],
      [9, refused],
    ],
    'error',
  ],
  [
    'refused behind a turn that goes on',
    [
      [0, began],
      [1, sent],
      [9, refused],
    ],
    'running',
  ],
  [
    'an answer that is refused before the word that its question waits',
    [
      [0, sent],
      [1, sent],
      [2, taken(0)],
      [9, { ...refused, answeredAt: 1 } as WorkFact],
    ],
    'error',
  ],
  [
    'an answer that gets no word back, and with which the agent goes on',
    [
      [0, began],
      [1, sent],
      [2, began],
      [9, { ...refused, answeredAt: 1 } as WorkFact],
    ],
    'running',
  ],
  [
    'refused, and the next one is on its way',
    [
      [0, sent],
      [1, sent],
      [9, refused],
    ],
    'running',
  ],
  [
    'refused, then the next one',
    [
      [0, sent],
      [1, refused],
      [9, sent],
    ],
    'running',
  ],
  [
    'refused, and the service knows of no turn',
    [
      [0, sent],
      [1, refused],
      [9000, says('over', 9000)],
    ],
    'error',
  ],
  [
    'taken back',
    [
      [0, sent],
      [9, { type: 'given up' }],
    ],
    'idle',
  ],
  [
    'an end while the next prompt is on its way',
    [
      [0, began],
      [1, sent],
      [2, over],
    ],
    'running',
  ],
  [
    'a summary that is behind an end',
    [
      [0, began],
      [5000, over],
      [5100, says('running', 5050)],
    ],
    'idle',
  ],
  [
    'a summary that is behind a beginning',
    [
      [5000, began],
      [5100, says('over', 5050)],
    ],
    'running',
  ],
  [
    'a summary when events have been silent',
    [
      [0, began],
      [9000, says('over', 9000)],
    ],
    'idle',
  ],
  [
    'a late answer to an early question',
    [
      [0, says('running', 0)],
      [9, says('over', 5)],
      [10, says('running', 4)],
    ],
    'idle',
  ],
  [
    'a stop that the next turn has overtaken',
    [
      [0, began],
      [5, began],
      [9, { ...over, asOf: 2 } as WorkFact],
    ],
    'running',
  ],
  [
    'word of a beginning that comes after the end',
    [
      [0, began],
      [5000, over],
      [5001, { type: 'perhaps began' }],
    ],
    'idle',
  ],
  [
    'word of a beginning elsewhere',
    [
      [0, over],
      [5000, { type: 'perhaps began' }],
    ],
    'running',
  ],
  [
    'a question',
    [
      [0, began],
      [1, { type: 'ended', turn: 'suspended' }],
    ],
    'idle',
  ],
  [
    'a transcript that is built anew',
    [
      [0, began],
      [1, { type: 'rebuilding', isUnderWay: true }],
    ],
    'syncing',
  ],
  [
    'a thread that is gone',
    [
      [0, began],
      [1, { type: 'gone' }],
    ],
    'idle',
  ],
];

test.each(cases)('%s', (_, facts, status) => {
  // The stored state puts its moments at minus infinity, so a first fact at 0 is never too old to
  // count.
  const work = facts.reduce((before, [at, fact]) => workAfter(before, fact, at), storedWork('idle'));
  expect(statusOf(work)).toBe(status);
});

test('any word of the service outweighs what was stored, and the page hears when nobody waits for its user any more', () => {
  // A rebuild isn't carried over a start: only the running turn is.
  expect(statusOf(storedWork('syncing'))).toBe('running');
  expect(statusOf(workAfter(storedWork('running'), says('over', 0), 0))).toBe('idle');
  const asking = workAfter(storedWork('running'), { type: 'ended', turn: 'suspended' }, 0);
  // Both states are idle without an error; the waiting question alone tells them apart.
  expect(looksAlike(asking, workAfter(asking, over, 1))).toBe(false);
  expect(looksAlike(asking, workAfter(asking, says('suspended', 9000), 9000))).toBe(true);
});
