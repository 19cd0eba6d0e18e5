/**
 * What must end before another identity may begin.
 *
 * A change of user queues one clean-up. Clean-ups run one at a time, in order, through the hook that the shell
 * installs. While one is queued, running or failed, no token is handed out; a failed one stays recorded and is
 * run again by the next sign-in, sign-out or clean-up. Every change moves the generation on, by which work that
 * was waiting meanwhile knows that it has been overtaken.
 */
import { reportHandled } from '../../../shared/report-handled';

export type IdentityCleanupReason = 'account_switch' | 'logout' | 'refresh_failed';
export type BeforeIdentityChange = (userId: string, reason: IdentityCleanupReason) => Promise<void> | void;

interface IdentityCleanupRequest {
  userId: string;
  reason: IdentityCleanupReason;
}

let authGeneration = 0;
let identityChangesPending = 0;
let identityCleanup: Promise<void> = Promise.resolve();
let failedIdentityCleanup: IdentityCleanupRequest | null = null;
let beforeIdentityChange: BeforeIdentityChange | null = null;

export function setBeforeAuthIdentityChange(hook: BeforeIdentityChange): void {
  beforeIdentityChange = hook;
}

export const isIdentityCleanupPending = (): boolean => identityChangesPending > 0 || failedIdentityCleanup !== null;

/** The clean-up that failed last and must still succeed. */
export const getFailedIdentityCleanup = (): Readonly<IdentityCleanupRequest> | null => failedIdentityCleanup;

/** Resolves once the clean-ups queued so far have ended, well or not. */
export const identityCleanupsEnded = (): Promise<void> => identityCleanup;

export const currentGeneration = (): number => authGeneration;

export function nextGeneration(): number {
  authGeneration += 1;
  return authGeneration;
}

/** Fails when the clean-up fails; later ones run all the same. */
export function cleanPreviousIdentity(userId: string, reason: IdentityCleanupReason): Promise<void> {
  nextGeneration();
  identityChangesPending += 1;
  const step = identityCleanup.then(async () => {
    try {
      await runStep({ userId, reason });
    } finally {
      identityChangesPending -= 1;
    }
  });
  identityCleanup = step.catch((error) => reportHandled(error));
  return step;
}

async function runStep(request: IdentityCleanupRequest): Promise<void> {
  const failed = failedIdentityCleanup;
  if (failed && failed.userId !== request.userId) await run(failed);
  // An expiry asks for less than a sign-out or a switch; it must not stand in for one that is still owed.
  const owed = failed?.userId === request.userId && request.reason === 'refresh_failed';
  await run(owed ? failed : request);
}

async function run(request: IdentityCleanupRequest): Promise<void> {
  failedIdentityCleanup = request;
  await beforeIdentityChange?.(request.userId, request.reason);
  failedIdentityCleanup = null;
}
