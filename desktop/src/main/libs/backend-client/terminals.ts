/** Terminals live on the service; these calls only forward. */
import { bodyText } from './body-text';
import { backendFetch, drain, readRecord } from './request';

export async function terminalCreate(
  threadId: string,
  workspace: string,
  cwd: string,
  cols?: number,
  rows?: number,
): Promise<Record<string, unknown>> {
  return readRecord(await send('create', 'create terminal', { thread_id: threadId, workspace, cwd, cols, rows }));
}

export async function terminalWrite(threadId: string, ptyId: string, data: string): Promise<void> {
  drain(await send('write', 'write terminal input', { thread_id: threadId, pty_id: ptyId, data }));
}

export async function terminalResize(threadId: string, ptyId: string, cols: number, rows: number): Promise<void> {
  drain(await send('resize', 'resize terminal', { thread_id: threadId, pty_id: ptyId, cols, rows }));
}

export async function terminalDestroy(threadId: string, ptyId: string): Promise<void> {
  drain(await send('destroy', 'destroy terminal', { thread_id: threadId, pty_id: ptyId }));
}

/**
 * Shared path of all four calls. A refused request throws here, so callers only receive a
 * successful response and must still read or drain it.
 */
async function send(operation: string, purpose: string, body: object): Promise<Response> {
  const answer = await backendFetch(`/api/terminal/${operation}`, { method: 'POST', body });
  // The body text is read only on failure and joins the message: a 404 on a resize gives "Failed
  // to resize terminal: 404 " followed by that text. The purpose is worded to fit after "Failed
  // to".
  if (!answer.ok) throw new Error(`Failed to ${purpose}: ${answer.status} ${await bodyText(answer)}`);
  return answer;
}
