/** Another computer of the user, of which only one folder is connected: its remote client runs here. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import type { LocalService } from '../service';
import type { AccountTokens } from '../service/control';

/**
 * Three steps in a fixed order: the spawn token comes first because the client gets it through its
 * environment, then the process starts, then the wait request holds the caller back until the
 * service answers it.
 */
export async function connectOtherComputer(
  { url }: LocalService,
  { userId, accessToken }: AccountTokens,
  workspace: string,
  folder: string,
): Promise<{ disconnect: () => Promise<void> }> {
  // A body decides the method: without one this is a GET, and `JSON.stringify(undefined)` stays
  // undefined, which matters because fetch refuses a GET with a body.
  const request = async (path: string, body?: object) => {
    const headers = { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' };
    const answer = await fetch(url + path, { method: body ? 'POST' : 'GET', headers, body: JSON.stringify(body) });
    return (await answer.json()) as { token: string };
  };
  const workspaceId = `${userId}/${workspace}`;
  const { token } = await request('/api/workspace/spawn-token', { workspace_id: workspaceId, client_id: 'studio' });
  const script = join(import.meta.dirname, '../companions/remote-client/dist/cli.js');
  const args = ['--server', url, '--workspace', workspace, '--workspace-path', folder, '--client-id', 'studio'];
  const client = spawn(process.execPath, [script, ...args], {
    stdio: ['pipe', 'ignore', 'inherit'],
    env: { ...process.env, CORVESSA_TOKEN: token, CORVESSA_PARENT_PID: String(process.pid) },
  });
  // The id holds a slash, which has to be encoded to stay within one segment of the path.
  await request(`/api/workspace/${encodeURIComponent(workspaceId)}/wait?timeout=20`);
  return {
    async disconnect() {
      // The listener for `exit` is attached in the same turn as the kill, so the event cannot slip
      // by in between.
      client.kill();
      await once(client, 'exit');
    },
  };
}
