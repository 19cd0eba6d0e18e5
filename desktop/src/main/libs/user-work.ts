/**
 * All that runs in the background for the signed-in user, started and stopped as one.
 *
 * Each service brings its own hooks and knows nothing of the others; where one order matters, it is that of the table
 * which the start sequence installs. A service that fails is logged and keeps no other from its turn.
 */
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { AuthStateChangeEvent } from './auth';

export interface UserService {
  /** What a log line calls it. */
  name: string;
  /** Before the window opens, and waited for: clears away what a run that was killed has left behind. */
  prepare?: () => unknown;
  /** Somebody has signed in, or is still signed in from the last run. Harmless when it runs already. */
  start?: (logPrefix: string) => void;
  /** The session has begun, was renewed or has ended; comes before what follows from it. */
  onAuthChange?: (event: AuthStateChangeEvent) => void;
  /** The same user's connections are opened anew: under a new token, or because the network has changed. */
  reconnect?: (reason: string) => void;
  /** The computer has slept. Connections are opened anew before. */
  onResume?: () => void;
  onWindowFocus?: () => void;
  /** Ends connections and loops at once, and lets nothing new begin. Harmless when nothing runs. */
  stop?: (reason: string) => void;
  /** Ends programs and servers, and waits for them. At a change of user what serves every user goes on. */
  end?: (isQuitting: boolean) => unknown;
  /** The user has signed out or given way to another: takes back what would work on without the application. */
  forget?: (userId: string) => Promise<void>;
}

let services: readonly UserService[] = [];

export function installUserServices(table: readonly UserService[]): void {
  services = table;
}

export const startUserWork = (logPrefix: string): void => tell('start', logPrefix);
export const reconnectUserWork = (reason: string): void => tell('reconnect', reason);
export const stopUserWork = (reason: string): void => tell('stop', reason);
export const resumeUserWork = (): void => tell('onResume');
export const tellWindowFocus = (): void => tell('onWindowFocus');
export const tellAuthChange = (event: AuthStateChangeEvent): void => tell('onAuthChange', event);

export const prepareUserWork = async (): Promise<void> => void (await ask('prepare'));

/** Fails when a service could not end; the others have ended then all the same. */
export async function endUserWork(isQuitting = false): Promise<void> {
  const [failure] = await ask('end', isQuitting);
  if (failure) throw failure.error;
}

export const forgetUser = async (userId: string): Promise<void> => void (await ask('forget', userId));

type Hook = Exclude<keyof UserService, 'name'>;
type ArgumentsOf<Name extends Hook> = Parameters<NonNullable<UserService[Name]>>;

function tell<Name extends Hook>(hook: Name, ...args: ArgumentsOf<Name>): void {
  for (const service of services) {
    try {
      call(service, hook, args);
    } catch (error) {
      note(service, hook, error);
    }
  }
}

/** One after the other. */
async function ask<Name extends Hook>(hook: Name, ...args: ArgumentsOf<Name>): Promise<{ error: unknown }[]> {
  const failures: { error: unknown }[] = [];
  for (const service of services) {
    try {
      await call(service, hook, args);
    } catch (error) {
      note(service, hook, error);
      failures.push({ error });
    }
  }
  return failures;
}

const call = (service: UserService, hook: Hook, args: unknown[]): unknown =>
  (service[hook] as ((...args: unknown[]) => unknown) | undefined)?.(...args);

function note({ name }: UserService, hook: Hook, error: unknown): void {
  reportHandled(error);
  console.error(`[user-work] ${name}: ${hook} failed: ${errorText(error)}`);
}
