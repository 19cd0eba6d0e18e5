import { setTimeout as pause } from 'node:timers/promises';
import { settleInTurn } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
import type { AgentRecord } from '../../../shared/types';
import {
  bridgeAccounts,
  ensureDefaultAgentMachineBound,
  ensureLocalAgentFilesReady,
  getAll,
  isDeleted,
  syncLocalDesktopBridgeConfigs,
  userRootOf,
} from '../agent-store';
import { currentUserId, getSafeUserId } from '../auth';
import { fetchDefaultThread } from '../backend-client';
import { releaseAccountsOf, withBridgesInStep } from '../channel-bridges/in-step';
import { listThread } from '../startup-sync';
import { ensureDefaultUserScopeMachineId } from '../user-config';

const FIRST_RETRY_MS = 5000;
const SLOWEST_RETRY_MS = 300_000;

/**
 * Makes the user's agents ready on this computer, one kind of work after the other. Never fails: what the service had no
 * answer for is done later, for as long as the user stays.
 */
export async function runAuthenticatedDesktopBootstrap(prefix: string): Promise<void> {
  const userId = await currentUserId();
  const isDone = async () => (await currentUserId()) !== userId || (await makeReady(prefix, userId));
  if (!(await isDone())) void repeat(isDone);
}

async function repeat(isDone: () => Promise<boolean>): Promise<void> {
  for (let delay = FIRST_RETRY_MS; ; delay = Math.min(delay * 2, SLOWEST_RETRY_MS)) {
    await pause(delay, undefined, { ref: false });
    if (await isDone()) return;
  }
}

/** False when something is left to be done. */
async function makeReady(prefix: string, userId: string | null): Promise<boolean> {
  try {
    await ensureDefaultUserScopeMachineId();
    await bindUnboundAgents(prefix);
    const all = await getAll();
    const agents = all.filter(isHosted);
    // Whoever has signed in meanwhile would find this user's agents among their own files.
    if ((await currentUserId()) !== userId) return true;
    const isSeeded = await forAll(agents, `${prefix} Failed to seed local files for`, (agent) =>
      ensureLocalAgentFilesReady(agent.slug, agent),
    );
    const isSynced = await withBridgesInStep(() =>
      forAll(agents, `${prefix} Failed to sync local desktop bridge configs for`, ({ slug }) =>
        syncLocalDesktopBridgeConfigs(slug),
      ),
    );
    const hasThreads = await forAll(agents, `${prefix} Failed to ensure main thread for`, async ({ slug }) => {
      const { thread_id } = await fetchDefaultThread(slug);
      await listThread(thread_id);
    });
    // Only now it is known whether an account of a deleted agent has gone over to another one.
    if (isSynced) await releaseDeletedAgents(all, userId);
    return isSeeded && isSynced && hasThreads;
  } catch (error) {
    reportHandled(error);
    console.error(`${prefix} Failed to ensure agent main threads:`, error);
    return false;
  }
}

async function releaseDeletedAgents(agents: AgentRecord[], userId: string | null): Promise<void> {
  const safeUserId = await getSafeUserId();
  if (!safeUserId) return;
  const known = agents.map(({ slug }) => slug);
  const slugs = new Set(bridgeAccounts(userRootOf(safeUserId)).map(({ slug }) => slug));
  const deleted: string[] = [];
  for (const slug of slugs) if (!known.includes(slug) && (await isDeleted(slug))) deleted.push(slug);
  // By now it may be the next user, whose agents these are not.
  if ((await currentUserId()) === userId) await releaseAccountsOf(safeUserId, deleted);
}

async function bindUnboundAgents(prefix: string): Promise<void> {
  try {
    await ensureDefaultAgentMachineBound();
  } catch (error) {
    reportHandled(error);
    console.error(`${prefix} Failed to bind unbound agents:`, error);
  }
}

/** An agent that runs elsewhere has no files here. */
const isHosted = (agent: AgentRecord): boolean =>
  agent.execution_mode !== 'external_runtime' && !agent.external_runtime;

/** Tells whether it worked for each of them. */
async function forAll(
  agents: AgentRecord[],
  failureText: string,
  work: (agent: AgentRecord) => Promise<unknown>,
): Promise<boolean> {
  const outcomes = await settleInTurn(agents, work);
  outcomes.forEach((outcome, index) => {
    if (outcome.status === 'fulfilled') return;
    reportHandled(outcome.reason);
    console.error(`${failureText} ${agents[index]?.slug}:`, outcome.reason);
  });
  return outcomes.every(({ status }) => status === 'fulfilled');
}
