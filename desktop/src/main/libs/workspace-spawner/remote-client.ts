/** Speaking with a running remote client: its tokens, the word to reconnect, and what it reports. */

import { readWorkspaceDiagnostic } from '../../../../../shared/diagnostics/workspace-diagnostic';
import { singleFlight } from '../../../shared/async';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { isUserRootWorkspaceId } from '../../../shared/workspace-id';
import { createWorkspaceSpawnToken } from '../backend-client';
import { writeChildLine } from '../child-program';
import { reportDiagnostic } from '../diagnostics';
import { isCurrentClient, isHandingOver, isLive, isShuttingDown, type SpawnedClient, spawnedClients } from './clients';
import { TAG } from './tracking';

type RemoteClientStdinCommand = { type: 'user-token' | 'workspace-token'; token: string };

const command = (type: RemoteClientStdinCommand['type'], token: string): string =>
  JSON.stringify({ type, token } satisfies RemoteClientStdinCommand);

/** Every wait for a token ends with it or with the client. */
const tokenRefreshes = singleFlight<SpawnedClient, void>();

/** Gives a client a fresh credential for its connection. Those who ask at the same time share one. */
export const refreshWorkspaceConnectionToken = (client: SpawnedClient): Promise<void> =>
  tokenRefreshes(client, async () => {
    const { workspaceId, clientId, process } = client;
    const check = () => {
      if (isShuttingDown() || isHandingOver(workspaceId) || !isCurrentClient(client) || !isLive(client)) {
        throw new Error('Remote client process is unavailable');
      }
    };
    check();
    const token = await createWorkspaceSpawnToken(workspaceId, clientId);
    check();
    await writeChildLine(process, command('workspace-token', token));
  });

export const sendReconnect = ({ process }: SpawnedClient): Promise<void> => writeChildLine(process, 'reconnect-now');

/** The user's own token, with which the user-root client serves the local agents. */
export const sendUserToken = ({ process }: SpawnedClient, accessToken: string): Promise<void> =>
  writeChildLine(process, command('user-token', accessToken));

export function receiveClientMessage(client: SpawnedClient, message: unknown): void {
  if ((message as { type?: unknown } | null)?.type !== 'workspace-token-refresh') {
    const diagnostic = readWorkspaceDiagnostic(message);
    if (diagnostic) reportDiagnostic(diagnostic.event, diagnostic.details, diagnostic.occurredAt);
    return;
  }
  if (!isCurrentClient(client)) return;
  refreshWorkspaceConnectionToken(client).catch((error) => {
    reportHandled(error);
    console.warn(`${TAG} Failed to renew helper connection token`);
  });
}

/** After a sleep, or when the network has changed, each client connects anew. Never fails. */
export async function signalWorkspaceReconnects(): Promise<void> {
  await Promise.all(
    [...spawnedClients.values()].filter(isLive).map(async (client) => {
      try {
        await refreshWorkspaceConnectionToken(client);
        await sendReconnect(client);
      } catch (error) {
        reportHandled(error);
        console.warn(`${TAG} Failed to refresh and reconnect ${client.workspaceId}:`, error);
      }
    }),
  );
}

export function updateRemoteClientUserTokens(accessToken: string): void {
  for (const client of spawnedClients.values()) {
    if (!isUserRootWorkspaceId(client.workspaceId) || !isLive(client)) continue;
    sendUserToken(client, accessToken).catch((error) => {
      reportHandled(error);
      console.warn(`${TAG} Failed to refresh local-agent auth for ${client.workspaceId}:`, errorText(error));
    });
  }
}
