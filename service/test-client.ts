/** Speaks to a service under test as an application does. */
import type { LocalService, ThreadEvent } from '.';

export interface StreamedEvent extends ThreadEvent {
  streamId?: string;
}

/**
 * Creates an account of its own on construction and uses that account's token unless a request is
 * given another.
 */
export class TestClient {
  readonly account;

  constructor(private readonly service: LocalService) {
    this.account = service.control.createAccount();
  }

  /**
   * A failing status is returned, not thrown, so tests can check it. The body is parsed when it
   * starts like a JSON object or array; anything else, also an empty answer, stays text.
   */
  async request(method: string, path: string, body?: unknown, token = this.account.accessToken) {
    const response = await fetch(this.service.url + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    const text = await response.text();
    return { status: response.status, body: text.startsWith('{') || text.startsWith('[') ? JSON.parse(text) : text };
  }

  /**
   * The id is new by default because Turns.post ignores one that the thread has already accepted;
   * pass the same id twice to test a repeated send.
   */
  async send(threadId: string, content: string, queueItemId: string = crypto.randomUUID()) {
    const body = { thread_id: threadId, content, resources: [], queue_item_id: queueItemId, agent_slug: 'main' };
    return this.request('POST', '/api/chat/message', body);
  }

  answer(threadId: string, interruptId: unknown, feedback: unknown) {
    return this.request('POST', '/api/chat/respond', { thread_id: threadId, interrupt_id: interruptId, feedback });
  }

  /** Reads a thread's stream to its end, or to where it breaks. */
  async read(threadId: string, marker?: string): Promise<{ events: StreamedEvent[]; broken: boolean }> {
    const headers: Record<string, string> = { authorization: `Bearer ${this.account.accessToken}` };
    // The marker is the streamId of an event read earlier; this is the standard header for
    // resuming an event stream.
    if (marker) headers['last-event-id'] = marker;
    const response = await fetch(`${this.service.url}/api/chat/events/${threadId}`, { headers });
    let text = '';
    let broken = false;
    const decoder = new TextDecoder();
    try {
      // The stream option keeps a character whose bytes are split between two chunks intact.
      for await (const chunk of response.body ?? []) text += decoder.decode(chunk, { stream: true });
    } catch {
      broken = true;
    }
    // A blank line ends each frame. What follows the last one is empty or a frame cut off by a
    // break, so it is dropped before parsing.
    const frames = text.split('\n\n').slice(0, -1);
    return { broken, events: frames.map(parseFrame) };
  }
}

function parseFrame(frame: string): StreamedEvent {
  // Splits at the first colon and space only, so JSON that contains the same pair stays whole.
  const fields = new Map(frame.split('\n').map((line) => line.split(/: (.*)/s) as [string, string]));
  return { type: fields.get('event') ?? '', data: JSON.parse(fields.get('data') ?? '{}'), streamId: fields.get('id') };
}
