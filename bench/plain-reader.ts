import type { LocalService } from '../service';

/** Sends a prompt of a new conversation and reads its stream to the end, without looking at it. */
export async function readPlainly({ url }: LocalService, accessToken: string, content: string): Promise<void> {
  const id = crypto.randomUUID();
  const headers = { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' };
  const body = JSON.stringify({ thread_id: id, content, resources: [], agent_slug: 'main' });
  await fetch(`${url}/api/chat/message`, { method: 'POST', headers, body });
  const reply = await fetch(`${url}/api/chat/events/${id}`, { headers });
  for await (const _ of reply.body as unknown as AsyncIterable<Uint8Array>);
}
