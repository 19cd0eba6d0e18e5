/** Requests about one thread that the event protocol does not carry: attachments, project access and the prompt queue. */
import type { PromptResource } from '../../shared/types';
import { useAuthStore } from '../store/useAuthStore';
import { apiJson, backendErrorMessage, jsonRequest, uploadThroughDesktop } from './api-client';
import { desktopBridge } from './desktop-bridge';

export type { PromptResource };

export interface ThreadWorkspace {
  workspace_id: string;
  machine_name: string;
  path: string;
  online: boolean;
  is_current: boolean;
}

/** Every call that changes the list answers with the whole list after the change. */
export interface ThreadWorkspaceList {
  workspaces: ThreadWorkspace[];
  current_workspace_id: string | null;
  current_workspace_path: string | null;
}

export interface UploadedAttachment {
  uri: string;
  name?: string;
  size: number;
  type: string;
}

export interface ChatQueueState {
  has_pending_messages: boolean;
  queue_size: number;
  pending_messages?: { id: string; content: string }[];
}

/**
 * What the bridge and `web` both deliver, so that one decoder serves either way.
 */
interface BridgedReply {
  status: number;
  statusText: string;
  headers: Record<string, string>;
  body: string;
}

// biome-ignore lint/suspicious/noExplicitAny: the caller names the reply it relies on.
export function decodeBridgeResponse<Reply = any>(reply: BridgedReply): Reply {
  // The name is looked up in lower case, which is how `web` gets it from `Headers`.
  const isJson = (reply.headers['content-type'] ?? '').includes('application/json');
  const value = isJson ? JSON.parse(reply.body || '{}') : reply.body;
  if (reply.status >= 200 && reply.status < 300) return value;
  // Used when the body is not JSON or holds no message: a 502 with a web page reads "Request
  // failed (502 Bad Gateway)".
  const fallback = `Request failed (${reply.status} ${reply.statusText})`;
  throw new Error((isJson && backendErrorMessage(value)) || fallback);
}

export async function threadApiRequest<Reply>(
  path: string,
  { method = 'GET', body }: { method?: string; body?: Record<string, unknown> } = {},
): Promise<Reply> {
  // Without a body no content type is announced.
  const request = body ? jsonRequest(method, body) : { method, headers: {} };
  const bridge = desktopBridge();
  return decodeBridgeResponse(await (bridge?.api?.fetch ? bridge.api.fetch({ path, ...request }) : web(path, request)));
}

/** Without the bridge a thread is reached through the page's own origin. */
async function web(path: string, request: RequestInit): Promise<BridgedReply> {
  const auth = await useAuthStore.getState().getAuthHeader();
  // The request's own headers come last and win over a sign-in header of the same name.
  const reply = await fetch(path, { ...request, headers: { ...auth, ...(request.headers as Record<string, string>) } });
  const { status, statusText } = reply;
  return { status, statusText, headers: Object.fromEntries(reply.headers), body: await reply.text() };
}

/**
 * Encoding keeps an id within one part of the path: `t 1` becomes `t%201`, and a slash becomes
 * `%2F`.
 */
const threadPath = (threadId: string) => `/api/chat/thread/${encodeURIComponent(threadId)}`;
/**
 * A missing and an empty session id both leave the query out.
 */
const sessionQuery = (clientSessionId?: string) =>
  clientSessionId ? `?client_session_id=${encodeURIComponent(clientSessionId)}` : '';

export async function uploadThreadAttachment(threadId: string, file: File): Promise<UploadedAttachment> {
  const path = `${threadPath(threadId)}/attachments/upload`;
  if (desktopBridge()?.api?.uploadFile) {
    // A file whose type the browser does not know has an empty `type`, so the general binary type
    // is sent instead.
    return uploadThroughDesktop(path, file, file.type || 'application/octet-stream');
  }
  // No content type is set for the form: `fetch` adds it together with the boundary that separates
  // the parts, and a fixed one would lack that boundary.
  const form = new FormData();
  form.append('file', file);
  return decodeBridgeResponse(await web(path, { method: 'POST', body: form }));
}

export const listThreadWorkspaces = (threadId: string, clientSessionId?: string) =>
  threadApiRequest<ThreadWorkspaceList>(`${threadPath(threadId)}/workspaces${sessionQuery(clientSessionId)}`);

/**
 * Adds a workspace that already has an id. `set_current: false` asks that the current one stays;
 * `selectThreadWorkspace` is the call for changing it.
 */
export const attachThreadWorkspace = (threadId: string, workspaceId: string, clientSessionId: string) =>
  threadApiRequest<ThreadWorkspaceList>(`${threadPath(threadId)}/workspaces`, {
    method: 'POST',
    body: { workspace_id: workspaceId, client_session_id: clientSessionId, set_current: false },
  });

/**
 * Posts to the same address as `attachThreadWorkspace`, but names the workspace by its path and
 * machine in place of an id.
 */
export const addThreadWorkspacePath = (
  threadId: string,
  path: string,
  machineId: string,
  machineName: string,
  clientSessionId: string,
) =>
  threadApiRequest<ThreadWorkspaceList>(`${threadPath(threadId)}/workspaces`, {
    method: 'POST',
    body: {
      workspace_path: path,
      machine_id: machineId,
      machine_name: machineName,
      client_session_id: clientSessionId,
      set_current: false,
    },
  });

export const selectThreadWorkspace = (threadId: string, workspaceId: string, clientSessionId: string) =>
  threadApiRequest<ThreadWorkspaceList>(`${threadPath(threadId)}/workspaces/select`, {
    method: 'POST',
    body: { workspace_id: workspaceId, client_session_id: clientSessionId },
  });

/**
 * The session id travels in the query, since this request has no body. The workspace id may
 * contain slashes and is encoded for that reason.
 */
export const removeThreadWorkspace = (threadId: string, workspaceId: string, clientSessionId?: string) =>
  threadApiRequest<ThreadWorkspaceList>(
    `${threadPath(threadId)}/workspaces/${encodeURIComponent(workspaceId)}${sessionQuery(clientSessionId)}`,
    { method: 'DELETE' },
  );

/**
 * Goes through `apiJson`, so a refusal is an `ApiError` with status and detail, whereas
 * `threadApiRequest` throws a plain `Error` with a message alone.
 */
const postJson = <Reply>(path: string, body: Record<string, unknown>) =>
  apiJson<Reply>(path, jsonRequest('POST', body));

/** Runs the thread's failed turn again; its events come on the stream. */
export const retryChatTurn = (threadId: string) => postJson<void>('/api/chat/try-again', { thread_id: threadId });

/**
 * The reply names the prompts that were cancelled, so a caller can compare them with the ids it
 * asked for.
 */
export const cancelQueuedPrompts = (threadId: string, queueItemIds: string[]) =>
  postJson<{ canceled_queue_item_ids: string[] }>('/api/chat/cancel-queued', {
    thread_id: threadId,
    queue_item_ids: queueItemIds,
  });

export const fetchChatQueue = (threadId: string) =>
  apiJson<ChatQueueState>(`/api/chat/queue/${encodeURIComponent(threadId)}`);

/** What was answered to a question, here or on another device. Nothing as long as nobody has. */
export async function fetchAnswer(threadId: string, questionId: string): Promise<unknown> {
  // The question's id serves as the last event already seen, so the service is asked for what came
  // after it.
  const path = `/api/conversations/${encodeURIComponent(threadId)}/events_since`;
  const { events = [] } = await apiJson<{ events?: { type: string; data: { response?: unknown } }[] }>(
    `${path}?last_event_id=${encodeURIComponent(questionId)}`,
  );
  // Takes the first answer among those events without comparing it with the question's id. No such
  // event gives `undefined`.
  return events.find(({ type }) => type === 'interrupt_response')?.data.response;
}
