/** A service on this machine that answers as a test says and keeps what it was asked. */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface ServedRequest {
  method: string;
  path: string;
  headers: IncomingMessage['headers'];
  body: string;
}

export interface TestAnswer {
  status?: number;
  headers?: Record<string, string>;
  /** A record is sent as JSON. */
  body?: unknown;
  /** Breaks the connection in place of an answer. */
  hangUp?: boolean;
}

type Answerer = (request: ServedRequest, response: ServerResponse) => TestAnswer | undefined;

export interface TestService {
  url: string;
  requests: ServedRequest[];
  /** Answers from here on; undefined leaves the response to the function itself. */
  answer: (answerer: Answerer) => void;
  close: () => Promise<void>;
}

export async function startTestService(): Promise<TestService> {
  const requests: ServedRequest[] = [];
  let answerer: Answerer = () => ({});
  const server = createServer(async (incoming, response) => {
    const chunks: Buffer[] = [];
    for await (const chunk of incoming) chunks.push(chunk as Buffer);
    const { method = '', url = '', headers } = incoming;
    const request = { method, path: url, headers, body: Buffer.concat(chunks).toString() };
    requests.push(request);
    const answer = answerer(request, response);
    if (!answer) return;
    if (answer.hangUp) return incoming.socket.destroy();
    const { status = 200, body = {} } = answer;
    const isRaw = typeof body === 'string' || Buffer.isBuffer(body);
    response.writeHead(status, isRaw ? answer.headers : { 'content-type': 'application/json', ...answer.headers });
    response.end(isRaw ? body : JSON.stringify(body));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    answer: (next) => {
      requests.length = 0;
      answerer = next;
    },
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
