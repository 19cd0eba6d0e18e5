/*
 * Runs the sign-in store through whole journeys against a faked back end, then checks the step,
 * the messages and the calls that went out. Before each test the faked methods are set to succeed;
 * a test overwrites an entry in `answers` to play a refusal or a broken call, and `calls` logs
 * each method name with its arguments. `go` performs moves one after another on the latest state.
 * The clock is faked too, so waiting times can be compared as exact numbers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FirstPartyAuthResult } from '../../../shared/types';
import { overrideBridge } from '../../services/desktop-bridge';
import { createSignInFlow, loginResendTime, type SignInFlow } from './sign-in-flow';

/**
 * An `Error` stored here is thrown by the faked method instead of being returned, which is how a
 * test plays a call that breaks.
 */
const answers: Record<string, FirstPartyAuthResult | Error> = {};
const calls: unknown[][] = [];
const names = [
  'openProviderLogin',
  'sendEmailCode',
  'verifyEmailCode',
  'continueWithPassword',
  'requestPasswordReset',
  'verifyPasswordResetCode',
  'verifyEmailCodeForPasswordReset',
  'completePasswordReset',
  'cancelPasswordReset',
];
const onLeave = vi.fn();
let flow: ReturnType<typeof createSignInFlow>;
let restore: () => void;

beforeEach(() => {
  // Time stands still unless a test moves it, so a wait of 90 seconds from this start ends at
  // exactly 1_000_090_000.
  vi.useFakeTimers({ now: 1_000_000_000 });
  for (const name of names) answers[name] = { success: true };
  // Emptied in place, because the faked methods push into this same array.
  calls.length = 0;
  const auth = names.map((name) => [
    name,
    async (...args: unknown[]) => {
      calls.push([name, ...args]);
      const answer = answers[name]!;
      if (answer instanceof Error) throw answer;
      // A copy is handed out because the flow may write a default error text into the result it
      // receives, which would otherwise change the stored answer.
      return { ...answer };
    },
  ]);
  restore = overrideBridge({ auth: Object.fromEntries(auth) });
  flow = createSignInFlow(onLeave);
  // The spaces around the address must not reach the back end: the expected calls below hold the
  // trimmed form.
  flow.getState().change({ email: ' ada@kavu.example ' });
});
afterEach(() => {
  restore();
  vi.useRealTimers();
});

const now = () => flow.getState();
type Move = (state: SignInFlow) => unknown;
/**
 * Reads the state again before each move, since a snapshot taken earlier would still show the old
 * fields, and waits for a move to finish before the next one starts.
 */
async function go(...moves: Move[]): Promise<SignInFlow> {
  for (const move of moves) await move(now());
  return now();
}
const type =
  (fields: Parameters<SignInFlow['change']>[0]): Move =>
  (state) =>
    state.change(fields);
const answer =
  (name: string, result: FirstPartyAuthResult | Error): Move =>
  () => {
    answers[name] = result;
  };
const sendCode: Move = (state) => state.sendLoginCode();
const back: Move = (state) => state.back();
const toPassword: Move = (state) => state.continueWithPassword();
const submitPassword: Move = (state) => state.submitPassword();
const forgot: Move = (state) => state.forgotPassword();
/**
 * Shifts the date without firing timers, which is enough here because the flow compares timestamps
 * and sets no timer.
 */
const later = (seconds: number) => () => vi.setSystemTime(Date.now() + seconds * 1000);

test('a code signs in, with the password typed before it', async () => {
  expect(await go(sendCode)).toMatchObject({ step: 'code', busy: false });
  expect(loginResendTime(now())).toBe(Date.now() + 60_000);
  await go(type({ code: '12345' }), (state) => state.submitCode());
  expect(now().error).toBe('Enter the 6-digit verification code.');
  // Separators are dropped, so '12 34-56' goes out as '123456'. The five digits tried before were
  // refused without a call, which is why the log holds one verification. Its last argument is
  // undefined because no password was typed.
  await go(type({ code: '12 34-56' }), (state) => state.submitCode());
  expect(calls).toEqual([
    ['sendEmailCode', 'ada@kavu.example'],
    ['verifyEmailCode', 'ada@kavu.example', '123456', undefined],
  ]);
});

test.each<[string, Move[], object]>([
  ['nothing typed', [type({ email: '  ' }), sendCode], { step: 'email', error: 'Enter your email.' }],
  [
    'a refused code',
    [answer('sendEmailCode', { success: false, error: 'Try later.' }), sendCode],
    { step: 'email', error: 'Try later.' },
  ],
  [
    'a broken call',
    [answer('sendEmailCode', new Error('gone')), sendCode],
    { step: 'email', error: 'Something went wrong. Please try again.' },
  ],
  [
    'a code sent a moment ago',
    [answer('sendEmailCode', { success: false, error: 'x', retryAfterSeconds: 90 }), sendCode],
    {
      step: 'code',
      error: null,
      notice: 'A code was recently requested. Check your inbox.',
      loginRetryUntil: 1_000_090_000,
    },
  ],
  [
    'a provider that opens',
    [(state) => state.openProvider('google')],
    { step: 'email', notice: 'Your browser has opened. Finish signing in there.' },
  ],
  [
    'a provider that does not open',
    [
      answer('openProviderLogin', new Error('Unable to open sign-in. Please try again.')),
      (state) => state.openProvider('apple'),
    ],
    { step: 'email', error: 'Unable to open sign-in. Please try again.' },
  ],
  [
    'a short password',
    [toPassword, type({ password: '1234567' }), submitPassword],
    { step: 'password', error: 'Use at least 8 characters for your password.' },
  ],
])('after %s', async (_name, moves, expected) => {
  // Each row must also end with `busy` false, so a refusal or a thrown error may not leave the
  // form locked.
  expect(await go(...moves)).toMatchObject({ busy: false, ...expected });
});

test.each([
  ['passwordConfirmationRequired', ['continueWithPassword', 'sendEmailCode']],
  // The service has sent the code already.
  ['emailConfirmationRequired', ['continueWithPassword']],
])('a password answered with %s asks for a code and keeps the password for it', async (requirement, expectedCalls) => {
  // The answer counts as unsuccessful and has an error text, yet the state is expected to show no
  // error: a demanded confirmation is a next step.
  answers.continueWithPassword = { success: false, error: 'Enter the verification code.', [requirement]: true };
  const state = await go(toPassword, type({ password: 'long enough' }), submitPassword);
  expect(state).toMatchObject({ step: 'code', error: null, password: 'long enough' });
  // In the first row no code is known to be on its way, so the flow asks for one itself. In the
  // second a further call would send a needless second code.
  expect(calls.map(([name]) => name)).toEqual(expectedCalls);
  // The next address must not get it.
  expect(await go(back)).toMatchObject({ step: 'email', password: '' });
});

test('a forgotten password is reset with the code in the inbox while it is fresh, else with a new one', async () => {
  // The code is 30 seconds old here, within the 60 that count as fresh. Going back twice passes
  // the password step and returns to the code step; after 90 more seconds the code is 120 seconds
  // old and a new one has to be requested.
  expect(await go(sendCode, later(30), toPassword, forgot)).toMatchObject({ step: 'reset-code', resetOrigin: 'login' });
  expect(await go(back, back)).toMatchObject({ step: 'code' });
  expect(await go(toPassword, later(90), forgot)).toMatchObject({ step: 'reset-request' });
  expect(await go((state) => state.requestResetCode())).toMatchObject({ step: 'reset-code', resetOrigin: 'recovery' });

  await go(type({ code: '123456' }), (state) => state.submitResetCode());
  expect(calls.at(-1)).toEqual(['verifyPasswordResetCode', 'ada@kavu.example', '123456']);
  await go(type({ newPassword: 'long enough', confirmPassword: 'other' }), (state) => state.submitNewPassword());
  expect(now()).toMatchObject({ step: 'reset-password', error: 'Passwords do not match.' });
  await go(type({ confirmPassword: 'long enough' }), (state) => state.submitNewPassword());
  expect(calls.at(-1)).toEqual(['completePasswordReset', 'long enough']);

  // A reset that began with its own request leads back to that request, and leaving the
  // new-password step also tells the back end to cancel.
  expect(await go(back)).toMatchObject({ step: 'reset-request' });
  expect(calls.at(-1)).toEqual(['cancelPasswordReset']);
});

test('no code is on its way to an address that was typed after it was sent', async () => {
  const toBen = type({ email: 'ben@kavu.example' });
  // Typing the second address wipes the sending time of the first, so the code sent seconds ago
  // doesn't count as fresh and the reset starts with a request. The empty password is refused on
  // the way, and that error must be gone too.
  expect(await go(sendCode, back, toBen, toPassword, submitPassword, forgot)).toMatchObject({
    step: 'reset-request',
    error: null,
  });
  expect(loginResendTime(now())).toBe(0);
  // Neither does Back lead to the step that would say so.
  await go(back, back, sendCode, toPassword, later(90), forgot);
  expect(await go(type({ email: 'cleo@kavu.example' }), back, back)).toMatchObject({ step: 'email' });
});

test('the answer of a step that the user has left does not move the next one', async () => {
  // Deliberately not awaited: the call is already out and `busy` is set when Back is pressed, so
  // its successful answer arrives late and must not open the code step.
  const sending = now().sendLoginCode();
  now().back();
  await sending;
  expect(onLeave).toHaveBeenCalled();
  expect(now()).toMatchObject({ step: 'email', busy: false, error: null });

  answers.continueWithPassword = { success: false, error: 'Wrong password.' };
  await go(toPassword, type({ password: 'long enough' }));
  // The same race with a refusal: 'Wrong password.' arrives after the reset has been opened and
  // must not show up there.
  const checking = now().submitPassword();
  now().forgotPassword();
  await checking;
  expect(now()).toMatchObject({ step: 'reset-request', busy: false, error: null });
});
