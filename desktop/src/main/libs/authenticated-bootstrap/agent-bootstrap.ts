import { reportHandled } from '../../../shared/report-handled';
import type { AgentRecord } from '../../../shared/types';
import {
  ensureDefaultAgentMachineBound,
  ensureLocalAgentFilesReady,
  getAll,
  syncLocalDesktopBridgeConfigs,
} from '../agent-store';
import { currentUserId } from '../auth';
import { fetchDefaultThread } from '../backend-client';
import { withBridgesInStep } from '../channel-bridges/in-step';
import { listThread } from '../startup-sync';
import { ensureDefaultUserScopeMachineId } from '../user-config';

/** Makes the user's agents ready on this computer, one kind of work after the other. Never fails. */
export async function runAuthenticatedDesktopBootstrap(prefix: string): Promise<void> {
  try {
    const userId = await currentUserId();
    await ensureDefaultUserScopeMachineId();
    await bindUnboundAgents(prefix);
    const agents = (await getAll()).filter(isHosted);
    // Whoever has signed in meanwhile would find this user's agents among their own files.
    if ((await currentUserId()) !== userId) return;
    await forAll(agents, `${prefix} Failed to seed local files for`, (agent) =>
      ensureLocalAgentFilesReady(agent.slug, agent),
    );
    await withBridgesInStep(() =>
      forAll(agents, `${prefix} Failed to sync local desktop bridge configs for`, ({ slug }) =>
        syncLocalDesktopBridgeConfigs(slug),
      ),
    );
    await forAll(agents, `${prefix} Failed to ensure main thread for`, async ({ slug }) => {
      const { thread_id } = await fetchDefaultThread(slug);
      await listThread(thread_id);
    });
  } catch (error) {
    reportHandled(error);
    console.error(`${prefix} Failed to ensure agent main threads:`, error);
  }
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

async function forAll(
  agents: AgentRecord[],
  failureText: string,
  work: (agent: AgentRecord) => Promise<unknown>,
): Promise<void> {
  await Promise.all(
    agents.map(async (agent) => {
      try {
        await work(agent);
      } catch (error) {
        reportHandled(error);
        console.error(`${failureText} ${agent.slug}:`, error);
      }
    }),
  );
}
