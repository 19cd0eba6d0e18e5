/**
 * `kavu://` links. They come from the operating system, from the command line of this start and from that of a
 * later one. Until the page is ready only the last one is kept.
 */
import { randomUUID } from 'node:crypto';
import { parseLoginCallback } from '../../../../../shared/auth/login-attempt';
import { parseDocumentTaskLink } from '../../../shared/document-task-link';
import { reportHandled } from '../../../shared/report-handled';
import { isWindowReady, pushToMainWindow } from '../../main-window';
import { parseSessionDeepLink } from '../session-deep-link';
import { acceptAuthCallback } from '../sign-in';
import { publishSessionOpen } from './session-open';

let pendingDeepLink: string | null = null;

/** The first link on a command line. */
export const findDeepLink = (argv: readonly string[]): string | undefined =>
  argv.find((argument) => argument.startsWith('kavu://'));

/**
 * A link that has just arrived: handled at once when the page is ready, else kept in place of an earlier one.
 * The answer of a browser sign-in never waits: the page is ready only once somebody is signed in.
 */
export function receiveDeepLink(url: string): void {
  if (isWindowReady() || (URL.canParse(url) && isRoute(new URL(url), 'auth-callback'))) void handleDeepLink(url);
  else pendingDeepLink = url;
}

/** The link with which this process was started; one that arrived since then is newer and stays. */
export function keepStartLink(argv: readonly string[]): void {
  pendingDeepLink ??= findDeepLink(argv) ?? null;
}

export function maybeProcessPendingDeepLink(): void {
  if (!isWindowReady() || !pendingDeepLink) return;
  const url = pendingDeepLink;
  pendingDeepLink = null;
  void handleDeepLink(url);
}

/** Never fails. The link itself stays out of the log: it may carry a sign-in. */
export async function handleDeepLink(url: string): Promise<void> {
  console.info('[deep-link] Received app link');
  try {
    await route(url, new URL(url));
  } catch (error) {
    reportHandled(error);
    console.error('[deep-link] Failed to process app link');
  }
}

async function route(link: string, url: URL): Promise<void> {
  if (url.protocol !== 'kavu:') return;
  const documentTask = parseDocumentTaskLink(link);
  if (documentTask) return publishSessionOpen(null, undefined, documentTask);

  const target = parseSessionDeepLink(link);
  if (target) {
    return publishSessionOpen(
      target.kind === 'thread' ? target.threadId : null,
      target.kind === 'request' ? target.requestId : undefined,
      undefined,
      target.kind === 'marketplace' ? target.publicationId : undefined,
    );
  }
  if (isRoute(url, 'billing-return')) return publishBillingReturn();
  if (isRoute(url, 'auth-callback') && !(await acceptAuthCallback(parseLoginCallback(link), 'deep-link'))) {
    console.warn('[deep-link] Rejected unrequested, expired or invalid auth callback');
  }
}

/** A link written with an empty host has its route in the path. */
const isRoute = (url: URL, route: string): boolean => url.host === route || url.pathname === `//${route}`;

/** The browser has come back from a hosted billing page: the page refreshes what it shows of it. */
export function publishBillingReturn(): void {
  pushToMainWindow('billing-return', { id: randomUUID(), receivedAt: new Date().toISOString() });
}
